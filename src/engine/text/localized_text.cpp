#include "engine/localized_text.h"

#include <fmt/format.h>

#include "engine/localization.h"
#include "engine/text.h"

namespace engine {

LocalizedText& LocalizedText::With(std::string name, Value value) {
  values_[std::move(name)] = std::visit([](const auto& plain) { return fmt::format("{}", plain); }, value);
  return *this;
}

/// Replaces each "{name}" by its value. A placeholder without a value stays as it is.
std::string LocalizedText::Text() const {
  std::string text = Engine::Current().Get<Localization>().Text(key_);
  size_t open = text.find('{');
  while (open != text.npos) {
    const size_t close = text.find('}', open);
    if (close == text.npos) break;
    size_t end = close + 1;  // of the placeholder, or of the value that replaces it
    const auto value = values_.find(std::string_view(text).substr(open + 1, close - open - 1));
    if (value != values_.end()) {
      text.replace(open, end - open, value->second);
      end = open + value->second.size();
    }
    open = text.find('{', end);
  }
  return text;
}

void LocalizedLabel::Bind(LocalizedText text) {
  text_ = std::move(text);
  if (IsActive()) Write();
}

void LocalizedLabel::JoinEngine() {
  listening_ = Engine::Current().Get<Localization>().changed.Add([this](const Locale&) { Write(); });
  Write();
}

void LocalizedLabel::LeaveEngine() { listening_.End(); }

void LocalizedLabel::Write() {
  if (!text_) return;
  const std::string text = text_->Text();
  if (Label* label = Owner().Find<Label>()) label->text.Set(text);
  if (WorldText* label = Owner().Find<WorldText>()) label->text.Set(text);
  updated(text);
}

}  // namespace engine

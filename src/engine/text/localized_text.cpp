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
    const auto value = values_.find(std::string_view(text).substr(open + 1, close - open - 1));
    const bool hasValue = value != values_.end();
    if (hasValue) text.replace(open, close + 1 - open, value->second);
    open = text.find('{', hasValue ? open + value->second.size() : close + 1);  // after the value or placeholder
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

#include "engine/localized_text.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/localization.h"
#include "engine/text.h"

namespace engine {

LocalizedText& LocalizedText::With(std::string name, Value value) {
  std::string text = std::visit([](const auto& plain) { return fmt::format("{}", plain); }, value);
  const auto known = std::find_if(values_.begin(), values_.end(), [&](const auto& pair) { return pair.first == name; });
  if (known != values_.end()) {
    known->second = std::move(text);
  } else {
    values_.emplace_back(std::move(name), std::move(text));
  }
  return *this;
}

/// Replaces each "{name}" by its value. A placeholder without a value stays as it is.
std::string LocalizedText::Text() const {
  const std::string raw = Engine::Current().Get<Localization>().Text(key_);
  std::string text;
  size_t position = 0;
  while (position < raw.size()) {
    const size_t open = std::min(raw.find('{', position), raw.size()), close = raw.find('}', open);
    text.append(raw, position, open - position);
    if (close == std::string::npos) {
      text.append(raw, open);
      break;
    }
    const std::string_view name = std::string_view(raw).substr(open + 1, close - open - 1);
    const auto value =
        std::find_if(values_.begin(), values_.end(), [&](const auto& pair) { return pair.first == name; });
    if (value != values_.end()) {
      text += value->second;
    } else {
      text.append(raw, open, close + 1 - open);
    }
    position = close + 1;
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

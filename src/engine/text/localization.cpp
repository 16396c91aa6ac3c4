#include "engine/localization.h"

#include <fmt/format.h>

#include <algorithm>
#include <unordered_map>

#include "core/numbers.h"
#include "engine/engine.h"
#include "engine/files.h"
#include "engine/task.h"
#include "engine/text.h"

namespace engine {

struct Localization::Tables {
  struct Key {
    std::string name;
    int64_t entry = 0;
  };
  std::vector<Locale> locales;
  std::vector<Key> keys;
  std::unordered_map<int64_t, size_t> byEntry;
  std::unordered_map<std::string, size_t> byName;
  std::vector<std::vector<std::string>> texts;  // by locale, then by key; "" is missing
  size_t english = 0;

  void Add(const std::string& name, int64_t entry) {
    byEntry[entry] = byName[name] = keys.size();
    keys.push_back({name, entry});
  }
};

namespace {

/// The lines of a text file that say something.
std::vector<std::string> LinesOf(const std::string& file) {
  Engine& engine = Engine::Current();
  std::vector<uint8_t> bytes;
  std::vector<std::string> lines;
  const std::filesystem::path path = engine.Get<Files>().ShippedDir() / "strings" / file;
  if (!engine.Get<Files>().Read(path, bytes)) {
    engine.Get<Log>().Write(LogLevel::Error, "cannot read the texts " + path.string());
    return lines;
  }
  for (auto begin = bytes.begin(); begin != bytes.end();) {
    const auto end = std::find(begin, bytes.end(), '\n');
    if (begin != end && !(*begin == '/' && begin + 1 != end && begin[1] == '/')) lines.emplace_back(begin, end);
    begin = end == bytes.end() ? end : end + 1;
  }
  return lines;
}

std::string Unescape(std::string_view text) {
  std::string plain;
  for (size_t i = 0; i < text.size(); ++i) {
    const bool isBreak = text[i] == '\\' && i + 1 < text.size() && text[i + 1] == 'n';
    plain += isBreak ? '\n' : text[i];
    i += isBreak;
  }
  return plain;
}

}  // namespace

// ---- texts with blanks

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

std::string LocalizedText::Text() const {
  const std::string raw = Engine::Current().Get<Localization>().Text(key_);
  std::string text;
  for (size_t at = 0; at < raw.size();) {
    const size_t open = std::min(raw.find('{', at), raw.size()), close = raw.find('}', open);
    text.append(raw, at, open - at);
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
    at = close + 1;
  }
  return text;
}

void LocalizedLabel::Bind(LocalizedText text) {
  text_ = std::move(text);
  if (IsActive()) Write();
}

void LocalizedLabel::JoinRoom() {
  listening_ = Engine::Current().Get<Localization>().changed.Add([this](const Locale&) { Write(); });
  Write();
}

void LocalizedLabel::LeaveRoom() { listening_.End(); }

void LocalizedLabel::Write() {
  if (!text_) return;
  const std::string text = text_->Text();
  if (Label* label = Owner().Find<Label>()) label->text.Set(text);
  if (WorldText* label = Owner().Find<WorldText>()) label->text.Set(text);
  updated(text);
}

// ---- the tables

Localization::Localization() = default;
Localization::~Localization() = default;

const Localization::Tables& Localization::Read() const {
  if (tables_) return *tables_;
  tables_ = std::make_unique<Tables>();
  Tables& tables = *tables_;
  Log& log = Engine::Current().Get<Log>();
  for (const std::string& line : LinesOf("keys.txt")) {  // name, kind, id
    char name[96], kind[32];
    long long entry = 0;
    if (std::sscanf(line.c_str(), "%95s %31s %lld", name, kind, &entry) != 3) {
      log.Write(LogLevel::Error, "strings/keys.txt: " + line);
      continue;
    }
    tables.Add(name, entry);
  }
  for (const std::string& line : LinesOf("en.txt")) {  // whatever else the game says
    const std::string name = line.substr(0, line.find(" = "));
    if (name != line && !tables.byName.contains(name)) tables.Add(name, TextKey::EntryOf(name));
  }
  for (const std::string& line : LinesOf("locales.txt")) {  // code, decimal point, name
    const size_t first = line.find(' ');
    if (first == std::string::npos || first + 3 >= line.size()) continue;
    Locale locale{line.substr(0, first), line.substr(first + 3), line[first + 1]};
    if (locale.code == "en") tables.english = tables.locales.size();
    std::vector<std::string> texts(tables.keys.size());
    for (const std::string& entry : LinesOf(locale.code + ".txt")) {
      const size_t equals = entry.find(" = ");
      const auto known = tables.byName.find(entry.substr(0, equals));
      if (equals == std::string::npos || known == tables.byName.end()) {
        log.Write(LogLevel::Error, "strings/" + locale.code + ".txt: " + entry);
        continue;
      }
      texts[known->second] = Unescape(std::string_view(entry).substr(equals + 3));
    }
    tables.texts.push_back(std::move(texts));
    tables.locales.push_back(std::move(locale));
  }
  return tables;
}

Task<> Localization::Ready() {
  Read();
  co_return;
}

std::span<const Locale> Localization::Locales() const { return Read().locales; }

const Locale* Localization::Selected() const {
  return selected_ < 0 ? nullptr : &Read().locales[static_cast<size_t>(selected_)];
}

void Localization::Select(std::string_view code) {
  const std::span<const Locale> locales = Locales();
  const auto found =
      std::find_if(locales.begin(), locales.end(), [&](const Locale& each) { return each.code == code; });
  if (found == locales.end()) return;
  selected_ = static_cast<int>(found - locales.begin());
  changed(*found);
}

std::string Localization::Text(TextKey key, const Locale* locale) const {
  const Tables& tables = Read();
  const auto known = key.table == TextKey::GameTable ? tables.byEntry.find(key.entry) : tables.byEntry.end();
  if (known == tables.byEntry.end()) return {};
  if (!locale) locale = Selected();
  for (size_t i = 0; locale && i < tables.locales.size(); ++i)
    if (tables.locales[i].code == locale->code && !tables.texts[i][known->second].empty())
      return tables.texts[i][known->second];
  const bool isEnglish = tables.english < tables.texts.size() && !tables.texts[tables.english][known->second].empty();
  return isEnglish ? tables.texts[tables.english][known->second] : tables.keys[known->second].name;
}

std::optional<TextKey> Localization::FindKey(std::string_view name) const {
  const Tables& tables = Read();
  const auto known = tables.byName.find(std::string(name));
  if (known == tables.byName.end()) return {};
  return TextKey{TextKey::GameTable, tables.keys[known->second].entry};
}

std::string Localization::Number(double number, int maxDecimals, const Locale* locale) const {
  std::string text = DecimalText(number, maxDecimals);
  if (text == "-0") text = "0";
  if (!locale) locale = Selected();
  if (locale) std::replace(text.begin(), text.end(), '.', locale->decimalPoint);
  return text;
}

}  // namespace engine

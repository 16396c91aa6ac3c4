#include "engine/localization.h"

#include <algorithm>
#include <unordered_map>

#include "core/numbers.h"
#include "engine/engine.h"
#include "engine/files.h"
#include "engine/task.h"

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
  void ReadKeys();
  void ReadLocales();
  std::vector<std::string> ReadTexts(const std::string& file) const;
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
    const auto last = begin != end && end[-1] == '\r' ? end - 1 : end;  // as Windows ends them
    if (begin != last && !(*begin == '/' && begin + 1 != last && begin[1] == '/')) lines.emplace_back(begin, last);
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

void Complain(const std::string& file, const std::string& line) {
  Engine::Current().Get<Log>().Write(LogLevel::Error, "strings/" + file + ": " + line);
}

}  // namespace

void Localization::Tables::ReadKeys() {
  for (const std::string& line : LinesOf("keys.txt")) {  // name, kind, id
    char name[96], kind[32];
    long long entry = 0;
    if (std::sscanf(line.c_str(), "%95s %31s %lld", name, kind, &entry) == 3)
      Add(name, entry);
    else
      Complain("keys.txt", line);
  }
  for (const std::string& line : LinesOf("en.txt")) {  // whatever else the game says
    const std::string name = line.substr(0, line.find(" = "));
    if (name != line && !byName.contains(name)) Add(name, TextKey::EntryOf(name));
  }
}

void Localization::Tables::ReadLocales() {
  for (const std::string& line : LinesOf("locales.txt")) {  // code, decimal point, name
    const size_t first = line.find(' ');
    if (first == std::string::npos || first + 3 >= line.size()) continue;
    Locale locale{line.substr(0, first), line.substr(first + 3), line[first + 1]};
    if (locale.code == "en") english = locales.size();
    texts.push_back(ReadTexts(locale.code + ".txt"));
    locales.push_back(std::move(locale));
  }
}

std::vector<std::string> Localization::Tables::ReadTexts(const std::string& file) const {
  std::vector<std::string> read(keys.size());
  for (const std::string& line : LinesOf(file)) {
    const size_t equals = line.find(" = ");
    const auto known = byName.find(line.substr(0, equals));
    if (equals != std::string::npos && known != byName.end())
      read[known->second] = Unescape(std::string_view(line).substr(equals + 3));
    else
      Complain(file, line);
  }
  return read;
}

Localization::Localization() = default;
Localization::~Localization() = default;

const Localization::Tables& Localization::Read() const {
  if (!tables_) {
    tables_ = std::make_unique<Tables>();
    tables_->ReadKeys();
    tables_->ReadLocales();
  }
  return *tables_;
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

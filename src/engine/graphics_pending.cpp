// Stands in for the text room until it is there.

#include "engine/graphics.h"
#include "engine/text.h"

namespace engine {

std::shared_ptr<Font> Font::Make(std::string name, std::vector<uint8_t>) {
  auto font = std::make_shared<Font>();
  font->name = std::move(name);
  return font;
}

std::string Fonts::Escape(std::string_view plain) { return std::string(plain); }
void TextBlock::Set(std::string_view) {}
Bounds WorldText::WorldBounds() const { return {}; }

}  // namespace engine

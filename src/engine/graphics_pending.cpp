// Stands in for rooms that are not there yet: pictures have a size and fonts a name. Whoever lands the real
// function deletes its line here; the last one deletes the file.

#include "engine/graphics.h"
#include "engine/text.h"

namespace engine {

std::shared_ptr<Texture> Texture::Make(Pixels pixels) {
  auto texture = std::make_shared<Texture>();
  texture->width = pixels.width;
  texture->height = pixels.height;
  return texture;
}

std::shared_ptr<Font> Font::Make(std::string name, std::vector<uint8_t>) {
  auto font = std::make_shared<Font>();
  font->name = std::move(name);
  return font;
}

void Graphic::JoinRoom() {}
void Graphic::LeaveRoom() {}
void TextBlock::Set(std::string_view) {}
Bounds Drawable::WorldBounds() const { return {}; }
Bounds WorldText::WorldBounds() const { return {}; }

}  // namespace engine

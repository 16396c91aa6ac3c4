// Stands in for rooms that are not there yet: pictures have a size and fonts a name. Whoever lands the real
// function deletes its line here; the last one deletes the file.

#include <cmath>
#include <numbers>

#include "engine/app.h"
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

Camera* Graphics::MainCamera() const { return nullptr; }
Vec3 Camera::ToWorld(Vec3 pixelAndDepth) const {
  const Vec2 screen = Engine::Current().Get<App>().ScreenSize();
  const float halfHeight = std::tan(fieldOfView * std::numbers::pi_v<float> / 360) * pixelAndDepth.z;
  const Vec2 share = Vec2(pixelAndDepth) / screen * 2.f - 1.f;
  return Owner().ToWorld({share.x * halfHeight * screen.x / screen.y, share.y * halfHeight, pixelAndDepth.z});
}
std::string Fonts::Escape(std::string_view plain) { return std::string(plain); }
void TextBlock::Set(std::string_view) {}
std::vector<uint8_t> Graphics::Capture() { return {}; }
Bounds Drawable::WorldBounds() const { return {}; }
Bounds WorldText::WorldBounds() const { return {}; }

}  // namespace engine

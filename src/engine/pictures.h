#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/graphics.h"

namespace engine {

/// Sprites that share their textures, by name.
class SpriteAtlas {
 public:
  std::map<std::string, Sprite, std::less<>> sprites;
  std::vector<std::shared_ptr<Texture>> textures;
  const Sprite* Find(std::string_view name) const;
};

/// The smallest box that holds all that a part of a sprite shows, and a few pixels around. Both are shares of the
/// sprite. Without a size when nothing is shown there; the part itself as long as the colours are unknown.
Rect ShownBox(const Sprite& sprite, Rect part);

/// When the colours of a picture are unpacked. Without them there are sizes and places.
enum class Unpacking : uint8_t { Never, Now, WhenDrawn };

/// A small window gets copies of fewer pixels, where the file has them; sizes and places stay the same.
enum class Detail : uint8_t { Full, ForSmallWindows };
Detail DetailFor(Vec2 screen);

/// A file in memory, and the way to have it there again: what is unpacked when it is drawn keeps nothing of it.
struct PictureFile {
  std::span<const uint8_t> bytes;
  std::function<std::vector<uint8_t>()> readAgain;
};

/// None if the file is damaged.
std::shared_ptr<SpriteAtlas> ReadPictures(const PictureFile& file, Unpacking, Detail);

}  // namespace engine

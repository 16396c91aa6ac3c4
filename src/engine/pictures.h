#pragma once

#include <cstdint>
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

/// What a baked picture file says, before it is on the graphics card.
struct PictureFile {
  struct Row {
    std::string name;
    int page = 0, overlay = -1;  // of the pages below; -1: none
    Sprite sprite;
  };
  std::vector<Pixels> pages;
  std::vector<Row> rows;
};

/// None if the file is damaged. Without colours only sizes and places are read.
std::optional<PictureFile> ReadPictures(std::span<const uint8_t> file, bool withColors);
std::shared_ptr<SpriteAtlas> MakeAtlas(PictureFile);

}  // namespace engine

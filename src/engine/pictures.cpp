#include "engine/pictures.h"

#include <zstd.h>

#include <cstdio>

namespace engine {

namespace {

constexpr int LargestPage = 8192;

std::string_view TakeLine(std::string_view& text) {
  const size_t end = std::min(text.find('\n'), text.size());
  const std::string_view line = text.substr(0, end);
  text.remove_prefix(std::min(end + 1, text.size()));
  return line;
}

bool ReadRow(const char* line, size_t pages, PictureFile::Row& row) {
  char name[128];
  int x = 0, y = 0, width = 0, height = 0;
  Sprite& sprite = row.sprite;
  auto& [left, bottom, right, top] = sprite.slice;
  if (std::sscanf(line, "sprite %127s %d %d %d %d %d %d %f %f %f %f %f %f %f", name, &row.page, &row.overlay, &x, &y,
                  &width, &height, &sprite.pivot.x, &sprite.pivot.y, &sprite.pixelsPerUnit, &left, &bottom, &right,
                  &top) != 14)
    return false;
  row.name = name;
  sprite.pixels = {Vec2(x, y), Vec2(width, height)};
  const auto count = static_cast<int>(pages);
  return row.page >= 0 && row.page < count && row.overlay < count && sprite.pixelsPerUnit > 0;
}

}  // namespace

const Sprite* SpriteAtlas::Find(std::string_view name) const {
  const auto found = sprites.find(name);
  return found == sprites.end() ? nullptr : &found->second;
}

std::optional<PictureFile> ReadPictures(std::span<const uint8_t> file, bool withColors) {
  std::string_view text(reinterpret_cast<const char*>(file.data()), file.size());
  const size_t headEnd = text.find("\n\n");
  if (headEnd == std::string_view::npos) return {};
  std::string_view head = text.substr(0, headEnd + 1), body = text.substr(headEnd + 2);
  if (TakeLine(head) != "treadline pictures 1") return {};

  PictureFile picture;
  while (!head.empty()) {
    const std::string line(TakeLine(head));
    int repeats = 0;
    size_t size = 0;
    Pixels page;
    if (std::sscanf(line.c_str(), "page %d %d %d %zu", &page.width, &page.height, &repeats, &size) == 4) {
      if (page.width <= 0 || page.height <= 0 || page.width > LargestPage || page.height > LargestPage) return {};
      if (size > body.size()) return {};
      page.repeats = repeats != 0;
      if (withColors) {
        page.rgba.resize(static_cast<size_t>(page.width) * static_cast<size_t>(page.height) * 4);
        if (ZSTD_decompress(page.rgba.data(), page.rgba.size(), body.data(), size) != page.rgba.size()) return {};
      }
      body.remove_prefix(size);
      picture.pages.push_back(std::move(page));
    } else {
      PictureFile::Row row;
      if (!ReadRow(line.c_str(), picture.pages.size(), row)) return {};
      picture.rows.push_back(std::move(row));
    }
  }
  return picture;
}

std::shared_ptr<SpriteAtlas> MakeAtlas(PictureFile file) {
  auto atlas = std::make_shared<SpriteAtlas>();
  for (Pixels& page : file.pages) atlas->textures.push_back(Texture::Make(std::move(page)));
  for (PictureFile::Row& row : file.rows) {
    row.sprite.texture = atlas->textures[static_cast<size_t>(row.page)];
    if (row.overlay >= 0) row.sprite.overlay = atlas->textures[static_cast<size_t>(row.overlay)];
    atlas->sprites.emplace(std::move(row.name), std::move(row.sprite));
  }
  return atlas;
}

}  // namespace engine

#pragma once

#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "engine/text.h"

struct FT_FaceRec_;
struct FT_LibraryRec_;
struct hb_font_t;

namespace engine {

/// What stands behind a font: its file, the measures of its letters, and their pictures as far as they were drawn.
class Typeface final : public Font {
 public:
  Typeface(std::string name, std::vector<uint8_t> file);
  ~Typeface() override;
  bool Has(char32_t letter) const;
  /// Titles are set in fonts that write small letters like capitals.
  bool HasSmallLetters() const { return hasSmallLetters_; }
  hb_font_t* Shapes() const { return shapes_; }
  float Ascent() const { return ascent_; }
  float LineHeight() const { return lineHeight_; }
  /// Where a letter has ink, in shares of the size.
  Rect Ink(uint32_t glyph) const;

  /// A letter in a page of the distance field. Drawn when it is first asked for.
  struct Picture {
    std::shared_ptr<Texture> page;
    Rect uv, where;  // where: in shares of the size
  };
  const Picture& Draw(uint32_t glyph) const;

 private:
  Vec2 FindRoom(int width, int height) const;

  std::vector<uint8_t> file_;
  FT_LibraryRec_* library_ = nullptr;
  FT_FaceRec_* face_ = nullptr;
  hb_font_t* shapes_ = nullptr;
  float ascent_ = 0.8f, lineHeight_ = 1;
  bool hasSmallLetters_ = true;
  mutable std::unordered_map<uint32_t, Picture> pictures_;
  mutable std::vector<std::shared_ptr<Texture>> pages_;
  mutable int rowBottom_ = 0, rowTop_ = 0, rowEnd_ = 0;
};

/// A font's measures; those of any font that was made by `Font::Make`.
inline const Typeface& FaceOf(const Font& font) { return static_cast<const Typeface&>(font); }

}  // namespace engine

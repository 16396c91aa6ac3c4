#include "stage/screen_parts.h"

#include "engine/assets.h"

namespace treadline {

namespace {

TextStyle StyleOf(const char* font, float size, float outline, Align align) {
  TextStyle style;
  style.font = AssetRef<Font>(font).Wait();
  style.size = size;
  style.color = Paper;
  style.outline = outline;
  style.outlineColor = Ink;
  style.align = align;
  return style;
}

}  // namespace

Object& AddBox(Object& parent, std::string_view name, const Spot& spot) {
  Object& object = parent.Home()->Create(name, &parent);
  UiRect& rect = object.Add<UiRect>();
  rect.anchorMin = rect.anchorMax = spot.Corner;
  rect.pivot = spot.Held.x < 0 ? spot.Corner : spot.Held;
  rect.position = spot.Position;
  rect.sizeDelta = spot.Size;
  return object;
}

Object& AddCover(Object& parent, std::string_view name, float margin) {
  Object& object = parent.Home()->Create(name, &parent);
  UiRect& rect = object.Add<UiRect>();
  rect.anchorMin = {0, 0};
  rect.anchorMax = {1, 1};
  rect.sizeDelta = Vec2(-2 * margin);
  return object;
}

std::shared_ptr<Sprite> InterfaceSprite(std::string_view name) {
  return AssetRef<Sprite>("interface", std::string(name)).Wait();
}

Image& AddPicture(Object& parent, std::string_view name, Spot spot, std::string_view sprite) {
  const std::shared_ptr<Sprite> picture = InterfaceSprite(sprite);
  if (spot.Size == Vec2{} && picture) spot.Size = picture->Size() * 100.0f;
  Image& image = AddBox(parent, name, spot).Add<Image>();
  image.sprite = picture;
  image.takesPointer = false;
  return image;
}

TextStyle TitleStyle(float size, float outline, Align align) { return StyleOf("Bebas Neue", size, outline, align); }
TextStyle TextStyleOf(float size, float outline, Align align) {
  return StyleOf("Roboto Condensed", size, outline, align);
}

Label& AddText(Object& parent, const Spot& spot, const TextStyle& style, std::string_view text) {
  Label& label = AddBox(parent, "text", spot).Add<Label>();
  label.takesPointer = false;
  label.text.style = style;
  label.text.Set(text);
  return label;
}

}  // namespace treadline

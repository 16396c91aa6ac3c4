#include "ui/garage/garage_parts.h"

namespace treadline {

Object& AddOwnedMark(Object& parent, const Placement& placement) {
  Image& mark = AddPicture(parent, "owned", placement, "glyph-check");
  mark.color = GainColor;
  return mark.Owner();
}

PlateButton& AddGarageTool(Object& tools, std::string_view name, std::string_view glyph) {
  return AddPlateButton(tools, name, {Left, {}, {116, 116}}, Plate::Steel, glyph);
}

}  // namespace treadline

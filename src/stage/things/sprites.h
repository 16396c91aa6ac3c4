#pragma once

#include <memory>
#include <string_view>
#include <utility>

#include "data/database/entity_authoring.h"
#include "engine/drawables.h"

namespace treadline {

/// Sets an ECS component on the entity that the game creates for an object.
template <class C>
void AddComponent(EntityAuthoringBehavior& unit, C component) {
  unit.AddEntityListener<ComponentSetter<C>>(std::move(component));
}

/// Scale of the images of the world, for sizes that are measured in an image.
inline constexpr float PixelsPerWorldUnit = 104;

/// Creates a child of an object, at this position relative to the object.
engine::Object& AddChild(engine::Object& parent, std::string_view name, engine::Vec2 position = {});

/// Adds a sprite from a sheet to the object. Higher orders are drawn in front.
engine::SpriteDrawable& AddSprite(engine::Object& object, std::string_view sheet, std::string_view name, int order);

std::shared_ptr<engine::Material> MakeMaterial(std::string_view shader, std::string_view name = {});

/// Moves the object to this height above its parent's origin. For tracks of animations.
inline void SetLocalHeight(engine::Object& object, float height) { object.SetLocalPosition({0, height, 0}); }

}  // namespace treadline

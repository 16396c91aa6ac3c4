#pragma once

#include <cstdint>
#include <string>
#include <type_traits>

namespace ecs {

class World;
class ComponentReader;

/// How a component type is kept: a record as itself. Scene objects are kept as references to them; the room that knows
/// engine and worlds says so by specialising this.
template <class T>
struct StoredAs {
  static_assert(!std::is_polymorphic_v<T>, "Include components/prelude.h: it says how scene objects are kept.");
  using Type = T;
};
template <class T>
using Stored = typename StoredAs<T>::Type;

/// Names one entity of one world. Copy it freely: once the entity is gone every copy of the name is dead.
struct Entity {
  int16_t Version = 0;
  int16_t WorldId = 0;
  int32_t EntityId = 0;
  int16_t WorldVersion = 0;

  static const Entity Dummy;

  bool IsAlive() const;
  bool IsEnabled() const;
  void Enable() const;
  void Disable() const;

  /// The entity goes, and its components with it.
  void Dispose() const;

  /// The world that lives where this entity's world did.
  World GetWorld() const;

  template <class T>
  bool Has() const;
  template <class T>
  Stored<T>& Get() const;
  /// The value, or null when there is none.
  template <class T>
  Stored<T>* TryGet() const;

  template <class T>
  requires std::is_same_v<Stored<T>, T>
  void Set(const T& value) const;
  template <class T>
  requires(!std::is_same_v<Stored<T>, T>) void Set(const Stored<T>& value) const { Set<Stored<T>>(value); }
  template <class T>
  void Set() const {
    Set<Stored<T>>(Stored<T>{});
  }
  /// From now on both entities have one value, until one of them is given another.
  template <class T>
  void SetSameAs(Entity reference) const;
  template <class T>
  void SetSameAsWorld() const;
  template <class T>
  void Remove() const;

  /// A disabled component keeps its value, but no query sees it.
  template <class T>
  void Enable() const;
  template <class T>
  void Disable() const;
  template <class T>
  bool IsEnabled() const;

  /// Says that a component changed without storing it anew.
  template <class T>
  void NotifyChanged() const;

  /// Hands every stored component to the reader, in the order in which the world first used their types.
  void ReadAllComponents(ComponentReader& reader) const;
  int ComponentCount() const;
  std::string PrintComponents() const;
  std::string ToString() const;

  friend bool operator==(Entity a, Entity b) {
    return a.EntityId == b.EntityId && a.WorldId == b.WorldId && a.Version == b.Version;
  }
};
inline constexpr Entity Entity::Dummy{-1, 0, -1, -1};

}  // namespace ecs

template <>
struct std::hash<ecs::Entity> {
  size_t operator()(ecs::Entity entity) const { return static_cast<size_t>(entity.EntityId); }
};

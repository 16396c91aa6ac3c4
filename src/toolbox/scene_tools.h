#pragma once

#include <functional>
#include <initializer_list>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "engine/scene.h"
#include "toolbox/forward.h"

namespace toolbox {

/// More ways through the tree of objects. A search that finds nothing gives none unless it says so.
struct SceneObjectExtension {
  /// An object before those below it.
  static void ForEach(Object& object, const std::function<void(Object&)>& action);
  /// 2 for each object above it.
  static int Depth(const Object& object, int count = 0);
  /// This one or the nearest above whose name has this in it; throws when there is none.
  static Object& FindParentWithName(Object& object, std::string_view name);
  static Object* GetFirstChildByNameRecursive(Object& object, std::string_view name);

  /// On its way up to the nearest object with a T, the last one before it; itself when it has a T.
  template <class T>
  static Object* FindSceneObjectParentOfType(Object& object) {
    if (object.Find<T>()) return &object;
    for (Object* below = &object; below->Parent(); below = below->Parent()) {
      if (below->Parent()->template Find<T>()) return below;
    }
    return nullptr;
  }
  template <class T>
  static std::vector<T*> GetComponentsInImmediateChildren(const Object& object, Search search = Search::Active) {
    std::vector<T*> found = object.FindAllBelow<T>(search);
    std::erase_if(found, [&](T* each) { return dynamic_cast<Component*>(each)->Owner().Parent() != &object; });
    return found;
  }
  template <class T>
  static T* GetComponentInImmediateChildren(const Object& object, Search search = Search::Active) {
    const std::vector<T*> found = GetComponentsInImmediateChildren<T>(object, search);
    return found.empty() ? nullptr : found.front();
  }
  /// The first T of each object, from the top down.
  template <class T>
  static std::vector<T*> FindComponentsInTemplate(Object& object) {
    std::vector<T*> found;
    ForEach(object, [&](Object& each) {
      if (T* component = each.Find<T>()) found.push_back(component);
    });
    return found;
  }
  /// True when there was one.
  template <class T>
  static bool TryDestroyComponent(Object& object) {
    T* component = object.Find<T>();
    if (component) Destroy(*component);
    return component != nullptr;
  }
  template <class T>
  static T& AddComponentInParent(Object& object) {
    return object.Parent()->template Add<T>();
  }
  /// This component if it is a T; else one takes its place.
  template <class T>
  static T& CastOrGetOrAddComponent(Object& object, Component* is = nullptr) {
    if (!is) return object.GetOrAdd<T>();
    if (T* cast = dynamic_cast<T*>(is)) return *cast;
    Destroy(*is);
    return object.Add<T>();
  }
  /// Leaves out the first one of the object itself.
  template <class T>
  static std::vector<T*> GetComponentsInChildrenWithoutSelf(const Object& object, Search search = Search::Active) {
    std::vector<T*> found = object.FindAllBelow<T>(search);
    if (!found.empty() && &dynamic_cast<Component*>(found.front())->Owner() == &object) found.erase(found.begin());
    return found;
  }
};

/// Masks of several layers.
struct LayerHelper {
  static LayerMask GetMask(int layer) { return LayerBit(layer); }
  static LayerMask GetMask(std::initializer_list<int> layers);
};

struct TransformExtension {
  /// Somewhere below it, an object at the end of this path with a T.
  template <class T>
  static T* TryGetChildRecursive(const Object& object, std::string_view path) {
    const Object* child = object.FindChild(path);
    if (T* found = child ? child->Find<T>() : nullptr) return found;
    for (const Object* each : object.Children()) {
      if (T* found = TryGetChildRecursive<T>(*each, path)) return found;
    }
    return nullptr;
  }
  /// Those for which the function says so; they go at the end of the frame.
  static void DestroyAllChildren(Object& object, const std::function<bool(Object&)>& which = {});
  /// Names on the way from one object down to another: B/C. From the root when it is not below it.
  static std::string GetRelativePath(const Object& above, const Object& object);
  /// Jerks about, less and less, and ends where it began. Real time: it goes on while the game is paused.
  static Task<> Shake(Ref<Object> object, float seconds, Vec2 amplitude, float secondsPerUnit, CancelToken token = {});
};

}  // namespace toolbox

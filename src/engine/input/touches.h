#pragma once

#include <cstdint>
#include <vector>

#include "engine/physics.h"

class b2Contact;

namespace engine {

/// Remembers touching colliders and tells both sides after each step: once when it begins, in every later step while
/// it lasts, and once when it ends.
class Touches {
 public:
  /// The library found or lost one contact between two shapes; a pair of colliders may have many.
  void Begin(b2Contact&);
  void End(b2Contact&);
  /// A collider or body leaves the world: whatever touches it will be told, it will not.
  void Forget(const Collider&);
  void Forget(const Body&);
  void Tell();

 private:
  enum class Event : uint8_t { Begin, Stay, End };
  struct Side {
    const Collider* key = nullptr;
    const Body* bodyKey = nullptr;
    Ref<Collider> collider;
    Ref<Body> body;
    Ref<Object> object;
    int layer = 0;
    bool gone = false;
  };
  struct Pair {
    Side first, second;
    b2Contact* shown = nullptr;  // where the points come from
    ContactPoint points[2];
    int pointCount = 0, contacts = 0;
    int64_t cutAt = -1;  // the round of telling in which a side left
    bool trigger = false, told = false, over = false;
    bool IsCut() const { return first.gone || second.gone; }
  };
  Pair* Find(const Collider&, const Collider&);
  static Side MakeSide(Collider&);
  static void ReadPoints(Pair&);
  bool TellPair(Pair&);
  void Tell(Pair&, Event);
  void Collect(const Side&, Callback);

  std::vector<Pair> pairs_;
  std::vector<Component*> receivers_;
  int64_t round_ = 0;
  bool telling_ = false;
};

}  // namespace engine

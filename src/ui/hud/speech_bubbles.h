#pragma once

#include <optional>
#include <vector>

#include "authoring/entity_initializer.h"
#include "components/widgets.h"
#include "engine/localization.h"
#include "engine/text.h"
#include "presentation/herp_element.h"

namespace treadline {

/// A speech bubble that stays above its speaker for a moment.
class TrackedMessageGUI final : public Component {
 public:
  float VisibleSeconds = 1.5f;  // longer if it takes longer to read
  Ref<UiRect> Panel;
  Ref<Label> Text;
  Ref<LocalizedLabel> StringEvent;  // keeps it in the player's language
  static void Build(Object& root);
  /// Says something else when it already speaks. What is said once in a game comes back after that.
  void Show(Ref<Camera> worldCamera, Ref<Object> speaker, Vec3 offset, const LocalizedText& text, bool isSaidOnce);
  bool IsFor(const Object& speaker) const { return Owner().ActiveSelf() && speaker_.Get() == &speaker; }
  /// From where it points to its upper edge.
  float WorldHeight() const;
  void OnLate() override { Follow(); }

 private:
  /// The panel is as wide as what it says.
  void OnTextUpdated();
  void Say(const LocalizedText& text, bool isSaidOnce);
  void Follow();
  Task<> HideLater(int show, bool isSaidOnce);
  Ref<Camera> camera_;
  Ref<Object> speaker_;
  Vec3 offset_{};
  std::optional<LocalizedText> unread_;  // said once, and something else was said meanwhile
  int shows_ = 0;
};

/// All bubbles of a level. Those that have gone are used again.
class TrackedMessagePoolGUI final : public Component,
                                    public ITrackedMessagePool,
                                    public IUniverseInitializationCompletedListener {
 public:
  void OnUniverseInitializationCompleted(Universe& universe) override;
  void Show(Ref<Camera> worldCamera, Ref<Object> speaker, Vec3 offset, const LocalizedText& text, bool isSaidOnce);
  bool TryGetWorldHeight(const Object& speaker, float& height) const override;

 private:
  std::vector<Ref<TrackedMessageGUI>> bubbles_;
};

}  // namespace treadline

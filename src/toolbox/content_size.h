#pragma once

#include "engine/ui.h"
#include "toolbox/forward.h"

namespace toolbox {

/// How large a rectangle becomes by what it shows.
enum class FitMode : uint8_t { Unconstrained, MinSize, PreferredSize };

/// Fits a rectangle to its content. The upper bounds hold for preferred sizes.
class ContentSizeFitterMax final : public Component, public Layout {
 public:
  FitMode HorizontalFit = FitMode::Unconstrained, VerticalFit = FitMode::Unconstrained;
  int MaxWidth = 0, MaxHeight = 0;
  void Arrange(int axis) override;
  float Settings() const override;

 protected:
  void JoinEngine() override { UiRect::NoticeBeside(*this, false); }
  void LeaveEngine() override { UiRect::NoticeBeside(*this, true); }
};

}  // namespace toolbox

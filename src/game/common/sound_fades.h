#pragma once

#include "components/prelude.h"

namespace treadline {

/// Lets a sound that begins in this frame grow out of silence.
void FadeIn(Entity sound, float seconds);
/// Lets it go from where it is to this share of its loudness.
void FadeTo(Entity sound, float share, float seconds);
/// Lets it fall from where it is; it ends in silence.
void FadeOut(Entity sound, float seconds);

}  // namespace treadline

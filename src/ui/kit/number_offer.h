#pragma once

#include "ui/kit/kit.h"

namespace treadline {

// What the player does to the request behind a popup that sells by number. The picture flies off when it is paid.
void ChangeOffer(Entity request, int step);
void TakeOffer(Entity request, const Image& picture);
void RefuseOffer(Entity request);

}  // namespace treadline

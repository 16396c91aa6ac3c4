#pragma once

namespace engine {

/// Lets frames begin in the rhythm of the display.
class FramePace {
 public:
  /// Sleeps until the next frame after the one that began at this moment.
  void Wait(double frameBegan, int frameRate);

 private:
  /// Each picture stays for as many refreshes of the display as the rate asks; false where the driver can't do that.
  bool HoldPictures(int frameRate);

  double nextDue_ = 0;
  int refreshes_ = 0;
  bool holds_ = true;
};

}  // namespace engine

#pragma once

namespace engine {

/// Lets frames begin in the rhythm of the display.
class FramePace {
 public:
  /// Sleeps until the next frame after the one that began at this moment.
  void Wait(double frameBegan, int frameRate);

 private:
  /// Of the screen that the window is on, as it runs now.
  static int RefreshRate();
  /// Each picture stays for as many refreshes of the display as the rate asks; false where the driver can't do that.
  bool HoldPictures(int refreshRate, int frameRate);
  /// Whether frame after frame ends too early: the driver only says that it waits for the display.
  bool RunsAhead(double frameBegan, double shortest);

  double nextDue_ = 0, lastBegan_ = 0;
  int refreshes_ = 0, earlyFrames_ = 0;
  bool holds_ = true;
};

}  // namespace engine

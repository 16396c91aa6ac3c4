#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/engine.h"
#include "engine/scene.h"

namespace engine {

struct DisplayMode {
  int width = 0, height = 0, rateNumerator = 60, rateDenominator = 1;
};

/// Something that takes the screen for a moment, such as an advertisement.
struct Overlay {
  virtual ~Overlay() = default;
  virtual void Build(Scene&) = 0;
  /// False ends the interruption.
  virtual bool Tick(float seconds) = 0;
};

/// What happens around the game: focus, pause, quit, the display. Notices come before the first clock of a frame.
class App : public Subsystem {
 public:
  App();
  ~App() override;
  Signal<bool> appPaused, focused;
  Signal<> quitting;
  bool HasFocus() const { return hasFocus_; }
  /// The window is hidden or another program has the whole screen.
  bool IsPaused() const { return paused_; }
  /// From the start until quit; nothing of the game is created afterwards.
  bool IsPlaying() const { return !over_; }
  /// The save is flushed and one full frame runs before the end.
  void RequestQuit(int exitCode = 0);
  int ExitCode() const { return exitCode_; }
  /// Stops the game and everything in it until the overlay is done.
  Task<> Interrupt(std::unique_ptr<Overlay>);
  bool IsInterrupted() const { return overlay_ != nullptr; }
  /// Shows a web or store page outside the game; false when no program can.
  bool OpenAddress(std::string_view);
  bool mayOpenAddresses = true;
  /// Runs a program of the system's beside the game: its name and arguments. False when it can't be started.
  bool StartProgram(std::vector<std::string> command);
  /// Unless the game is minimised, or paused behind another window.
  void KeepAwake(bool awake) { keepsAwake_ = awake; }
  std::vector<DisplayMode> Modes() const;
  /// The quickest that the display can do, at least 60.
  int DisplayFrameRate() const;
  int wantedFrameRate = 0;  // in its place, when a developer wants another
  Vec2 ScreenSize() const { return screenSize_; }
  Rect SafeArea() const;

  // Called with the system's news, while events are read, and by tests.
  void ReportFocus(bool);
  void ReportPause(bool);
  void ReportScreenSize(Vec2 size) { screenSize_ = size; }
  void ReportSafeArea(Rect area) { safeArea_ = area; }
  /// From now on the system's requests to end the program end it in order.
  static void ListenToSignals();

  void ReadEvents() override;

 private:
  friend class Engine;
  void BeginInterruption();
  void TickInterruption(float seconds);
  void EndInterruption();
  void CloseOverlay();
  void TellFocus(bool);
  void TellPause(bool);

  bool hasFocus_ = true, paused_ = false, over_ = false;
  bool systemGivesFocus_ = true, systemPauses_ = false;  // said last, also while an overlay has the screen
  bool keepsAwake_ = true;                               // as SDL begins
  enum class Quit : uint8_t { No, Asked, Saved } quit_ = Quit::No;
  int exitCode_ = 0;
  Vec2 screenSize_;
  Rect safeArea_;
  std::vector<int> openers_;  // processes that show a page
  struct Waiting {
    std::unique_ptr<Overlay> overlay;
    Completion<bool> done;
  };
  std::vector<Waiting> waiting_;
  std::unique_ptr<Overlay> overlay_;
  Completion<bool> overlayDone_;
};

}  // namespace engine

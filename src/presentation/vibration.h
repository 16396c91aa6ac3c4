#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string_view>
#include <vector>

#include "authoring/entity_initializer.h"
#include "components/prelude.h"
#include "engine/services.h"

namespace treadline {

enum class ImpactFeedbackStyle : uint8_t { Heavy, Medium, Light, Rigid, Soft };
enum class NotificationFeedbackStyle : uint8_t { Error, Success, Warning };

/// Short ones that everybody knows.
enum class PredefinedEffect : uint8_t { Click, DoubleClick, HeavyClick, Tick };

/// What a kind of device makes of a wish to shake.
class IVibrationEngine {
 public:
  virtual ~IVibrationEngine() = default;
  /// Amplitudes go from 1 to 255.
  virtual void Vibrate(int milliseconds, int amplitude) = 0;
  virtual void Vibrate(std::vector<int> pattern, std::vector<int> amplitudes, int repeat) = 0;
  virtual void Cancel() = 0;
};

/// For a device that is as strong and as quick as it is told, such as a gamepad.
class FineVibrationEngine final : public IVibrationEngine {
 public:
  ~FineVibrationEngine() override { playing_.Cancel(); }
  void Vibrate(int milliseconds, int amplitude) override;
  void Vibrate(std::vector<int> pattern, std::vector<int> amplitudes, int repeat) override;
  void Cancel() override;

 private:
  static Task<> Play(std::vector<int> pattern, std::vector<int> amplitudes, int repeat, CancelToken goesOn);
  CancelSource playing_;
};

/// For a device with a single kind of shake: whatever is wished, it comes once.
class HandeldVibrationEngine final : public IVibrationEngine {
 public:
  void Vibrate(int milliseconds, int amplitude) override;
  void Vibrate(std::vector<int> pattern, std::vector<int> amplitudes, int repeat) override;
  void Cancel() override {}
};

/// Where nothing can shake.
class DummyVibrationEngine final : public IVibrationEngine {
 public:
  void Vibrate(int, int) override {}
  void Vibrate(std::vector<int>, std::vector<int>, int) override {}
  void Cancel() override {}
};

/// What the player feels in his hands, while he wants that.
class VibrationManager final : public engine::Service {
 public:
  static VibrationManager& Get();
  /// Takes the engine that fits the device. Gamepads come and go, so it is done before each shake.
  void Initialize();
  bool HasVibrator() const;
  bool HasAmplitudeControl() const;
  /// A switch in the options, which this device remembers.
  bool IsEnabled() const;
  void SetEnabled(bool isEnabled);

  /// From 1 to 255. 0 is as strong as the device usually shakes, and so is what lies beyond both ends.
  void Vibrate(int milliseconds, int amplitude);
  /// Pauses and shakes by turns, beginning with a pause, each with its amplitude; without those, or when their number
  /// doesn't fit, all are as strong as usual. Goes on for ever from place `repeat`, or ends if that is below 0.
  void Vibrate(std::span<const int> pattern, std::span<const int> amplitudes, int repeat = -1);
  void Cancel();

  void VibratePop() { Vibrate(50, 255); }
  void VibratePeek() { Vibrate(100, 180); }
  void VibrateNope();
  void VibrateImpact(ImpactFeedbackStyle style);
  void VibrateNotification(NotificationFeedbackStyle style);
  void SelectionChanged() { VibratePredefined(PredefinedEffect::Tick); }
  void VibratePredefined(PredefinedEffect effect);

  /// "0, 50, 50": what is no number, or below 0, counts as 0.
  static std::vector<int> ParsePattern(std::string_view text);

 private:
  FineVibrationEngine fine_;
  HandeldVibrationEngine handheld_;
  DummyVibrationEngine dummy_;
  IVibrationEngine* engine_ = &dummy_;
};

/// In a level the player feels his shots, his wounds, and how the run ends.
class FeltRun final : public WorldAuthoringBehaviour {
 public:
  void OnCreate(World simulationWorld) override;

 private:
  std::vector<ecs::Subscription> events_;
};

}  // namespace treadline

namespace engine {
template <>
std::unique_ptr<treadline::VibrationManager> MakeOff();
}

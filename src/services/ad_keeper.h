#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "components/prelude.h"
#include "core/enum_names.h"
#include "engine/services.h"

namespace treadline {

enum class RewardedAdResult : int32_t { Rewarded, ClosedWithoutReward, DisplayFailed };
ENUM_NAMES(RewardedAdResult, Rewarded, ClosedWithoutReward, DisplayFailed)

/// How a show ended.
struct RewardedAdOutcome {
  RewardedAdResult Result;
  std::string AdNetwork;
  float ShowDuration;  // seconds
  std::string ToString() const;
};

enum class EcpmPrecision : int32_t { Unknown, Bid, Rate, Cpm };
ENUM_NAMES(EcpmPrecision, Unknown, Bid, Rate, Cpm)

/// What an advertisement that waits is worth: dollars for a thousand of its kind.
struct RewardedAdEcpm {
  bool HasAd = false;
  double Ecpm = 0;
  EcpmPrecision Precision = EcpmPrecision::Unknown;
  bool HasComparableEcpm() const { return HasAd && Precision != EcpmPrecision::Unknown; }
  bool IsExact() const { return Precision == EcpmPrecision::Bid; }
  std::string ToString() const;
};

/// The provider's names for one of our places.
struct AdPlacement {
  std::string UnitId, PlacementName;  // without a name there is no limit
};

/// Fires every five seconds. While something is shown, only those count in which the player looks at the game.
class AdCheckTimer {
 public:
  void Reset() { remaining_ = IntervalSeconds; }
  bool Tick(float seconds, bool isShowing, bool hasFocus);

 private:
  static constexpr float IntervalSeconds = 5;
  float remaining_ = IntervalSeconds;
};

/// Keeps one advertisement ready, and makes exactly one outcome of each show, whatever its provider does: it may
/// answer late, twice or never.
class AdKeeper {
 public:
  /// After a reward the next one can't be shown for so long.
  static constexpr float RewardCooldownSeconds = 1;
  using Ended = std::function<void(const RewardedAdOutcome&)>;
  AdKeeper(Ads& ads, AdFormat format, AdPlacement placement);
  /// Once per frame.
  void Tick(float seconds, bool hasFocus);

  /// One can be shown now.
  bool HasAd() const;
  void Show(Ended ended);
  /// Tries at once, whatever has failed before.
  void EnsureLoaded();
  RewardedAdEcpm LoadedEcpm() const;

  // Banners come and go as the game likes.
  bool IsLoaded() const { return isLoaded_; }
  void ShowBanner() { unit_->Show(placement_.PlacementName); }
  void HideBanner() { unit_->Hide(); }

 private:
  void Create();
  void Load();
  void Check();
  void Retry();
  void OnLoadFailed(int error);
  void OnClosed();
  void EndShow();
  void Resolve(RewardedAdResult result);
  bool IsLoading() const { return loadStart_ >= 0; }
  /// A banner that failed on the screen has to be loaded again, whatever its unit says.
  bool NeedsNoLoad() const { return format_ == AdFormat::Banner ? isLoaded_ : unit_->IsReady(); }

  Ads& ads_;
  const AdFormat format_;
  const AdPlacement placement_;
  std::unique_ptr<AdUnit> unit_;
  std::optional<AdInfo> loaded_;
  std::string network_;
  AdCheckTimer timer_;
  Ended ended_;
  bool isLoaded_ = false, isShowing_ = false, isRewarded_ = false;
  bool isSpent_ = false;  // the next try begins with a new unit
  int failures_ = 0;      // in a row
  double showStart_ = 0, loadStart_ = -1;
  float retry_ = 0, grace_ = 0, rest_ = 0;  // seconds left
};

}  // namespace treadline

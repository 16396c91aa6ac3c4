#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "components/app.h"
#include "components/prelude.h"
#include "engine/engine.h"
#include "engine/services.h"

namespace treadline {

/// What the player allows advertisers and statistics, as the consent service has written it down.
struct UmpConsentSnapshot {
  bool Gathered = false;
  ConsentStatus Status = ConsentStatus::Unknown;
  MaybeText LastError;
  int GdprApplies = 0;
  bool Purpose1Consent = false;
  std::string AdditionalConsent;
  bool IronSourceConsent = false, TapjoyConsent = false;
  std::string ToString() const;
};

/// Pretends that the player is somewhere else; the numbers are the service's.
enum class UmpDebugGeography : int32_t { Disabled = 0, Eea = 1, RegulatedUsState = 3, Other = 4 };

struct UmpConsentRequestOptions {
  bool TagForUnderAgeOfConsent = false;
  UmpDebugGeography DebugGeography = UmpDebugGeography::Disabled;
  std::vector<std::string> TestDeviceHashedIds;
};

/// Asks the player, where the law wants it.
class UmpConsentService {
 public:
  /// Never fails: what went wrong stands in the answer.
  static Task<UmpConsentSnapshot> GatherConsentAsync(std::optional<UmpConsentRequestOptions> options = {});
  static Task<UmpConsentSnapshot> ShowPrivacyOptionsFormAsync(bool gathered);
  static Properties BuildRequestParameters(const std::optional<UmpConsentRequestOptions>& options);
  static bool IsPrivacyOptionsRequired() { return Service().NeedsPrivacyEntry(); }
  static bool CanRequestAds() { return Service().MayRequestAds(); }
  static void ResetConsent() { Service().Reset(); }

 private:
  static Consent& Service() { return Engine::Current().Get<Services>().Get<Consent>(); }
};

/// Whether a list such as "2~1985.2878~dv.9" names this advertiser among those that the player allowed.
bool HasAdditionalConsent(std::string_view list, int provider);

class ConsentForwarding {
 public:
  static void Apply(const UmpConsentSnapshot&);
  static ConsentStateComponent ToComponent(const UmpConsentSnapshot&);
};

}  // namespace treadline

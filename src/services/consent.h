#pragma once

#include <string>
#include <string_view>

#include "components/app.h"
#include "components/prelude.h"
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

/// Asks the player, where the law wants it.
class UmpConsentService {
 public:
  /// Never fails: what went wrong stands in the answer.
  static Task<UmpConsentSnapshot> GatherConsentAsync();
  static Task<UmpConsentSnapshot> ShowPrivacyOptionsFormAsync(bool gathered);
};

/// Whether a list such as "2~1985.2878~dv.9" names this advertiser among those that the player allowed.
bool HasAdditionalConsent(std::string_view list, int provider);

class ConsentForwarding {
 public:
  static void Apply(const UmpConsentSnapshot&);
  static ConsentStateComponent ToComponent(const UmpConsentSnapshot&);
};

}  // namespace treadline

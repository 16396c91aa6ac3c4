#pragma once

#include <array>
#include <string>

#include "components/text_keys.h"
#include "components/unit.h"

namespace treadline {

/// How an upgrade is drawn and called.
struct UpgradeKind {
  UpgradeTypeEnum type;
  const char* picture;
  TextKey upgrade, statistic;
};
inline constexpr std::array<UpgradeKind, 3> UpgradeKinds{
    {{UpgradeTypeEnum::ReloadTime, "card-gun", LocalizationKeys::cannon_upgrade, LocalizationKeys::damage},
     {UpgradeTypeEnum::HP, "card-armour", LocalizationKeys::armor_upgrade, LocalizationKeys::armor},
     {UpgradeTypeEnum::Speed, "card-engine", LocalizationKeys::engine_upgrade, LocalizationKeys::speed}}};
const UpgradeKind& KindOf(UpgradeTypeEnum type);

/// The statistic of a step: speed, hit points, or damage a second.
float FetchValue(UpgradeTypeEnum type, Entity step);
/// The same as players read it: speed is told in miles an hour, and all of it in tenths.
float ShownValue(UpgradeTypeEnum type, Entity step);
std::string FetchDisplayValue(UpgradeTypeEnum type, Entity step);

}  // namespace treadline

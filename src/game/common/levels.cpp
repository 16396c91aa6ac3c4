#include "game/common/levels.h"

#include <fmt/format.h>

#include <array>
#include <span>
#include <stdexcept>

namespace treadline {
namespace {

/// What a level asks of the tank, and how much damage still earns three and two stars with that many hit points.
struct LevelRow {
  int requiredPower, threeStarMaxDamage, twoStarMaxDamage, referenceMaxHP;
};

// clang-format off
constexpr LevelRow Ardennek[] = {
    {5100, 71, 126, 100},
    {5432, 21, 161, 100},
    {5785, 68, 218, 100},
    {6161, 239, 389, 100},
    {6562, 498, 648, 100},
    {6989, 215, 316, 100},
    {7444, 318, 468, 100},
    {7928, 358, 598, 160},
    {8443, 276, 426, 100},
    {8993, 386, 626, 160},
    {9578, 365, 515, 100},
    {10201, 344, 584, 160},
    {10864, 454, 679, 150},
    {11571, 634, 874, 160},
    {12323, 395, 620, 150},
    {13125, 384, 729, 230},
    {13979, 250, 550, 200},
    {14888, 353, 593, 160},
    {15857, 534, 834, 200},
    {16888, 736, 1171, 290},
    {17987, 410, 845, 290},
    {19156, 976, 1426, 300},
    {20403, 541, 946, 270},
    {21730, 1008, 1458, 300},
    {23143, 956, 1541, 390},
    {24649, 935, 1520, 390},
    {26252, 546, 951, 270},
    {27959, 602, 1052, 300},
    {29778, 401, 986, 390},
    {31715, 1479, 2229, 500},
    {33778, 113, 563, 300},
    {35975, 634, 1204, 380},
    {38315, 592, 1342, 500},
    {40808, 308, 983, 450},
    {43462, 361, 1156, 530},
    {46289, 625, 1420, 530},
    {49300, 928, 1963, 690},
    {52507, 497, 1532, 690},
    {55922, 761, 1796, 690},
    {59560, 1003, 1933, 620},
    {63434, 381, 1311, 620},
    {67560, 879, 1914, 690},
    {71955, 1007, 2207, 800},
    {76636, 519, 1719, 800},
    {81620, 359, 1559, 800},
    {86930, 377, 1877, 1000},
    {92584, 911, 2411, 1000},
    {98606, 559, 2059, 1000},
    {105021, 974, 2474, 1000},
    {111852, 1521, 3021, 1000},
};

constexpr LevelRow RussianWinter[] = {
    {5100, 39, 163, 100},
    {5432, 113, 263, 100},
    {5785, 100, 250, 100},
    {6161, 89, 239, 100},
    {6562, 60, 200, 100},
    {6989, 119, 269, 100},
    {7444, 69, 219, 100},
    {7928, 126, 366, 160},
    {8443, 69, 219, 100},
    {8993, 318, 558, 160},
    {9578, 42, 282, 160},
    {10201, 117, 357, 160},
    {10864, 247, 487, 160},
    {11571, 247, 487, 160},
    {12323, 106, 406, 200},
    {13125, 235, 580, 230},
    {13979, 165, 465, 200},
    {14888, 291, 636, 230},
    {15857, 141, 441, 200},
    {16888, 901, 1336, 290},
    {17987, 353, 728, 250},
    {19156, 623, 1073, 300},
    {20403, 136, 511, 250},
    {21730, 823, 1273, 300},
    {23143, 343, 928, 390},
    {24649, 700, 1285, 390},
    {26252, 465, 1020, 370},
    {27959, 1101, 1656, 370},
    {29778, 738, 1323, 390},
    {31715, 654, 1404, 500},
    {33778, 695, 1258, 375},
    {35975, 485, 1250, 510},
    {38315, 942, 1692, 500},
    {40808, 421, 1246, 550},
    {43462, 690, 1515, 550},
    {46289, 735, 1560, 550},
    {49300, 1188, 2013, 550},
    {52507, 1040, 1865, 550},
    {55922, 569, 1694, 750},
    {59560, 1566, 2691, 750},
    {63434, 1062, 2187, 750},
    {67560, 1159, 2284, 750},
    {71955, 681, 1806, 750},
    {76636, 511, 1936, 950},
    {81620, 1464, 2889, 950},
    {86930, 694, 2194, 1000},
    {92584, 872, 2372, 1000},
    {98606, 1008, 2508, 1000},
    {105021, 641, 2141, 1000},
    {111852, 2297, 3797, 1000},
};

constexpr LevelRow Desert[] = {
    {7650, 278, 501, 150},
    {8137, 187, 370, 150},
    {8654, 176, 395, 150},
    {9205, 178, 403, 150},
    {9790, 107, 245, 150},
    {10413, 237, 462, 150},
    {11075, 150, 468, 220},
    {11780, 226, 526, 200},
    {12529, 288, 618, 220},
    {13326, 363, 588, 150},
    {14174, 77, 472, 280},
    {15075, 210, 510, 200},
    {16034, 217, 504, 220},
    {17054, 518, 953, 290},
    {18139, 530, 1070, 360},
    {19293, 222, 597, 250},
    {20520, 339, 759, 280},
    {21825, 435, 810, 250},
    {23213, 452, 992, 360},
    {24690, 729, 1254, 350},
    {26261, 905, 1445, 360},
    {27931, 813, 1473, 440},
    {29708, 497, 1082, 390},
    {31597, 780, 1530, 500},
    {33607, 560, 1145, 390},
    {35745, 481, 1044, 375},
    {38019, 800, 1550, 500},
    {40437, 230, 830, 400},
    {43009, 1009, 1759, 500},
    {45745, 1018, 1858, 560},
    {48655, 609, 1644, 690},
    {51750, 1053, 2088, 690},
    {55041, 437, 1397, 640},
    {58543, 690, 1650, 640},
    {62266, 744, 1704, 640},
    {66227, 849, 1884, 690},
    {70440, 900, 1905, 670},
    {74920, 696, 1701, 670},
    {79686, 585, 1590, 670},
    {84755, 1238, 2243, 670},
    {90146, 981, 2181, 800},
    {95880, 331, 1756, 950},
    {101979, 823, 2248, 950},
    {108466, 1026, 2451, 950},
    {115365, 601, 2026, 950},
    {122704, 970, 2845, 1250},
    {130509, 603, 2478, 1250},
    {138810, 1295, 3170, 1250},
    {147640, 910, 2785, 1250},
    {157031, 1818, 3693, 1250},
};

constexpr LevelRow RussianSummer[] = {
    {7650, 279, 504, 150},
    {8178, 298, 523, 150},
    {8741, 237, 462, 150},
    {9344, 178, 342, 150},
    {9989, 248, 473, 150},
    {10677, 231, 456, 150},
    {11414, 299, 629, 220},
    {12201, 389, 719, 220},
    {13042, 133, 358, 150},
    {13942, 536, 866, 220},
    {14903, 337, 757, 280},
    {15931, 225, 645, 280},
    {17029, 329, 749, 280},
    {18204, 650, 1190, 360},
    {19459, 437, 767, 220},
    {20801, 342, 762, 280},
    {22235, 440, 1100, 440},
    {23769, 425, 845, 280},
    {25408, 657, 1317, 440},
    {27160, 1236, 1896, 440},
    {29033, 751, 1314, 375},
    {31035, 504, 1044, 360},
    {33175, 507, 1107, 400},
    {35463, 576, 1341, 510},
    {37908, 582, 1182, 400},
    {40522, 650, 1610, 640},
    {43317, 1852, 2617, 510},
    {46304, 922, 2122, 800},
    {49497, 1031, 1991, 640},
    {52910, 1360, 2365, 670},
    {56559, 567, 1572, 670},
    {60459, 894, 1899, 670},
    {64628, 855, 1860, 670},
    {69085, 1032, 2232, 800},
    {73849, 671, 1676, 670},
    {78942, 348, 1773, 950},
    {84385, 1197, 2622, 950},
    {90205, 1142, 2567, 950},
    {96425, 685, 1848, 775},
    {103074, 1384, 2884, 1000},
    {110182, 1888, 3613, 1150},
    {117781, 1355, 3230, 1250},
    {125903, 997, 2497, 1000},
    {134585, 1486, 3511, 1350},
    {143866, 1136, 3161, 1350},
    {153787, 455, 2405, 1300},
    {164392, 1828, 3778, 1300},
    {175728, 1777, 4177, 1600},
    {187846, 1589, 3989, 1600},
    {200800, 1692, 4092, 1600},
};

constexpr LevelRow Pacific[] = {
    {5667, 39, 149, 100},
    {6297, 93, 237, 100},
    {6998, 60, 210, 100},
    {7776, 141, 291, 100},
    {8642, 97, 247, 100},
    {9603, 77, 264, 160},
    {10672, 58, 298, 160},
    {11859, 98, 338, 160},
    {13179, 110, 455, 230},
    {14645, 634, 979, 230},
    {16275, 382, 682, 200},
    {18086, 215, 650, 290},
    {20098, 272, 707, 290},
    {22334, 112, 487, 250},
    {24819, 522, 957, 290},
    {27581, 270, 705, 290},
    {30650, 695, 1145, 300},
    {34060, 404, 1154, 500},
    {37850, 447, 1092, 430},
    {42061, 1026, 1776, 500},
    {46741, 312, 987, 450},
    {51942, 782, 1802, 680},
    {57721, 668, 1493, 550},
    {64144, 1042, 1972, 620},
    {71281, 441, 1461, 680},
    {79212, 756, 1956, 800},
    {88026, 1539, 2739, 800},
    {97820, 1031, 2531, 1000},
    {108705, 891, 2391, 1000},
    {120800, 1045, 2545, 1000},
};
// clang-format on

struct CampaignRow {
  std::span<const LevelRow> levels;
  std::string_view firstLevelScene, mapScene;
  int requiredStars, homeSoldier, awaySoldier;
};

constexpr std::array<CampaignRow, KorvathUtility::CampaignCount> Campaigns{{
    {Ardennek, "d652f8ea4b57c3749a3f806ddc02a96f", "337fe47353a6a5943b4d76bd4d346d69", 0, 430, 431},
    {RussianWinter, "408d73facd6c2494491f3f8b6421ad17", "d765ed66389f9db44a0603fdc32e00ba", 25, 738, 736},
    {Desert, "f35ed37541ec5924cb8cce6cc1a004e2", "0897ebbe411dfbf4a8e6f6920229eca0", 60, 735, 737},
    {RussianSummer, "4a4ed90801558a3458a7286072356c15", "fbafbe5f55c7ec645baad16527a9cf63", 100, 431, 887},
    {Pacific, "0d8802d3b06dd0e40b0429ac5bd299ed", "38c6238cc5655e641a1f78500089c36a", 150, 998, 991},
}};

const CampaignRow* RowOf(CampaignTypeEnum campaign) {
  const int index = KorvathUtility::CampaignIndex(campaign);
  return index < 0 ? nullptr : &Campaigns[static_cast<size_t>(index)];
}

const LevelRow* RowOf(CampaignTypeEnum campaign, int level) {
  const CampaignRow* row = RowOf(campaign);
  return row && level >= 0 && level < static_cast<int>(row->levels.size()) ? &row->levels[static_cast<size_t>(level)]
                                                                           : nullptr;
}

/// Names of scenes never change: they stand in saves.
std::string SceneKey(CampaignTypeEnum campaign, int level) {
  uint64_t parts[2] = {0x9AE16A3B2F90404Fu, 0xC949C7DEE5A1F3B7u};
  for (uint64_t& part : parts) {
    part ^= static_cast<uint64_t>(campaign) << 32 | static_cast<uint64_t>(level);
    part = (part ^ (part >> 30)) * 0xBF58476D1CE4E5B9u;
    part = (part ^ (part >> 27)) * 0x94D049BB133111EBu;
    part ^= part >> 31;
  }
  return fmt::format("{:016x}{:016x}", parts[0], parts[1]);
}

}  // namespace

int KorvathUtility::CampaignIndex(CampaignTypeEnum campaign) {
  const int index = static_cast<int>(campaign) - 1;
  return index >= 0 && index < CampaignCount ? index : -1;
}

CampaignTypeEnum KorvathUtility::CampaignAt(int index) {
  return index >= 0 && index < CampaignCount ? static_cast<CampaignTypeEnum>(index + 1) : CampaignTypeEnum::None;
}

int KorvathUtility::LevelCountForCampaign(CampaignTypeEnum campaign) {
  const CampaignRow* row = RowOf(campaign);
  return row ? static_cast<int>(row->levels.size()) : 0;
}

bool KorvathUtility::HasLevel(CampaignTypeEnum campaign, int level) { return level < LevelCountForCampaign(campaign); }

std::string KorvathUtility::LevelScene(CampaignTypeEnum campaign, int level) {
  if (!RowOf(campaign, level))
    throw std::out_of_range(fmt::format("campaign {} has no level {}", static_cast<int>(campaign), level));
  return level == 0 ? std::string(RowOf(campaign)->firstLevelScene) : SceneKey(campaign, level);
}

int KorvathUtility::RequiredPowerForLevel(CampaignTypeEnum campaign, int level) {
  const LevelRow* row = RowOf(campaign, level);
  return row ? row->requiredPower : 0;
}

std::optional<KorvathUtility::StarThresholds> KorvathUtility::TryGetStarThresholds(CampaignTypeEnum campaign,
                                                                                   int level) {
  const LevelRow* row = RowOf(campaign, level);
  if (!row) return {};
  return StarThresholds{row->threeStarMaxDamage, row->twoStarMaxDamage, row->referenceMaxHP};
}

std::string_view KorvathUtility::CampaignIdToMapAddress(int index) {
  return index >= 0 && index < CampaignCount ? Campaigns[static_cast<size_t>(index)].mapScene : std::string_view();
}

std::optional<KorvathUtility::Soldiers> KorvathUtility::TryGetSoldierIdByCampaignType(CampaignTypeEnum campaign) {
  const CampaignRow* row = RowOf(campaign);
  if (!row) return {};
  return Soldiers{row->homeSoldier, row->awaySoldier};
}

int KorvathUtility::CampaignRequiredStars(int index) {
  return index >= 0 && index < CampaignCount ? Campaigns[static_cast<size_t>(index)].requiredStars : 0;
}

}  // namespace treadline

#include <fmt/format.h>

#include "components/combat.h"
#include "components/economy.h"
#include "components/level.h"
#include "components/tanks.h"
#include "data/database/tables.h"

namespace treadline {
namespace {

using namespace GUIDConstants;
using enum CampaignTypeEnum;
using enum CurrencyTypeEnum;

/// The camouflages of a campaign have consecutive ids. The sprites of their cards are numbered from 01,
/// such as "player_pacific_camo_UI_07_0".
struct Series {
  CampaignTypeEnum Campaign;
  int FirstId;
  const char *CardName, *CardNameEnd;  // before and after the number
};
constexpr Series allSeries[] = {
    {Ardennek, 0, "player_camo_UI_", ""},           {RussianWinter, 15, "russian_player_camo_UI_", ""},
    {Desert, 30, "player_desert_camo_UI_", ""},     {RussianSummer, 45, "player_barbarossa_camo_UI_", ""},
    {Pacific, 60, "player_pacific_camo_UI_", "_0"},
};

/// What a camouflage costs, and whether it protects the tank against bombs.
struct Quality {
  Price Cost;
  bool ProtectsAgainstBombs = false;
};
constexpr Quality Free{{Soft, 0}}, Silver{{Soft, 100}}, Gold{{Premium, 20}, true};

/// A camouflage, with the asset keys of its texture for tanks and of the atlas with its card in the selector.
struct Camouflage {
  int32_t Record;
  int Id;
  const Quality& Class;
  const char *Texture, *CardAtlas;
};
constexpr Camouflage camouflages[] = {
    {CAMOUFLAGE_ARDENNEK_0, 0, Free, "2b4cf43c970a74f43843ea736b11d2fd", "7d504e8c0cd47d9419e0774c3c07801e"},
    {CAMOUFLAGE_ARDENNEK_1, 1, Silver, "8f957c1a7a0be8a4a9d3770bca5b1e10", "e15fd9597430e694fa7cfd060833aa10"},
    {CAMOUFLAGE_ARDENNEK_2, 2, Silver, "b6672572565ab78489e429aad2db819e", "72160613aa56de042813230170d28b14"},
    {CAMOUFLAGE_ARDENNEK_3, 3, Silver, "c1123636b75946d4695195f4bcba90bc", "8fb78a0af36273d46ba74f0ab2af994a"},
    {CAMOUFLAGE_ARDENNEK_4, 4, Silver, "7f3a50679860c2d499ca66bc859e12dd", "0ccb6f013b7ed7642a0f4dcd1a24f240"},
    {CAMOUFLAGE_ARDENNEK_5, 5, Silver, "513409e5073a56641a2b89f279bd6d68", "ceeae72f8dc49c5489d71e21cf829ccc"},
    {CAMOUFLAGE_ARDENNEK_6, 6, Silver, "1f248176dd569604bad47c7d49c3a147", "62dd3b53ddde09046b0b6fb95ea484c6"},
    {CAMOUFLAGE_ARDENNEK_7, 7, Silver, "70729a964a11163469d809e8378eabe8", "ffd648ee3c54e5f448f71cdfac7d1612"},
    {CAMOUFLAGE_ARDENNEK_8, 8, Silver, "c000c580939703247a2de2cab36449d4", "4a610282c973df941955a0c9598b17b5"},
    {CAMOUFLAGE_ARDENNEK_9, 9, Silver, "44812b1a5e430c140b8a2327cdcb35ab", "e700036666e42d3489ce370246bf801c"},
    {CAMOUFLAGE_ARDENNEK_10, 10, Gold, "9c39b66d4b53f854a81f442a0c288d7f", "6b1b7bfb06680be4fba9cc305f822260"},
    {CAMOUFLAGE_ARDENNEK_11, 11, Gold, "853c1c269e5eaaf45b39c9a0f90255ab", "6b25f56a9b692a44181a0ccdfd12739f"},
    {CAMOUFLAGE_ARDENNEK_12, 12, Gold, "c054749712bc6564db5b56e8fa4882dd", "e26e85cf0cf16eb49a51a1f17c3f5d25"},
    {CAMOUFLAGE_ARDENNEK_13, 13, Gold, "01d6ce2c194e3674588523d809ea54ce", "1eae74f5d0097a1438f94ff240954c8b"},
    {CAMOUFLAGE_RUSSIANWINTER_0, 15, Free, "c9d3e33f2eef8e647b7d4bd3349f73be", "cceaf98dbb1ba834782e80483ff70232"},
    {CAMOUFLAGE_RUSSIANWINTER_1, 16, Silver, "c2687eaabbb5a164596e773f9c28d099", "f9fc91fc779848f41997a65cec5a7a6c"},
    {CAMOUFLAGE_RUSSIANWINTER_2, 17, Silver, "6b103cf4392227941a0b071933ab6d10", "7dd63b607c524e349ad3455dc262fd10"},
    {CAMOUFLAGE_RUSSIANWINTER_3, 18, Silver, "63360b69e56e6ed488bebf60d390c426", "898843bf1e209a74aa5a08300ecb917f"},
    {CAMOUFLAGE_RUSSIANWINTER_4, 19, Silver, "818883527312c584c971f42133b6c9ce", "ef013108c648f234fb57053b57503986"},
    {CAMOUFLAGE_RUSSIANWINTER_5, 20, Silver, "25ec535fc3528304a8445bd4e3bb792f", "32dfdb9c0f8383e4ebdbee731264357c"},
    {CAMOUFLAGE_RUSSIANWINTER_6, 21, Silver, "492cd58b2b506864e8583179e0af76ae", "0a01d1ab463034247ac66937b045dde8"},
    {CAMOUFLAGE_RUSSIANWINTER_7, 22, Silver, "ef99c8ca73cd02d4f80408f13ffc8752", "cae8c367d4c7d874b914765c3301c469"},
    {CAMOUFLAGE_RUSSIANWINTER_8, 23, Silver, "54b49207221ff1d449b0a1fdcf0cf3f4", "9f0cad57c156a654ea078e3caf552ea8"},
    {CAMOUFLAGE_RUSSIANWINTER_9, 24, Silver, "f61a21335d61615458b7a546e60a0296", "2d978c4ecd3bd794e94716b096226e2f"},
    {CAMOUFLAGE_RUSSIANWINTER_10, 25, Silver, "07a430d7d1b74574792fc3048c768174", "2824172f60b00064e9b2952e2b1766dc"},
    {CAMOUFLAGE_RUSSIANWINTER_11, 26, Silver, "279674e9c73a2c14f99e4f59e9a28fc7", "a38ccf92a05526047bb8dd01aed446e8"},
    {CAMOUFLAGE_RUSSIANWINTER_12, 27, Gold, "5553279426ed93240b768603739fefcd", "908e9b9705b81404a88da57c69366512"},
    {CAMOUFLAGE_RUSSIANWINTER_13, 28, Gold, "3849987860a9dc148b3975feb5b2daaf", "5765648669e43f9468b1e657627f2a95"},
    {CAMOUFLAGE_RUSSIANWINTER_14, 29, Gold, "b101e296cc6b33045a115cb2ea8b4b57", "9e392fe49fbe9b34a9143bf05383a1b4"},
    {CAMOUFLAGE_DESERT_0, 30, Free, "6b4272fb0aac40f48a2c402f02a965df", "a4bc608671accd342b3f076a6d2662de"},
    {CAMOUFLAGE_DESERT_1, 31, Silver, "2b2195ef2970da84abae3002773afef7", "077c4d20c29abf84db3d61dea46a3c50"},
    {CAMOUFLAGE_DESERT_2, 32, Silver, "7a85cff197eb0034e966448a7556754c", "587934e275c7dda4ba4ddae223841019"},
    {CAMOUFLAGE_DESERT_3, 33, Silver, "cb8d1bb45960abb41b48009fffd93ede", "1f044dbf566984c4382d87fd833c8d8d"},
    {CAMOUFLAGE_DESERT_4, 34, Silver, "44fea8753349bf84f83af07ab1fd6962", "33d181b2c8d84904ea8cbaf031343288"},
    {CAMOUFLAGE_DESERT_5, 35, Silver, "187b1199448873840aa8fab8ca885356", "378f964f62849184f946a76b38e4bd4b"},
    {CAMOUFLAGE_DESERT_6, 36, Silver, "4c193de5876b9fc41b4f77b0bf3f5c58", "82e99c64f3d43dc49ae0beb4c85180a9"},
    {CAMOUFLAGE_DESERT_7, 37, Silver, "392808f3ea12ebf46a7f2e9d63933848", "3e6b79705330ff54e90531cfe7f96bfa"},
    {CAMOUFLAGE_DESERT_8, 38, Silver, "36cb1903508e2a94c8d2452f6161d9e4", "ae58403ad37476f488f7e1a47d511e2c"},
    {CAMOUFLAGE_DESERT_9, 39, Silver, "23570d72c544db1408fcd3af53de827b", "2493a24626d72fd43914c3536aae783b"},
    {CAMOUFLAGE_DESERT_10, 40, Silver, "6e8b2e083a15c4c4d8a2ce64625f378b", "e78d0ab79b379a74390129df7cac6c8b"},
    {CAMOUFLAGE_DESERT_11, 41, Silver, "c1f6b77a3dd1ace4ab10a44cf06c09ac", "7f433879dd8fa2443b53e044fd211a17"},
    {CAMOUFLAGE_DESERT_12, 42, Gold, "81610c0b9e072884e9c79590ad75fa0c", "9c8989cf94b01eb4397c9df2d9e7e288"},
    {CAMOUFLAGE_DESERT_13, 43, Gold, "e8f4cc58adab38340aca9c55819ffa2a", "c355dae659d09284c83ccb0e5e5c27d2"},
    {CAMOUFLAGE_DESERT_14, 44, Gold, "9e47549d97bc96047b374b4cade6ad4d", "8957ff2169512ea40b4f17167db0dfb2"},
    {CAMOUFLAGE_RUSSIANSUMMER_0, 45, Free, "79e5b7449dc2fd44fab8eb019ce6978d", "4ca939321a57d1a418a3d80fd33f4a84"},
    {CAMOUFLAGE_RUSSIANSUMMER_1, 46, Silver, "f72aa49919b17014396a30653ee32c07", "70a4c40973a2d8642976d8301979a071"},
    {CAMOUFLAGE_RUSSIANSUMMER_2, 47, Silver, "67a09dc404a94ac4c907de8dd59131c4", "623a9983b1f30714d910468677440870"},
    {CAMOUFLAGE_RUSSIANSUMMER_3, 48, Silver, "db643198167df7f41aaf21f2070e01e8", "263865e30a29b1d409f64ca6a271318a"},
    {CAMOUFLAGE_RUSSIANSUMMER_4, 49, Silver, "09987454d044f0844b95e6d8318b2bbf", "04ba52b8bd1efa340bf7971614fc9ce0"},
    {CAMOUFLAGE_RUSSIANSUMMER_5, 50, Silver, "0da7b78adb63ae74e927c9f783a93c61", "76adc798b96d3084e924233c0011b96a"},
    {CAMOUFLAGE_RUSSIANSUMMER_6, 51, Silver, "efec02c4a9687c2489a8cd7eac0b3fec", "0a4a4d0a1f1da9f43b6d5eefb7bc5409"},
    {CAMOUFLAGE_RUSSIANSUMMER_7, 52, Silver, "6ff2f66b49dff704db96537f9f60fd4e", "7b71241662b98ed4b964e57db92490ee"},
    {CAMOUFLAGE_RUSSIANSUMMER_8, 53, Silver, "48db856047592dc4192f207f9f6c47c2", "969ec02e4dbd7bf4ab4006ce646b3a99"},
    {CAMOUFLAGE_RUSSIANSUMMER_9, 54, Silver, "6a72e258d9ec5564b8495edc7e294453", "ccb4f4832a3201d4e93117f05c46077c"},
    {CAMOUFLAGE_RUSSIANSUMMER_10, 55, Silver, "141e4f323b9537745bc16671a41ae388", "2fa607683acfeef43a4591017f316ceb"},
    {CAMOUFLAGE_RUSSIANSUMMER_11, 56, Silver, "3f5d417685f6f5f4d96ef4a673e33eb4", "0734f3c4f35577e4c96def22a05288d8"},
    {CAMOUFLAGE_RUSSIANSUMMER_12, 57, Gold, "555f9b7725620694f823e123445eabaa", "5c638981ebbf52746a2da99a0050176b"},
    {CAMOUFLAGE_RUSSIANSUMMER_13, 58, Gold, "24cbf22b1cd6c934d9c2c91cdc429705", "db3f431add6e65a41b52d97fca14bdbf"},
    {CAMOUFLAGE_RUSSIANSUMMER_14, 59, Gold, "8ba38f06456808b4cbf8e99fc2b4fef5", "ac3fb2ae18650394fafbfb2b3b47da6f"},
    {CAMOUFLAGE_PACIFIC_0, 60, Free, "f5c541bdc09af534aabd1c280198c534", "f63dfeda8b1411447a51b54544c661b6"},
    {CAMOUFLAGE_PACIFIC_1, 61, Silver, "ca09691a4322f8248a23ccde84c4ad4a", "cdf8a2db23b71d648b8b4cf4260e3598"},
    {CAMOUFLAGE_PACIFIC_2, 62, Silver, "e8370a86eaa2fe448b5b40bba3d31983", "04fc57086c3e4d643b39b7eeb9d81baa"},
    {CAMOUFLAGE_PACIFIC_3, 63, Silver, "819fdc7df48c88d45a319f70a210db57", "59ee9558191f28d47ad748923ad7ce50"},
    {CAMOUFLAGE_PACIFIC_4, 64, Silver, "3bb4d95b2da6f26458a8a1076f29b30e", "9a2736bc7be838f4098b3445f649a54c"},
    {CAMOUFLAGE_PACIFIC_5, 65, Silver, "5949022e8c5bff140a86c8a53ad7067a", "8fe296b31fde4a94f914c2ba7c12420c"},
    {CAMOUFLAGE_PACIFIC_6, 66, Silver, "947e3c78091535c458211d78f7dc22d7", "f4eee67eb19d408498766828352069a4"},
    {CAMOUFLAGE_PACIFIC_7, 67, Silver, "ebbc2b9963952e34b93898081d58f15e", "e1fe3a8a1b9849749845f10db1ec76e1"},
    {CAMOUFLAGE_PACIFIC_8, 68, Silver, "685b35457ebc59d4b9fb635c66aee438", "c2bc6fc61f5eab949b08da3511292212"},
    {CAMOUFLAGE_PACIFIC_9, 69, Silver, "dde3fb18973f2d542827fb1c0f7e18d7", "614000e3aa6cbf04b896b5a1c1a22f0a"},
    {CAMOUFLAGE_PACIFIC_10, 70, Silver, "1cbc9bbbdc85e0546ae49d5e9f3b71e6", "c64ad8f859d8f1f47bad8cd0e0fdbbb8"},
    {CAMOUFLAGE_PACIFIC_11, 71, Silver, "b32dc66224a56664cb8888b2676a4832", "9196a8534e089bb488ef362298d5be67"},
    {CAMOUFLAGE_PACIFIC_12, 72, Gold, "0e222dde7bbb647438537131c571c297", "fca3ab4e5fd596f4ba2a44c6991ea674"},
    {CAMOUFLAGE_PACIFIC_13, 73, Gold, "ea3203237f93f444d882e88ab3fa4483", "c85fc7322c919cc409f64ff784a5ea77"},
    {CAMOUFLAGE_PACIFIC_14, 74, Gold, "81f9e450d11ccd1469f45f069669fe8d", "1039b0919648f6b47951c9882d4aa503"},
};
static_assert(std::size(camouflages) == 74, "Each camouflage has one row");

const Series& SeriesOf(int id) {
  const auto next = std::ranges::find_if(allSeries, [id](const Series& series) { return series.FirstId > id; });
  return *std::prev(next);
}

}  // namespace

void AddCamouflages(World& world) {
  constexpr RewardPricePredictionComponent Worth{.EaglePrice = 1380, .RealPrice = 69};  // in gold and in real money
  for (const Camouflage& row : camouflages) {
    const Series& series = SeriesOf(row.Id);
    const int number = row.Id - series.FirstId + 1;
    const Entity camouflage = AddRecord(world, row.Record);
    SetCamouflageId(camouflage, {row.Id});
    SetCampaignType(camouflage, {series.Campaign});
    SetPrice(camouflage, row.Class.Cost);
    SetRewardPricePrediction(camouflage, Worth);
    SetProtectAgainstBombs(camouflage, row.Class.ProtectsAgainstBombs);
    SetCamouflageAddrTextureLocation(camouflage, {row.Texture});
    const std::string card = fmt::format("{}{:02}{}", series.CardName, number, series.CardNameEnd);
    SetCamouflageAddrSpriteLocation(camouflage, {row.CardAtlas, card});
  }
}

}  // namespace treadline

#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/assets.h"
#include "ui/kit/kit.h"

namespace treadline {

/// The pages of a game, one for each store.
struct PravikenGameURL {
  std::string GooglePlayURL, AppleStoreURL;
};

/// Another game of the house.
struct PravikGame {
  int Id = 0;                // saves remember by it which one was visited
  std::string TrackingName;  // by which its store counts where visitors come from
  std::string Background;    // its picture, a sheet with a sprite of the same name
  PravikenGameURL URL;
  /// In the store that this device has.
  const std::string& StoreDependentURL() const { return URL.GooglePlayURL; }
};

/// All of them, as content/links/games.txt has them.
struct PravikGames {
  std::vector<PravikGame> Games;
  std::string CurrentGame;  // how this one is counted; empty for not at all
  /// The page of the game, and from where the player comes to it.
  std::string GetStoreURL(const PravikGame& selectedGame) const;
  /// Lines that make no sense are told in the log and left out.
  static PravikGames Read(std::string_view text);
};
void RegisterPravikGames();

/// One game: its picture, and what the first visit pays.
class PravikGamesElementGUI final : public Component {
 public:
  static constexpr int Reward = 2;
  Ref<Object> RewardPart, TickSprite;
  void Setup(const PravikGame& item, const Universe& worlds);
  void OnClick();

 private:
  bool TryToPay();
  void ChangeCompletedState(bool isCompleted);
  PravikGame currentItem_;
  World playerWorld_, appWorld_;
  bool isCompleted_ = false;
};

class PravikGamesGUI final : public Popup<PravikGamesGUI> {
 public:
  std::vector<Ref<PravikGamesElementGUI>> Elements;
  static void Build(Object& canvas);
  void OnUniverseInitializationCompleted(Universe& universe) override;

 private:
  ecs::Subscription asked_;
};

/// Opens them.
class PravikGamesButton final : public WorldAuthoringBehaviour {
 public:
  void Created() override;
};

}  // namespace treadline

#pragma once

#include <functional>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "components/enums.h"
#include "core/random.h"
#include "players/critic.h"
#include "players/pupil.h"
#include "players/screen_hand.h"

namespace treadline {

/// Plays as a player would with a game that was just installed: from the first picture on, by what stands on the
/// screen, with one device. Reads what he is told, does his lessons, spends what he earns, takes gifts and every other
/// video, is revived once in a run, and tries again what he has lost. Goes through one campaign after the other. Now
/// and then he is quicker than the screen.
class Newcomer {
 public:
  struct Diary {
    int won = 0, lost = 0, revived = 0, pressed = 0;
    std::vector<std::string> complaints;
    /// "230 levels won, 41 lost, 12 revivals, 0 complaints"
    std::string ToString() const;
  };
  explicit Newcomer(PlayerDevice device);
  /// Once after every frame in which the game has its worlds.
  void Play(Universe& worlds);
  const Diary& Notes() const { return diary_; }
  /// Minutes have passed, and no run began or ended.
  bool HasGivenUp() const { return hasGivenUp_; }
  /// Back in the menu, with the last level of the last campaign won.
  bool HasArrived() const { return hasArrived_; }
  bool IsDriving() const { return wasFighting_; }
  /// Hears what happens, line by line.
  std::function<void(const std::string&)> Tell = [](const std::string&) {};

 private:
  using Seen = std::vector<SeenButton>;
  void LetTimePass();
  void Sleep();
  bool IsFighting() const;
  void Fight();
  void FireOn();
  bool AsksForRepair();
  void EndRun();
  void LookAround(float seconds);
  bool WatchesOpening();
  void Press(const SeenButton& button, float seconds);
  void Wonder(const Seen& seen, float seconds);
  void Complain(const std::string& text);
  void Write(const std::string& text) const;

  const SeenButton* Choose(const Seen& seen);
  const SeenButton* DoLesson(const Seen& seen) const;
  const SeenButton* AnswerPopup(const Seen& seen);
  const SeenButton* ChooseInShop(const Seen& seen);
  const SeenButton* FindShellsToBuy(const Seen& seen);
  const SeenButton* AnswerRevive(const Seen& seen);
  const SeenButton* LeaveWorkshop(const Seen& seen);
  const SeenButton* Spend(const Seen& seen);
  const SeenButton* Dream(const Seen& seen);
  const SeenButton* FindBestTank(const Seen& seen) const;
  const SeenButton* FindOwnTank(const Seen& seen, float (*worth)(Entity)) const;
  void LookAtAllTanks(const Seen& seen);
  bool NeedsIdeas() const;
  const SeenButton* FindUpgrade(const Seen& seen) const;
  const SeenButton* ChooseCampaign(const Seen& seen);
  /// The first time in a visit to a workshop.
  bool IsNew(std::string_view errand);
  int Amount(CurrencyTypeEnum currency) const;
  int Shells(BulletTypeEnum type) const;
  CampaignTypeEnum Campaign() const;
  /// The first campaign of the menu that isn't finished.
  std::optional<CampaignTypeEnum> Goal() const;
  bool HasSeenEnough() const;

  Universe* worlds_ = nullptr;
  PlayerDevice device_;
  ScreenHand hand_;
  core::Random luck_;
  World level_;
  std::optional<Pupil> pupil_;
  std::map<std::string, int, std::less<>> errands_;  // of this visit
  std::map<std::string, int, std::less<>> screens_;  // how often one was looked at
  std::string last_;
  Ref<Selectable> pressed_;  // until it has answered
  Signal<>::Connection answer_;
  int timesPressed_ = 0, timesLost_ = 0, videos_ = 0, lostInARow_ = 0;
  float lostAt_ = -1;     // in the last run, if it calls for more care
  int framesOfFire_ = 0;  // that he goes on firing at what has come up
  float untilLook_ = 0, idleSeconds_ = 0, askedSeconds_ = 0;
  double lastRun_ = 0;  // when it began or ended
  int64_t began_ = 0;
  bool wasFighting_ = false, hasGivenUp_ = false, hasArrived_ = false, findsNoWay_ = false, seesPopup_ = false,
       dreams_ = false;
  Diary diary_;
  Critic critic_{[this](const std::string& text) { Complain(text); }};
};

}  // namespace treadline

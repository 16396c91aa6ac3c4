#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "components/purchases.h"
#include "components/shop.h"
#include "data/database/database_world.h"
#include "ui/hud/hud_layout.h"

/// Restores state that all tests of a process share, when a test ends. So tests may change the offers of the database,
/// as the game itself does when a video is ready.
class SharedStateGuard {
 public:
  SharedStateGuard() {
    treadline::DatabaseWorld::Initialize();
    Remember<treadline::CanBePurchasedComponent>();
    Remember<treadline::ShopFlagSaveComponent>();
    Remember<treadline::ShopItemFlagSaveLocalizationComponent>();
    restore_.push_back([showAll = treadline::HudLayoutGUI::ShowAll] { treadline::HudLayoutGUI::ShowAll = showAll; });
  }
  SharedStateGuard(const SharedStateGuard&) = delete;
  SharedStateGuard& operator=(const SharedStateGuard&) = delete;
  ~SharedStateGuard() {
    for (const std::function<void()>& restore : restore_) restore();
  }

 private:
  /// Restores the component T of every database record.
  template <class T>
  void Remember() {
    for (const ecs::Entity record : treadline::DatabaseWorld::GetWorld()) {
      const std::optional<T> before = record.Has<T>() ? std::optional<T>(record.Get<T>()) : std::nullopt;
      restore_.push_back([record, before] { before ? record.Set<T>(*before) : record.Remove<T>(); });
    }
  }

  std::vector<std::function<void()>> restore_;
};

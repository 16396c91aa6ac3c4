#include <gtest/gtest.h>

#include <csignal>

#include "engine/engine.h"
#include "engine/files.h"

using namespace engine;

#ifndef __SANITIZE_ADDRESS__  // it reports crashes by itself
namespace {

[[gnu::noinline]] void Crash() { raise(SIGSEGV); }

}  // namespace

TEST(CrashDeathTest, TellsWhereItHappened) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  const auto crash = [] {
    Engine engine({.headless = true});
    engine.Get<Log>().KeepCrashes();
    Crash();
  };
  EXPECT_EXIT(crash(), testing::KilledBySignal(SIGSEGV), "the game crashed: Segmentation fault.*Crash");
}
#endif

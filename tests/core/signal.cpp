#include "core/signal.h"

#include <gtest/gtest.h>

#include <memory>
#include <string>

TEST(Signal, ListenersMayComeAndGoWhileItIsTold) {
  core::Signal<> signal;
  std::string heard;
  core::Signal<>::Connection second, third;
  signal.Keep([&] {
    heard += 'a';
    second.End();
    if (heard.size() == 1) third = signal.Add([&] { heard += 'c'; });
  });
  second = signal.Add([&] { heard += 'b'; });
  signal();
  EXPECT_EQ(heard, "a");
  signal();
  EXPECT_EQ(heard, "aac");
}

TEST(Signal, AListenerMayDestroyItsOwner) {
  auto signal = std::make_unique<core::Signal<int>>();
  int heard = 0;
  signal->Keep([&](int value) {
    heard += value;
    signal.reset();
  });
  signal->Keep([&](int value) { heard += value; });
  (*signal)(2);
  EXPECT_EQ(heard, 4);
}

TEST(Signal, AListenerThatFailsLetsTheOthersHear) {
  core::Signal<> signal;
  std::string heard;
  signal.Keep([&] { heard += "a"; });
  signal.Keep([&] { throw std::runtime_error("deaf"); });
  signal.Keep([&] { heard += "c"; });
  EXPECT_THROW(signal(), std::runtime_error);
  EXPECT_EQ(heard, "ac");
}

#include "services/aside.h"

#include <gtest/gtest.h>

using namespace treadline;

TEST(Errand, IsLeftBehindWhenItHangs) {
  std::promise<void> end;
  {
    std::packaged_task<int()> hangs([until = end.get_future().share()] { return until.wait(), 1; });
    const Errand<int> hanging(std::move(hangs), std::chrono::milliseconds(50));
    EXPECT_FALSE(hanging.IsDone());
  }
  end.set_value();
  std::packaged_task<int()> answers([] { return 7; });
  Errand<int> quick(std::move(answers), std::chrono::seconds(60));
  quick.Wait();
  EXPECT_TRUE(quick.IsDone());
  EXPECT_EQ(quick.Take(), 7);
}

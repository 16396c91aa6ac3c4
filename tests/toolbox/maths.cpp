#include "toolbox/maths.h"

#include <gtest/gtest.h>

#include <limits>

using namespace toolbox;

TEST(Maths, ClampsAndTestsRanges) {
  EXPECT_TRUE(MathHelper::Between(5.0f, 0.0f, 5.0f));
  EXPECT_FALSE(MathHelper::Between(5, 0, 5));
  struct {
    int k, n, rest;
  } const moduli[] = {{-1, 5, 4}, {7, 5, 2}, {3, 0, 3}, {std::numeric_limits<int>::min(), -1, 0}};
  for (const auto& [k, n, rest] : moduli) EXPECT_EQ(MathHelper::Modulo(k, n), rest) << k << " mod " << n;
  EXPECT_EQ(MathHelper::MinMax(4, 5, 3), 3);
  EXPECT_EQ(MathHelper::MinMax(2, 5, 3), 5);

  float value = 8, rest = 0;
  EXPECT_TRUE(MathHelper::RestClampAdd(0, 10, value, rest, 5));
  EXPECT_EQ(value, 10);
  EXPECT_EQ(rest, 3);
  value = 8;
  EXPECT_TRUE(MathHelper::RestClampAdd(0, 10, value, rest, -9));
  EXPECT_EQ(value, 0);
  EXPECT_EQ(rest, 1);
  EXPECT_FALSE(MathHelper::RestClampAdd(0, 10, value, rest, 4));
  EXPECT_EQ(rest, 1);
}

TEST(Maths, RoundsTiesToEven) {
  EXPECT_EQ(MathHelper::RoundToPrecision(2.5f, 0), 2);
  EXPECT_EQ(MathHelper::RoundToPrecision(3.5f, 0), 4);
  EXPECT_EQ(MathHelper::RoundToPrecision(0.49999997f, 0), 0);
  EXPECT_EQ(MathHelper::RoundToPrecision(8388609, 0), 8388609);
  EXPECT_TRUE(MathHelper::ApproximatelyScale(1.001f, 1.002f, 2));
  EXPECT_FALSE(MathHelper::ApproximatelyScale(1.001f, 1.002f, 3));
  EXPECT_TRUE(MathHelper::ApproximatelyScale(0, 0, 3));
  EXPECT_EQ(MathHelper::Lerp(0, 5, 0.5f), 2);
  EXPECT_EQ(MathHelper::Lerp(int64_t{0}, int64_t{5}, 0.5f), 2);
  EXPECT_EQ(MathHelper::Lerp(int64_t{0}, int64_t{-5}, 0.5f), -2);
  EXPECT_EQ(MathHelper::Lerp(int64_t{0}, int64_t{123456789}, 2), 123456789);
  using Long = std::numeric_limits<int64_t>;
  EXPECT_EQ(MathHelper::Lerp(Long::min(), Long::max(), 1), Long::max());
  EXPECT_EQ(MathHelper::LerpUnClamped(Long::max(), Long::min(), 3), Long::min());
  EXPECT_EQ(MathHelper::Pow(2, 10), 1024);
  EXPECT_EQ(MathHelper::Pow(7, 0), 1);
  EXPECT_EQ(MathHelper::Pow(7, -3), 1);
  EXPECT_EQ(MathHelper::Pow2N(33), 2);
}

TEST(Maths, EasesFromStartToEnd) {
  EXPECT_EQ(MathHelper::Herp(0, 1, 1, 0.2f), 1);
  EXPECT_EQ(MathHelper::Herp(0, 1, 7, 0.2f), 1);
  EXPECT_FLOAT_EQ(MathHelper::Herp(0, 1, 0.5f, 0.2f), 0.8f);
  EXPECT_EQ(MathHelper::Berp(3, 7, 0), 3);
  EXPECT_EQ(MathHelper::Berp(3, 7, 1), 7);
  EXPECT_EQ(KorvathMathUtil::EaseOutQuart(0.5f), 0.875f);
  for (const float at : {0.0f, 0.5f, 1.0f}) EXPECT_EQ(KorvathMathUtil::EaseInOutQuad(2, 6, at), 2 + 4 * at);
  const float table[] = {0, 10, 40};
  EXPECT_EQ(MathHelper::Lerp(table, 0.25f), 5);
  EXPECT_EQ(MathHelper::Lerp(table, 2), 40);
  EXPECT_THROW(MathHelper::Lerp({table, 1}, 0), std::out_of_range);
}

TEST(Maths, CountsTermsOfAProgression) {
  EXPECT_EQ(ArithmeticProgression::ApproximateNFromSum(1, 1, 3.5f, 0), 3);
  EXPECT_EQ(ArithmeticProgression::ApproximateNFromSum(1, 1, 0, 4), 3);
  EXPECT_EQ(ArithmeticProgression::ApproximateNFromSum(1, 1, 2, 5), 5);
  EXPECT_EQ(ArithmeticProgression::ApproximateNFromSum(-1, 1, 2, 5), 5);  // would never be reached
  EXPECT_EQ(ArithmeticProgression::Sum(1, 4, 4), 10);
  EXPECT_FLOAT_EQ(ArithmeticProgression::CalculateRate(4, 1, 10), 1);
}

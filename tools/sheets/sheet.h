#pragma once

#include <cstdint>
#include <filesystem>

#include "engine/engine.h"
#include "engine/texture.h"
#include "jobs.h"

/// A game that is opened to take pictures of it.
engine::EngineConfig ConfigOfPictures(uint64_t seed, int width, int height);

/// A picture that several processes fill, from the top down.
class Sheet {
 public:
  struct Color {
    uint8_t r, g, b;
  };
  Sheet(int width, int height) : width_(width), height_(height), rgba_(static_cast<size_t>(width) * height * 4) {}

  int Width() const { return width_; }
  int Height() const { return height_; }
  /// What lies outside is left out.
  void Fill(int left, int top, int width, int height, Color color);
  void Write(int left, int top, int number, Color color);
  /// A picture of the game, so many times smaller.
  void Paste(const engine::Pixels& view, int left, int top, int shrink);
  /// A band of another sheet, from its left edge on.
  void Copy(const Sheet& from, int fromTop, int height, int left, int top);
  /// The mean of a square of the view, whose rows count from the foot.
  static Color Average(const engine::Pixels& view, int x, int y, int size);
  /// Says the file's name. Returns the exit code.
  int Save(const std::filesystem::path& file);

 private:
  int width_, height_;
  SharedRow<uint8_t> rgba_;
};

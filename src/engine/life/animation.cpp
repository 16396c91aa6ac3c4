#include "engine/animation.h"

#include <algorithm>
#include <cmath>

#include <glm/geometric.hpp>

#include "engine/engine.h"
#include "engine/files.h"

namespace engine {

// ---- clips

AnimationClip& AnimationClip::Track(std::string_view path, std::function<void(Object&, float)> apply, Keys keys,
                                    bool smooth) {
  if (keys.empty()) throw std::logic_error("a track without keys in clip " + name);
  curves_.push_back({std::string(path), std::move(apply), std::move(keys), smooth});
  return *this;
}

AnimationClip& AnimationClip::Event(float time, std::function<void(Object&)> tell) {
  const auto place = std::upper_bound(moments_.begin(), moments_.end(), time,
                                      [](float at, const Moment& moment) { return at < moment.time; });
  moments_.insert(place, {time, std::move(tell)});
  return *this;
}

float AnimationClip::Curve::At(float time) const {
  const auto after = std::upper_bound(keys.begin(), keys.end(), time,
                                      [](float at, const std::pair<float, float>& key) { return at < key.first; });
  if (after == keys.begin()) return keys.front().second;
  if (after == keys.end()) return keys.back().second;
  const auto before = after - 1;
  float share = (time - before->first) / (after->first - before->first);
  if (smooth) share = share * share * (3 - 2 * share);
  return std::lerp(before->second, after->second, share);
}

void ClipRun::Restart(float share) {
  time_ = std::clamp(share, 0.0f, 1.0f) * clip_->seconds;
  fresh_ = true;
}

void ClipRun::Advance(Object& root, float seconds) {
  if (seconds <= 0) return;
  const std::shared_ptr<AnimationClip> clip = clip_;  // a moment may start another one in its place
  const float length = clip->seconds;
  float left = seconds;
  while (clip->loop && length > 0 && time_ + left >= length) {
    left -= length - time_;
    const float from = time_;
    time_ = 0;
    Tell(root, from, length);
    if (clip_ != clip) return;
    fresh_ = true;
  }
  const float from = time_;
  time_ = std::min(time_ + left, length);
  if (time_ > from || fresh_) Tell(root, from, time_);
}

void ClipRun::Tell(Object& root, float from, float to) {
  const bool withStart = std::exchange(fresh_, false);
  const std::shared_ptr<AnimationClip> clip = clip_;
  for (const AnimationClip::Moment& moment : clip->moments_) {
    if (moment.time > to || moment.time < from || (moment.time == from && !withStart)) continue;
    if (clip_ != clip) return;
    try {
      moment.tell(root);
    } catch (...) {
      Engine::LogFailure(&root, "event of clip " + clip->name);
    }
  }
}

void ClipRun::Pose(Object& root, const AnimationClip* other, float weight) {
  const auto& curves = clip_->curves_;
  targets_.resize(curves.size());
  for (size_t i = 0; i < curves.size(); ++i) {
    if (!targets_[i]) targets_[i] = root.FindChild(curves[i].path);
    Object* target = targets_[i].Get();
    if (!target) continue;
    float value = curves[i].At(time_);
    if (other && i < other->curves_.size()) {
      value = std::lerp(value, other->curves_[i].At(Share() * other->seconds), weight);
    }
    curves[i].apply(*target, value);
  }
}

// ---- states

void Animator::AddState(std::string name, int32_t parameter, Clips clips) {
  states_.push_back(std::make_unique<StateOf>(StateOf{std::move(name), parameter, std::move(clips)}));
  if (!current_) Enter(states_.back()->name);
}

void Animator::State(std::string name, std::shared_ptr<AnimationClip> clip) {
  AddState(std::move(name), 0, {{0.0f, std::move(clip)}});
}

void Animator::Blend(std::string state, int32_t parameter, Clips clips) {
  if (clips.empty()) throw std::logic_error("a blend of no clips: " + state);
  SetValue(parameter, Value(parameter));
  AddState(std::move(state), parameter, std::move(clips));
}

void Animator::OnTrigger(std::string from, int32_t trigger, std::string to) {
  changes_.push_back({Change::Cause::Trigger, std::move(from), std::move(to), trigger, false});
}

void Animator::OnBool(std::string from, int32_t parameter, bool value, std::string to) {
  changes_.push_back({Change::Cause::Bool, std::move(from), std::move(to), parameter, value});
  SetValue(parameter, Value(parameter));
}

void Animator::OnEnd(std::string from, std::string to) {
  changes_.push_back({Change::Cause::End, std::move(from), std::move(to), 0, false});
}

void Animator::Enter(std::string_view state) {
  const auto found =
      std::find_if(states_.begin(), states_.end(), [&](const auto& each) { return each->name == state; });
  if (found == states_.end()) throw std::logic_error("no animation state " + std::string(state));
  current_ = found->get();
  run_ = ClipRun(current_->clips.front().second);
}

bool Animator::Follow(Change::Cause cause, int32_t id) {
  for (const Change& change : changes_) {
    if (change.cause != cause || change.id != id || !current_) continue;
    if (change.from.empty() ? change.to == current_->name : change.from != current_->name) continue;
    if (cause == Change::Cause::Bool && change.value != (Value(id) != 0)) continue;
    Enter(change.to);
    return true;
  }
  return false;
}

void Animator::FollowBools() {
  // Two states that lead to each other on the same value would never come to rest.
  for (int changes = 0; changes < 8; ++changes) {
    const bool moved = std::any_of(values_.begin(), values_.end(),
                                   [&](const Parameter& each) { return Follow(Change::Cause::Bool, each.id); });
    if (!moved) return;
  }
}

bool Animator::IsKnown(int32_t id, Change::Cause cause) const {
  return std::any_of(changes_.begin(), changes_.end(),
                     [&](const Change& change) { return change.cause == cause && change.id == id; });
}

float Animator::Value(int32_t id) const {
  const auto known = std::find_if(values_.begin(), values_.end(), [&](const Parameter& each) { return each.id == id; });
  return known == values_.end() ? 0 : known->value;
}

void Animator::SetValue(int32_t id, float value) {
  const auto known = std::find_if(values_.begin(), values_.end(), [&](const Parameter& each) { return each.id == id; });
  if (known == values_.end()) {
    values_.push_back({id, value});
  } else {
    known->value = value;
  }
}

void Animator::SetTrigger(int32_t id) {
  if (!IsKnown(id, Change::Cause::Trigger)) return Engine::Current().Get<Animation>().WarnOnce(id, Owner());
  constexpr size_t MostWaiting = 16;
  if (triggers_.size() == MostWaiting) triggers_.erase(triggers_.begin());
  triggers_.push_back(id);
}

void Animator::SetBool(int32_t id, bool value) { SetFloat(id, value ? 1.0f : 0.0f); }

void Animator::SetFloat(int32_t id, float value) {
  const bool known = std::any_of(values_.begin(), values_.end(), [&](const Parameter& each) { return each.id == id; });
  if (!known) return Engine::Current().Get<Animation>().WarnOnce(id, Owner());
  SetValue(id, value);
}

void Animator::Restart(float share) {
  if (run_) run_.Restart(share);
}

void Animator::ApplyTriggers() {
  for (const int32_t id : triggers_) Follow(Change::Cause::Trigger, id);
  triggers_.clear();
  FollowBools();
}

void Animator::Advance(float seconds) {
  if (!run_) return;
  // The clip below the parameter leads; the next one above has its share.
  const Clips& clips = current_->clips;
  const float value = Value(current_->parameter);
  size_t lower = 0;
  while (lower + 2 < clips.size() && value >= clips[lower + 1].first) ++lower;
  const AnimationClip* upper = nullptr;
  float weight = 0;
  if (clips.size() > 1) {
    upper = clips[lower + 1].second.get();
    weight = std::clamp((value - clips[lower].first) / (clips[lower + 1].first - clips[lower].first), 0.0f, 1.0f);
    if (&run_.Clip() != clips[lower].second.get()) {
      const float share = run_.Share();
      run_ = ClipRun(clips[lower].second);
      run_.Restart(share);
    }
  }
  run_.Advance(Owner(), seconds * speed);
  run_.Pose(Owner(), upper, weight);
  if (run_.HasEnded()) Follow(Change::Cause::End, 0);
}

// ---- single clips

void ClipPlayer::Add(std::shared_ptr<AnimationClip> clip) { clips_.push_back(std::move(clip)); }

std::shared_ptr<AnimationClip> ClipPlayer::Find(std::string_view clip) const {
  const auto found =
      std::find_if(clips_.begin(), clips_.end(), [&](const auto& each) { return clip.empty() || each->name == clip; });
  return found == clips_.end() ? nullptr : *found;
}

void ClipPlayer::Play(std::string_view clip) {
  const std::shared_ptr<AnimationClip> found = Find(clip);
  if (!found) throw std::logic_error("no clip " + std::string(clip));
  run_ = ClipRun(found);
}

bool ClipPlayer::SampleEnd(std::string_view clip) {
  ClipRun shown(Find(clip));
  if (!shown) return false;
  run_ = {};
  shown.Restart(1);
  shown.Pose(Owner());
  return true;
}

void ClipPlayer::Advance(float seconds) {
  if (!IsPlaying()) return;
  run_.Advance(Owner(), seconds);
  run_.Pose(Owner());
}

// ---- paths

namespace {

constexpr size_t SamplesPerPiece = 64;

/// Where a share of the whole lies: the piece between two points, and how far into it.
std::pair<size_t, float> PieceAt(float share, size_t pieces) {
  const float at = std::clamp(share, 0.0f, 1.0f) * static_cast<float>(pieces);
  const size_t piece = std::min(static_cast<size_t>(at), pieces - 1);
  return {piece, at - static_cast<float>(piece)};
}

}  // namespace

SplinePaths::Path::Path(std::vector<Vec3> points) {
  if (points.size() < 2) throw std::logic_error("a path needs two points");
  const size_t pieces = points.size() - 1;
  points_.push_back(2.0f * points[0] - points[1]);
  points_.insert(points_.end(), points.begin(), points.end());
  points_.push_back(2.0f * points[pieces] - points[pieces - 1]);
  lengths_.push_back(0);
  Vec3 last = points[0];
  for (size_t i = 1; i <= pieces * SamplesPerPiece; ++i) {
    const Vec3 next = Point(static_cast<float>(i) / static_cast<float>(pieces * SamplesPerPiece));
    lengths_.push_back(lengths_.back() + glm::distance(last, next));
    last = next;
  }
}

float SplinePaths::Path::ShareAt(float distance) const {
  if (distance <= 0 || lengths_.empty()) return 0;
  if (distance >= lengths_.back()) return 1;
  const auto after = std::upper_bound(lengths_.begin(), lengths_.end(), distance);
  const float before = *(after - 1);
  const float place = static_cast<float>(after - 1 - lengths_.begin()) + (distance - before) / (*after - before);
  return place / static_cast<float>(lengths_.size() - 1);
}

Vec3 SplinePaths::Path::Point(float share) const {
  if (points_.empty()) return Vec3(0);
  const auto [piece, t] = PieceAt(share, points_.size() - 3);
  const Vec3 &a = points_[piece], &b = points_[piece + 1], &c = points_[piece + 2], &d = points_[piece + 3];
  return 0.5f * (2.0f * b + t * (c - a + t * (2.0f * a - 5.0f * b + 4.0f * c - d + t * (3.0f * (b - c) + d - a))));
}

Vec3 SplinePaths::Path::Tangent(float share) const {
  constexpr float Step = 1e-3f;
  const Vec3 along = Point(std::min(share + Step, 1.0f)) - Point(std::max(share - Step, 0.0f));
  const float length = glm::length(along);
  return length > 0 ? along / length : Vec3(1, 0, 0);
}

// ---- the room

void Animator::JoinRoom() {
  if (!std::exchange(listed_, true)) Engine::Current().Get<Animation>().animators_.push_back(*this);
}

void ClipPlayer::JoinRoom() {
  if (!std::exchange(listed_, true)) Engine::Current().Get<Animation>().players_.push_back(*this);
}

void Animation::Animate() {
  DropInactive(animators_);
  DropInactive(players_);
  const float seconds = Engine::Current().Now().delta;
  // First all that was set since the last frame: what an event sets now waits for the next one, for all animators.
  ForEach(animators_, [](Animator& animator) { animator.ApplyTriggers(); });
  ForEach(animators_, [&](Animator& animator) { animator.Advance(seconds); });
  ForEach(players_, [&](ClipPlayer& player) { player.Advance(seconds); });
}

template <class T>
void Animation::DropInactive(std::vector<Ref<T>>& animated) {
  std::erase_if(animated, [](const Ref<T>& each) {
    T* alive = each.Get();
    if (alive && alive->IsActive()) return false;
    if (alive) alive->listed_ = false;
    return true;
  });
}

template <class T, class F>
void Animation::ForEach(const std::vector<Ref<T>>& animated, const F& call) {
  // An event may switch others off, or bring new ones.
  for (size_t i = 0; i < animated.size(); ++i) {
    T* component = animated[i].Get();
    if (!component || !component->IsActive()) continue;
    try {
      call(*component);
    } catch (...) {
      Engine::LogFailure(*component, "animation");
    }
  }
}

void Animation::WarnOnce(int32_t parameter, const Object& about) {
  if (std::find(unknown_.begin(), unknown_.end(), parameter) != unknown_.end()) return;
  unknown_.push_back(parameter);
  Engine::Current().Get<Log>().Write(LogLevel::Warning, "unknown animator parameter " + std::to_string(parameter),
                                     &about);
}

}  // namespace engine

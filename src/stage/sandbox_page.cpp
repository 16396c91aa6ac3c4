/*
 * Lays a page of controls over a scene that already has a tank and a ball: two buttons, a loudness
 * slider, a scrolling row of cards and a speed sign that follows the tank. BuildSandboxPage puts
 * the widgets together from Panel and Write. Their callbacks keep Refs to the bodies and the sound
 * and check them at each use, so a click does nothing once its target is gone.
 */
#include "stage/sandbox_page.h"

#include <string>

#include "engine/app.h"
#include "engine/assets.h"
#include "engine/audio.h"
#include "engine/physics.h"
#include "engine/text.h"
#include "engine/ui.h"

namespace treadline {
namespace {

using namespace engine;

constexpr Color Ink{0.09f, 0.08f, 0.06f, 1}, Paper{0.97f, 0.94f, 0.85f, 1};

/// Shows its target's speed above it, where the target is drawn.
class SpeedLabel : public Component {
 public:
  Ref<Body> body;
  void BeforeDraw() override {
    if (!body) return;
    // Done just before drawing and from the drawn position, so that the sign does not jitter
    // against the tank between physics steps.
    Owner().SetPosition(body->Owner().DrawnPosition() + Vec3(0, 4.6f, 0));
    // Converts units per second to km/h, taking a unit as a metre, and drops the fraction: 2.7
    // gives 9.72 and shows 9. Only horizontal speed counts, in either direction.
    const int speed = static_cast<int>(std::abs(body->Velocity().x) * 3.6f);
    // Skips rebuilding the text while the number is the same. shown_ starts at -1, which no speed
    // can equal, so the first value is always written.
    if (speed == shown_) return;
    shown_ = speed;
    Owner().Find<WorldText>()->text.Set(std::to_string(speed) + " km/h");
  }

 private:
  int shown_ = -1;
};

/// Keeps the canvas as high as 1080 units, whatever the window.
class FitScreen : public Component {
 public:
  // Set every frame so that it follows a resized window; a height of 2160 pixels gives a scale of
  // 2.
  void OnFrame() override { Owner().Find<Canvas>()->scale = Engine::Current().Get<App>().ScreenSize().y / 1080; }
};

TextStyle Style(float size) {
  TextStyle style;
  style.font = AssetRef<Font>("Bebas Neue").Wait();
  style.size = size;
  style.color = Paper;
  style.outline = size / 9;
  style.outlineColor = Ink;
  return style;
}

struct Frame {
  Vec2 corner;  // of the parent, which is also the point that it is held by
  Vec2 position, size;
};

Object& Panel(Scene& scene, Object& parent, const char* name, Frame frame, const char* sprite) {
  Object& object = scene.Create(name, &parent);
  UiRect& rect = object.Add<UiRect>();
  // Anchors and pivot share one corner, so the position is an offset from that corner inwards: {1,
  // 1} with {-40, -40} puts the top right corner 40 units from both edges. A null sprite leaves
  // the panel without an image.
  rect.anchorMin = rect.anchorMax = rect.pivot = frame.corner;
  rect.position = frame.position;
  rect.sizeDelta = frame.size;
  if (sprite) object.Add<Image>().sprite = AssetRef<Sprite>("interface", sprite).Wait();
  return object;
}

void Write(Scene& scene, Object& parent, const std::string& text, float size) {
  Object& object = scene.Create("text", &parent);
  UiRect& rect = object.Add<UiRect>();
  rect.anchorMin = {0, 0};
  rect.anchorMax = {1, 1};
  Label& label = object.Add<Label>();
  // The text stretches over its whole parent and would otherwise take the clicks meant for the
  // button.
  label.takesPointer = false;
  label.text.style = Style(size);
  label.text.Set(text);
}

Button& AddButton(Scene& scene, Object& parent, const std::string& text, Frame frame) {
  Object& object = Panel(scene, parent, "button", frame, "ui-button");
  Write(scene, object, text, 44);
  return object.Add<Button>();
}

void AddSlider(Scene& scene, Object& parent, Ref<SoundSource> motor) {
  Object& track = Panel(scene, parent, "loudness", {{0, 1}, {40, -180}, {340, 36}}, "ui-bar");
  Object& bar = scene.Create("bar", &track);
  UiRect& rect = bar.Add<UiRect>();
  rect.anchorMin = {0, 0};
  rect.anchorMax = {1, 1};
  // Four units smaller than the track on every side.
  rect.sizeDelta = {-8, -8};
  Image& image = bar.Add<Image>();
  image.sprite = AssetRef<Sprite>("interface", "ui-bar-amber").Wait();
  image.takesPointer = false;
  Slider& slider = track.Add<Slider>();
  slider.display = bar;
  slider.changed.Keep([motor](float share) {
    if (motor) motor->volume = share;
  });
  // Comes last, when the bar and the callback are already in place.
  slider.Set(0.5f);
}

void AddCards(Scene& scene, Object& parent, Ref<Body> ball) {
  constexpr float Width = 280, Gap = 20;
  constexpr const char* Cards[] = {"card-gun", "card-armour", "card-engine", "card-tracks"};
  constexpr int Count = 12;
  Object& window = Panel(scene, parent, "cards", {{0.5f, 0}, {0, 30}, {1000, 180}}, nullptr);
  window.Add<Graphic>();
  Object& content = scene.Create("content", &window);
  UiRect& rect = content.Add<UiRect>();
  rect.anchorMin = rect.anchorMax = rect.pivot = {0, 0.5f};
  // Twelve cards of 280 with gaps of 20 between them, and none after the last, make 3580 units,
  // which slide through a window of 1000.
  rect.sizeDelta = {Count * (Width + Gap) - Gap, 160};
  content.Add<RowLayout>().gap = Gap;
  for (int i = 0; i < Count; ++i) {
    Object& card = Panel(scene, content, "card", {{0, 0.5f}, {}, {Width, 170}}, "ui-button");
    Image& picture = Panel(scene, card, "picture", {{0.5f, 0.5f}, {}, {210, 120}}, nullptr).Add<Image>();
    // Four pictures repeat over the twelve cards, so each is seen three times.
    picture.sprite = AssetRef<Sprite>("screens", Cards[i % 4]).Wait();
    picture.takesPointer = false;
    card.Add<Button>().clicked.Keep([ball] {
      if (ball) ball->AddImpulse({0, 4});
    });
  }
  window.Add<ScrollView>().content = rect;
}

}  // namespace

void BuildSandboxPage(Scene& scene, Object& tank, Object& ball) {
  Object& page = scene.Create("page");
  page.Add<Canvas>();
  page.Add<FitScreen>();
  // Refs, not the objects passed in, are what the callbacks keep after this function returns.
  const Ref<Body> ballBody = ball.Find<Body>(), hull = tank.Find<Body>();
  AddButton(scene, page, "Kick the ball", {{0, 1}, {40, -40}, {340, 110}}).clicked.Keep([ballBody] {
    if (ballBody) ballBody->AddImpulse({2, 5});
  });
  AddButton(scene, page, "Jump", {{1, 1}, {-40, -40}, {240, 110}}).clicked.Keep([hull] {
    if (hull) hull->AddImpulse({0, 160});
  });
  AddSlider(scene, page, tank.Find<SoundSource>());
  AddCards(scene, page, ballBody);

  Object& sign = scene.Create("speed");
  WorldText& text = sign.Add<WorldText>();
  text.order = -5;
  text.text.style = Style(0.9f);
  sign.Add<SpeedLabel>().body = hull;
}

}  // namespace treadline

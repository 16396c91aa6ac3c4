#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "core/first_failure.h"
#include "ecs/triggers.h"

namespace ecs {

/// Does its part of the game once per update of the list it stands in.
class ISystem {
 public:
  virtual ~ISystem() = default;
  virtual void Update() = 0;
  /// What it is, and what it was doing when it failed.
  virtual std::string Describe() const { return "System"; }

  /// A disabled system does nothing; what it listens to gathers meanwhile.
  bool IsEnabled = true;
};

/// What every system is: it knows its world and its name, and declares what it reads.
class LoggedSystem : public ISystem {
 public:
  explicit LoggedSystem(World world);
  const std::string& Name() const { return name_; }
  std::string Describe() const override;
  World GetWorld() const { return world; }

  /// One thing that a system does in its update. Owns what it reads.
  class Step {
   public:
    virtual ~Step() = default;
    virtual void Run() = 0;
    std::string_view reads;
  };

  /// Steps run in the order in which they are declared, and go in reverse when the system goes.
  class StepList {
   public:
    explicit StepList(LoggedSystem& system) : system_(system) {}

    /// The handler gets each message: `void OnDamage(const DamageEvent& hit)`.
    template <class Message, class S, class M>
    StepList& Drain(void (S::*handler)(M)) {
      return Drain<Message>(system_.world, handler);
    }
    template <class Message, class S, class M>
    StepList& Drain(const World& world, void (S::*handler)(M)) {
      auto run = [queue = MessageQueue<Message>(world), system = Own<S>(), handler]() mutable {
        queue.Drain([&](Message& message) { (system->*handler)(message); });
      };
      return Add<Message>(std::move(run));
    }

    /// The handler runs once when a message came, however many: `void OnDamage()`.
    template <class Message, class S>
    StepList& Signal(void (S::*handler)()) {
      return Signal<Message>(system_.world, handler);
    }
    template <class Message, class S>
    StepList& Signal(const World& world, void (S::*handler)()) {
      return When(MessageTrigger<Message>(world), handler);
    }

    /// The handler runs once when the trigger fired: a world component's, a message's, or one fired by code.
    /// It may take the trigger, to see what happened: `void OnGarage(const WorldComponentTrigger<InGarageComponent>&)`.
    template <class Trigger, class S, class... A>
    StepList& When(Trigger trigger, void (S::*handler)(A...)) {
      return Add<Trigger>([trigger = std::move(trigger), system = Own<S>(), handler]() mutable {
        if (!trigger.IsTriggered()) return;
        trigger.Clear();
        if constexpr (sizeof...(A) == 0)
          (system->*handler)();
        else
          (system->*handler)(trigger);
      });
    }
    template <class S>
    StepList& When(std::shared_ptr<ExecutionTrigger> trigger, void (S::*handler)()) {
      return Add<ExecutionTrigger>([trigger = std::move(trigger), system = Own<S>(), handler] {
        if (!trigger->IsTriggered) return;
        trigger->Clear();
        (system->*handler)();
      });
    }

    /// The handler gets each member that is still one when its turn comes, also after one for which it failed. A
    /// reactive set is empty afterwards, so an entity that enters it meanwhile is forgotten.
    template <class S, class E>
    StepList& Each(EntitySet set, void (S::*handler)(E)) {
      return Add<Entity>([set = std::move(set), system = Own<S>(), handler]() mutable {
        ForEach(set, [&](Entity entity) { (system->*handler)(entity); });
      });
    }
    template <class S, class E>
    StepList& Each(const EntityQueryBuilder& query, void (S::*handler)(E)) {
      return Each(query.AsSet(), handler);
    }

    /// The set is emptied first: the handler gets each that was in it and still lives; one that enters it
    /// meanwhile waits for the next update.
    template <class S, class E>
    StepList& EachBuffered(EntitySet set, void (S::*handler)(E)) {
      return Add<Entity>([set = std::move(set), system = Own<S>(), handler]() mutable {
        ForEachBuffered(set, [&](Entity entity) { (system->*handler)(entity); });
      });
    }
    template <class S, class E>
    StepList& EachBuffered(const EntityQueryBuilder& query, void (S::*handler)(E)) {
      return EachBuffered(query.AsSet(), handler);
    }

    /// The handler runs once when the set has a member; a reactive set is emptied first.
    template <class S>
    StepList& Any(EntitySet set, void (S::*handler)()) {
      return Add<Entity>([set = std::move(set), system = Own<S>(), handler]() mutable {
        if (set.IsEmpty()) return;
        set.Complete();
        (system->*handler)();
      });
    }
    template <class S>
    StepList& Any(const EntityQueryBuilder& query, void (S::*handler)()) {
      return Any(query.AsSet(), handler);
    }

    /// Entities ask with a flag, which is taken away; then the handler gets what they hold: `void OnDraw(Widget&)`.
    template <class Flag, class S, class T>
    StepList& Answer(void (S::*handler)(T&)) {
      const EntityQueryBuilder asking = system_.world.GetEntities().template With<T>().template WhenAdded<Flag>();
      return Add<Flag>([set = asking.AsSet(), system = Own<S>(), handler]() mutable {
        ForEachBuffered(set, [&](Entity entity) {
          if (entity.Has<Flag>()) entity.Remove<Flag>();
          if (entity.Has<T>() && entity.Get<T>()) (system->*handler)(*entity.Get<T>());
        });
      });
    }

   private:
    template <class F>
    class StepOf final : public Step {
     public:
      explicit StepOf(F run) : run_(std::move(run)) {}
      void Run() override { run_(); }

     private:
      F run_;
    };
    template <class Subject, class F>
    StepList& Add(F run) {
      system_.steps_.push_back(std::make_unique<StepOf<F>>(std::move(run)));
      system_.steps_.back()->reads = core::TypeName<Subject>();
      return *this;
    }
    template <class S>
    S* Own() {
      return static_cast<S*>(&system_);
    }
    LoggedSystem& system_;
  };

  ~LoggedSystem() override;

 protected:
  StepList Steps() { return StepList(*this); }
  void RunSteps();
  /// Holds a subscription for as long as the system lives.
  void Keep(Subscription subscription) { kept_.push_back(std::move(subscription)); }

  Entity CreateSystemEntity() { return world.CreateEntity(); }
  /// Shown only when the log filter lets this system through; the `Always` forms always.
  void Log(std::string_view text) const { ecs::Log(name_, text, LogKind::Normal); }
  void LogError(std::string_view text) const { ecs::Log(name_, text, LogKind::Error); }
  void LogAlways(std::string_view text) const { ecs::Log(name_, text, LogKind::Always); }
  void LogErrorAlways(std::string_view text) const { ecs::Log(name_, text, LogKind::AlwaysError); }

  virtual void PreUpdate() {}
  virtual void PostUpdate() {}

  template <class F>
  static void ForEach(EntitySet& set, F handler);
  template <class F>
  static void ForEachBuffered(EntitySet& set, F handler);

  World world;
  const Step* running_ = nullptr;  // a failure leaves it, for Describe

 private:
  std::string name_;
  std::vector<Subscription> kept_;
  std::vector<std::unique_ptr<Step>> steps_;
};

template <class F>
void LoggedSystem::ForEach(EntitySet& set, F handler) {
  if (set.IsEmpty()) return;
  core::FirstFailure failure;
  const EntityBuffer members = set.Buffered();
  for (const Entity entity : members)
    if (entity.IsAlive() && set.Contains(entity)) failure.Try([&] { handler(entity); });
  set.Complete();
  failure.Throw();
}

template <class F>
void LoggedSystem::ForEachBuffered(EntitySet& set, F handler) {
  if (set.IsEmpty()) return;
  core::FirstFailure failure;
  const EntityBuffer members = set.Buffered();
  set.Complete();
  for (const Entity entity : members)
    if (entity.IsAlive()) failure.Try([&] { handler(entity); });
  failure.Throw();
}

/// Works at every update: its steps, and whatever `OnUpdate` adds to them.
class ExecuteSystem : public LoggedSystem {
 public:
  using LoggedSystem::LoggedSystem;
  void Update() override {
    if (!IsEnabled) return;
    running_ = nullptr;
    PreUpdate();
    OnUpdate();
    PostUpdate();
  }
  void StopExecution() { IsEnabled = false; }

 protected:
  /// Call this one too, before or after your own work: it runs the steps.
  virtual void OnUpdate() { RunSteps(); }
};

/// Handles each entity of one set, when there is any. The set is complete afterwards.
class EntityReactiveSystem : public LoggedSystem {
 public:
  explicit EntityReactiveSystem(EntitySet set) : LoggedSystem(set.GetWorld()), set_(std::move(set)) {}
  void Update() override {
    if (!IsEnabled || set_.IsEmpty()) return;
    PreUpdate();
    ForEach(set_, [this](Entity entity) { OnEntity(entity); });
    PostUpdate();
  }

 protected:
  virtual void OnEntity(Entity entity) = 0;

 private:
  EntitySet set_;
};

/// The same over a copy: an entity that enters the set meanwhile is handled next time.
class BufferedEntityReactiveSystem : public LoggedSystem {
 public:
  explicit BufferedEntityReactiveSystem(EntitySet set) : LoggedSystem(set.GetWorld()), set_(std::move(set)) {}
  void Update() override {
    if (!IsEnabled || set_.IsEmpty()) return;
    PreUpdate();
    ForEachBuffered(set_, [this](Entity entity) { OnEntity(entity); });
    PostUpdate();
  }

 protected:
  virtual void OnEntity(Entity entity) = 0;

 private:
  EntitySet set_;
};

/// Handles every message of one type, once per update and in the order in which they came.
template <class Message>
class ProcessCommandSystem : public ExecuteSystem {
 public:
  explicit ProcessCommandSystem(const World& owner) : ProcessCommandSystem(owner, owner) {}
  /// Hears messages of another world than the one it belongs to.
  ProcessCommandSystem(const World& owner, const World& heard) : ExecuteSystem(owner) {
    Steps().template Drain<Message>(heard, &ProcessCommandSystem::OnMessage);
  }

 protected:
  virtual void OnMessage(const Message& message) = 0;
};

/// Systems in running order; itself a system. One that fails is told in one line, and the others run.
class SequentialSystem final : public ISystem {
 public:
  explicit SequentialSystem(std::vector<std::unique_ptr<ISystem>> systems);
  ~SequentialSystem() override;
  void Update() override;
  std::string Describe() const override { return "SequentialSystem"; }
  std::span<const std::unique_ptr<ISystem>> Systems() const { return systems_; }

 private:
  std::vector<std::unique_ptr<ISystem>> systems_;
};

/// The name that the next system gets.
class SystemNaming {
 public:
  explicit SystemNaming(std::string_view name) : before_(std::exchange(next, name)) {}
  ~SystemNaming() { next = before_; }
  static inline std::string_view next = "System";

 private:
  std::string_view before_;
};

template <class S, class... A>
std::unique_ptr<S> MakeNamed(A&&... arguments) {
  const SystemNaming naming(core::TypeName<S>());
  return std::make_unique<S>(std::forward<A>(arguments)...);
}

/// Builds a system that takes a `World&` or all worlds of the program, its `Universe&`. `world` is the one whose list it
/// will stand in.
template <class S, class Universe>
std::unique_ptr<ISystem> MakeSystem(Universe& universe, World& world) {
  if constexpr (std::is_constructible_v<S, Universe&>)
    return MakeNamed<S>(universe);
  else
    return MakeNamed<S>(world);
}

template <class Universe>
using SystemFactory = std::unique_ptr<ISystem>(Universe& universe, World& world);

}  // namespace ecs

/// Below a system: lets the schedule name it. The schedule says `SYSTEM_FACTORY(Name)` and includes no header; a name
/// without a system does not link.
#define SYSTEM_FACTORY(Name) ::std::unique_ptr<::ecs::ISystem> Make##Name(Universe& universe, ::ecs::World& world)
#define SYSTEM(Name) \
  SYSTEM_FACTORY(Name) { return ::ecs::MakeSystem<Name>(universe, world); }

/*
 * Checks the two ways in which the game runs work over several frames. A fade is chained to a job
 * that notifies listeners, and the fixture listens, notes the name and drops the chain. The tests
 * end the chain normally, abort it or remove its entity. The dispatcher is tested with small
 * events that count and write a story, whose digits reveal the order.
 */
#include "Game/World/GameEventDispatcher.h"
#include "Game/World/JobList.h"
#include "Game/World/ProgramCallbacks.h"
#include "tests/Support/GameTest.h"

#include <functional>

namespace
{
class JobListTest : public GameTest, public IVisCallbackHandler_cl
{
protected:
  JobListTest() { g_Callbacks.OnJobNotification.RegisterCallback(this); }

  void OnHandleCallback(IVisCallbackDataObject_cl* data) override
  {
    const auto& event = static_cast<const NamedEventData&>(*data);
    // The address of the fixture marks its own jobs, so notifications of others are ignored.
    if (event.m_Value != reinterpret_cast<intptr_t>(this))
      return;
    m_Heard += event.m_Name.AsChar();
    // Drops the chain from within its own notification, which the job list has to survive.
    DisposeRefObject(m_Chain);
  }

  void StartFade(float seconds, bool fadeOut)
  {
    const VSmartPtr<TimedJob> fade(new EntityFadeJob(m_Entity, seconds, fadeOut));
    const VSmartPtr<TimedJob> notify(
        new NotifyJob(fadeOut ? "FinishedFadeOut" : "FinishedFadeIn", reinterpret_cast<intptr_t>(this)));
    // The notification is attached to the fade and starts only when that is over.
    m_Chain = new JobChain(CompositeJob::Attach(fade, notify));
    GetGame().GetJobs().AddJob(m_Chain);
  }

  VisBaseEntity_cl* m_Entity = Spawn("VisBaseEntity_cl");
  VSmartPtr<JobChain> m_Chain;
  std::string m_Heard;
};
}

TEST_F(JobListTest, FadesAndTells)
{
  StartFade(0.5f, true);
  RunSeconds(0.25f);
  EXPECT_EQ(m_Entity->GetOpacity(), 0.5f);
  RunSeconds(0.25f);
  EXPECT_EQ(m_Entity->GetOpacity(), 0.0f);
  // The fade has just ended in this frame, and the attached job runs in the next one.
  EXPECT_EQ(m_Heard, "");
  RunFrames();
  EXPECT_EQ(m_Heard, "FinishedFadeOut");
  EXPECT_FALSE(m_Chain) << "dropped by its listener";

  StartFade(0.0f, false);
  // Even a fade of no length takes one frame, and the notification takes another.
  RunFrames(2);
  EXPECT_EQ(m_Entity->GetOpacity(), 1.0f);
  EXPECT_EQ(m_Heard, "FinishedFadeOutFinishedFadeIn");
}

TEST_F(JobListTest, AbortedFadesLeaveTheEntityWhole)
{
  StartFade(0.5f, true);
  RunSeconds(0.25f);
  // Aborting at half opacity makes the entity opaque again and skips the notification.
  DisposeRefObject(m_Chain);
  EXPECT_EQ(m_Entity->GetOpacity(), 1.0f);
  RunSeconds(1.0f);
  EXPECT_EQ(m_Entity->GetOpacity(), 1.0f);
  EXPECT_EQ(m_Heard, "");
  DisposeRefObject(m_Chain);  // an empty holder is allowed
}

TEST_F(JobListTest, AVanishedEntityEndsItsFade)
{
  StartFade(10.0f, true);
  m_Entity->Remove();
  // A few frames are far less than the ten seconds of the fade, so the missing entity must have
  // ended it.
  RunFrames(3);
  EXPECT_EQ(m_Heard, "FinishedFadeOut");
}

// Events

namespace
{
class CallEvent : public BaseEvent
{
public:
  explicit CallEvent(std::function<void()> call) : m_Call(std::move(call)) {}
  void Run() override { m_Call(); }

private:
  std::function<void()> m_Call;
};

class CountDown : public Asynchronous
{
public:
  CountDown(int& count) : m_Count(count) {}
  // Returns true when done. The counter belongs to the caller and must outlive the event.
  bool Step() override { return --m_Count == 0; }

private:
  int& m_Count;
};
}

TEST_F(JobListTest, EventsRunInTheirOrderOncePerFrame)
{
  GameEventDispatcher& events = GetGame().GetEvents();
  int count = 2;
  std::string story;
  events.Post(std::make_unique<CountDown>(count));
  events.Post(std::make_unique<CallEvent>([&] {
    story += std::to_string(count);
    // Posted while events are running, so it waits for the next frame.
    events.Post(std::make_unique<CallEvent>([&] { story += std::to_string(count); }));
  }));
  RunFrames();
  EXPECT_EQ(story, "1");
  // The countdown reaches 0 before the second event writes it. In the third frame the finished
  // countdown is gone, or the count would be -1.
  RunFrames(2);
  EXPECT_EQ(story, "10");
  EXPECT_EQ(count, 0);
}

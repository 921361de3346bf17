/*
 * Checks in which order a callback calls its handlers, and what happens when handlers appear,
 * vanish or trigger it again while it is calling them. Each handler registers itself with the
 * fixture's callback on construction and appends its letter to a shared string when called. A test
 * can therefore compare a whole round with a short text, and Trigger() clears the string first.
 */
#include "Engine/Base/Callback.h"

#include <functional>
#include <memory>
#include <string>

#include <gtest/gtest.h>

namespace
{
class CallbackTest : public testing::Test
{
protected:
  class Handler : public IVisCallbackHandler_cl
  {
  public:
    Handler(CallbackTest& test, char name, int sortingKey = 0) : m_Test(test), m_Name(name), m_SortingKey(sortingKey)
    {
      test.m_Callback.RegisterCallback(this);
    }
    void OnHandleCallback(IVisCallbackDataObject_cl* data) override
    {
      EXPECT_EQ(data->m_pSender, &m_Test.m_Callback);
      m_Test.m_Calls += m_Name;
      // The exchange empties m_Action before the function runs, so a nested trigger doesn't run it
      // again. The function then lives in a temporary and may even delete this handler.
      if (m_Action)
        std::exchange(m_Action, nullptr)();
    }
    int GetCallbackSortingKey(VisCallback_cl*) override { return m_SortingKey; }

    std::function<void()> m_Action;  // called once, at the first callback

  private:
    CallbackTest& m_Test;
    char m_Name;
    int m_SortingKey;
  };

  std::unique_ptr<Handler> Make(char name, int sortingKey = 0)
  {
    return std::make_unique<Handler>(*this, name, sortingKey);
  }
  std::string Trigger()
  {
    m_Calls.clear();
    m_Callback.TriggerCallbacks();
    return m_Calls;
  }

  VisCallback_cl m_Callback;
  std::string m_Calls;
};
}

TEST_F(CallbackTest, HandlersRunByKeyThenByRegistrationAndOnlyOnce)
{
  EXPECT_FALSE(m_Callback.HasHandlers());
  const auto late = Make('z', 5);
  const auto first = Make('a');
  const auto second = Make('b');
  const auto early = Make('e', -1);
  // A second registration neither adds a call nor moves the handler: 'a' still runs once, before
  // 'b'.
  m_Callback.RegisterCallback(first.get());
  EXPECT_EQ(Trigger(), "eabz");

  m_Callback.DeregisterCallback(first.get());
  m_Callback.DeregisterCallback(first.get());
  EXPECT_EQ(Trigger(), "ebz");
}

TEST_F(CallbackTest, HandlersMayComeAndGoDuringATrigger)
{
  auto a = Make('a');
  auto b = Make('b');
  auto c = Make('c');
  const auto d = Make('d');
  std::unique_ptr<Handler> early;
  b->m_Action = [&] {
    a.reset();  // already called
    c.reset();  // the next one to be called
    early = Make('e', -1);
    auto* self = b.release();
    self->m_Action = nullptr;
    delete self;
  };
  // 'a' ran before it was deleted and 'c' went before its turn. The new 'e' sorts before the
  // current position, so it waits for the next trigger.
  EXPECT_EQ(Trigger(), "abd");
  EXPECT_EQ(Trigger(), "ed");
}

TEST_F(CallbackTest, ATriggerInsideATriggerCallsTheNewcomersToo)
{
  const auto a = Make('a');
  const auto b = Make('b');
  std::unique_ptr<Handler> c;
  a->m_Action = [&] {
    c = Make('c');
    m_Callback.TriggerCallbacks();
  };
  // The outer round calls a, whose action adds c and runs an inner round of a, b, c. The outer
  // round then goes on with b, but doesn't call c, which joined after it began.
  EXPECT_EQ(Trigger(), "aabcb");
}

TEST_F(CallbackTest, HandlersOutliveTheirCallback)
{
  const auto a = Make('a');
  {
    VisCallback_cl shortLived;
    // The handler is now registered with two callbacks, and this one is destroyed while the
    // handler still lives.
    shortLived.RegisterCallback(a.get());
  }
  EXPECT_EQ(Trigger(), "a");
}

#pragma once

// Game time in seconds, the sum of the scaled frame times. Time and difference are constant during a frame.
class IVTimer
{
public:
  virtual ~IVTimer() = default;

  virtual float GetTime() const = 0;  // starts at 0, never goes back
  virtual float GetTimeDifference() const = 0;
  virtual float GetUnslowedTimeDifference() const = 0;  // the frame time without slow motion

  virtual void SetSlowMotion(bool enabled) = 0;
  virtual bool GetSlowMotion() const = 0;
  virtual void SetSlowMotionScale(float scale) = 0;  // applies while slow motion is on
  virtual float GetSlowMotionScale() const = 0;

  virtual void Update() = 0;                     // ends the frame
  virtual void Restart() = 0;                    // the next difference is 1/60 s, however much time has passed
  virtual void SetFixedStep(float seconds) = 0;  // fixes every unscaled difference; 0 returns to the clock
};

// A timer that follows the real clock. Frame times are capped at a quarter of a second.
class VFrameTimer : public IVTimer
{
public:
  VFrameTimer();

  float GetTime() const override { return static_cast<float>(m_Time); }
  float GetTimeDifference() const override { return m_Difference; }
  float GetUnslowedTimeDifference() const override { return m_UnslowedDifference; }
  void SetSlowMotion(bool enabled) override { m_SlowMotion = enabled; }
  bool GetSlowMotion() const override { return m_SlowMotion; }
  void SetSlowMotionScale(float scale) override;
  float GetSlowMotionScale() const override { return m_Scale; }
  void Update() override;
  void Restart() override;
  void SetFixedStep(float seconds) override { m_FixedStep = seconds; }

private:
  double m_Time = 0.0;
  double m_LastClock = 0.0;
  float m_Difference = 0.0f;
  float m_UnslowedDifference = 0.0f;
  float m_Scale = 1.0f;
  float m_FixedStep = 0.0f;
  bool m_SlowMotion = false;
  bool m_Restarted = true;
};

double VGetClock();  // seconds of a steady clock

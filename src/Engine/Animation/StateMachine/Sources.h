#pragma once

#include "Engine/Animation/StateMachine/Node.h"
#include "Engine/Animation/TrackMask.h"

struct GrannyFileInfo;

// The leaves of a state machine's tree.
namespace gstate
{
// Plays one animation. Without an animation it gives the rest pose and lasts 0 seconds.
class anim_source : public Node
{
public:
  anim_source() : Node(NodeKind::AnimSource) {}
  static bool IsKind(NodeKind kind) { return kind == NodeKind::AnimSource; }

  // Animation
  void BindAnimation(const GrannyAnimation* animation);  // null unbinds; the source holds a reference
  // Returns false and changes nothing if there is no such animation.
  bool BindAnimation(const GrannyFileInfo* file, int index);
  void UnbindAnimation() { BindAnimation(nullptr); }
  const GrannyAnimation* GetAnimation() const { return m_Animation; }
  float GetDuration() const { return m_Animation ? m_Animation->duration : 0.0f; }  // at speed 1

  // Playback
  float GetSpeed() const { return m_Speed; }
  void SetSpeed(float speed);  // 1 by default; a negative speed plays backwards from the end
  bool IsPlayOnce() const { return m_IsPlayOnce; }
  void SetPlayOnce(bool once) { m_IsPlayOnce = once; }  // true by default; the clock then stops exactly at the duration
  float GetClock() const { return m_Clock; }            // seconds into the animation
  void SetClock(float clock);                           // raises no events for the part that is skipped

  // Motion
  GrannyRootMotion GetAccumulatedMotion() const;  // motion over the whole animation
  float GetMeanSpeed() const;                     // cm/s at the current playback speed

  void Enter() override;
  StepMotion Advance(const Step& step) override;
  void Sample(const Sampling& sampling, std::span<GrannyTransform> pose) override;
  float GetRemainingSeconds() const override;
  float GetCyclesPerSecond() const override;
  void ExchangePlayback(GStatePlaybackRecord& record) override;

private:
  GrannyRootMotion GetPastMotion(float secondsAgo, float length, bool includeLeaving) const override;
  void QueueEvents(const Step& step, float from, float to) const;
  void MapTracks(const Sampling& sampling);

  struct TrackBinding
  {
    const GrannyTrack* track;
    int bone;
    hkvVec3 positionOffset;  // from the source model's rest position to the target model's
  };

  VSmartPtr<const GrannyAnimation> m_Animation;
  GrannyArray<TrackBinding> m_Bindings;  // sorted by bone; made by the first sampling
  bool m_AreTracksMapped = false;
  bool m_IsPlayOnce = true;
  // The source has not advanced since it was entered, so events at the very start are still to come.
  bool m_IsAtStart = true;
  float m_Speed = 1.0f;
  float m_Clock = 0.0f;
  float m_Overrun = 0.0f;        // animation seconds by which a play-once clock would have passed its end
  float m_StepRate = 0.0f;       // animation seconds per second in the last step
  float m_PlayedSeconds = 0.0f;  // time since the source was entered
};

// The bones that a layer covers.
class mask_source : public Node
{
public:
  mask_source() : Node(NodeKind::MaskSource) {}
  static bool IsKind(NodeKind kind) { return kind == NodeKind::MaskSource; }

  const GrannyUnboundTrackMask& GetTrackMask() const { return m_Mask; }
  void SetTrackMask(const GrannyUnboundTrackMask& mask);  // copies it
  const GrannyTrackMask& GetBoundMask(const GrannySkeleton& skeleton);

private:
  GrannyUnboundTrackMask m_Mask;
  GrannyTrackMask m_BoundMask;  // without weights until its first use
};

// Numbers that the game sets, and that blends and layers read.
class parameters : public Node
{
public:
  explicit parameters(std::span<const float> values)
      : Node(NodeKind::Parameters),
        m_Values(values.begin(), values.end())
  {}
  static bool IsKind(NodeKind kind) { return kind == NodeKind::Parameters; }

  int GetCount() const { return static_cast<int>(m_Values.size()); }
  float GetValue(int index) const;        // 0 outside the range
  void SetValue(int index, float value);  // no effect outside the range, or for a value that is not finite
  void ExchangePlayback(GStatePlaybackRecord& record) override;

private:
  GrannyArray<float> m_Values;
};
}

/*
 * Follows a body through vanishing, flight and reappearing by its opacity, visibility, ragdoll and
 * particles. The effect on the player advances through explicit updates after each frame, while
 * the one on another character has to work without them. Several tests call the steps in unusual
 * orders, since a body must not stay hidden whatever interrupts the effect.
 */
#include "Engine/Scene/Particles/Particles.h"
#include "Game/Animations/TeleportEffect.h"
#include "tests/Support/CharacterTest.h"

namespace
{
class TeleportEffectTest : public CharacterTest
{
protected:
  TeleportEffectTest() { m_Scenery.AddFloor(); }

  // Updates the effect after each frame, as nothing else here does it for the player.
  void Play(float seconds)
  {
    for (float time = 0.0f; time < seconds; time += kFrameTime)
    {
      RunFrames();
      m_Effect.Update();
    }
  }
  // Looks for a part of the file name and skips finished effects, so null also means that an
  // effect has run out.
  static VisParticleEffect_cl* FindParticles(const char* name)
  {
    for (VisParticleEffect_cl* effect : VisParticleEffect_cl::GetEffects())
      if (effect->GetFile()->GetFilename().Contains(name) && !effect->IsFinished())
        return effect;
    return nullptr;
  }

  // Has to be declared before the effect, which takes the player in its initializer.
  GrannyEntity* m_Player = SpawnPlayer();
  TeleportEffect m_Effect{m_Player, m_Player, true};
};

TEST_F(TeleportEffectTest, TheBodyDissolvesFliesAndFormsAgain)
{
  m_Effect.StartVanish();
  Play(0.3f);
  EXPECT_NEAR(m_Player->GetOpacity(), 0.4f, 0.1f);
  const VisParticleEffect_cl* smoke = FindParticles("vanish");
  ASSERT_TRUE(smoke);
  // The smoke is tied to the bones of the body; its fifth constraint follows the left hand.
  EXPECT_EQ(smoke->GetConstraints()[4]->m_Position, m_Player->GetBonePosition(BONE_LEFT_HAND));
  EXPECT_EQ(smoke->GetConstraints()[4]->m_Strength, 200.0f);
  EXPECT_FALSE(FindParticles("flight"));

  Play(0.3f);
  EXPECT_EQ(m_Effect.GetPhase(), TeleportPhase::Gone);
  EXPECT_TRUE(!m_Player->IsVisible() && m_Player->IsRagdollEnabled());
  // The hidden body no longer carries the smoke, which may fade out where it is.
  EXPECT_EQ(smoke->GetParent(), nullptr);
  EXPECT_TRUE(FindParticles("flight"));

  m_Effect.StartAppear();
  // The ragdoll ends at once, but the particles of the arrival come a little later.
  EXPECT_FALSE(m_Player->IsRagdollEnabled() || FindParticles("appear"));
  Play(0.2f);
  EXPECT_TRUE(FindParticles("appeareffect.xml"));
  Play(1.5f);
  EXPECT_EQ(m_Effect.GetPhase(), TeleportPhase::Done);
  EXPECT_TRUE(m_Player->IsVisible());
  EXPECT_EQ(m_Player->GetOpacity(), 1.0f);
  EXPECT_FALSE(FindParticles("part_"));
}

TEST_F(TeleportEffectTest, AnInterruptedVanishNeverHidesTheBody)
{
  // Starts to vanish, starts again after 0.1 s and is interrupted after 0.3 s, while the body is
  // still fading. Both ways out must lead to Done.
  for (const auto interrupt : {&TeleportEffect::StartAppear, &TeleportEffect::Stop})
  {
    m_Effect.StartVanish();
    Play(0.1f);
    m_Effect.StartVanish();
    Play(0.2f);
    (m_Effect.*interrupt)();
    Play(1.0f);
    EXPECT_EQ(m_Effect.GetPhase(), TeleportPhase::Done);
    EXPECT_TRUE(m_Player->IsVisible() && !m_Player->IsRagdollEnabled());
    EXPECT_EQ(m_Player->GetOpacity(), 1.0f);
  }
}

TEST_F(TeleportEffectTest, ABodyThatIsStoppedInFlightCanBeShownAgain)
{
  m_Effect.StartVanish();
  // Long enough for the body to be gone, which the first test sees after 0.6 s.
  Play(0.7f);
  m_Effect.Stop();
  Play(1.5f);
  EXPECT_EQ(m_Player->GetOpacity(), 1.0f);
  EXPECT_FALSE(m_Player->IsRagdollEnabled() || FindParticles("part_"));
}

TEST_F(TeleportEffectTest, ABodyThatHasVanishedAlwaysComesBack)
{
  for (const bool vanishesAgain : {false, true})
  {
    for (const auto end : {&TeleportEffect::StartAppear, &TeleportEffect::Stop})
    {
      m_Effect.StartVanish();
      Play(0.7f);
      // A second start on a body that is already gone must not make it forget that it has to come
      // back.
      if (vanishesAgain)
        m_Effect.StartVanish();
      (m_Effect.*end)();
      Play(1.0f);
      EXPECT_TRUE(m_Player->IsVisible() && !m_Player->IsRagdollEnabled());
      EXPECT_EQ(m_Player->GetOpacity(), 1.0f);
    }
  }
}

TEST_F(TeleportEffectTest, OthersAppearWithoutUpdatesAndMayGoMeanwhile)
{
  // With this skill the arrival uses the silent particles.
  m_Globals->SetFlag("skill_shadow_leap_3");
  GrannyEntity* guard = SpawnCharacter({300, 0, 0});
  TeleportEffect effect(guard, guard, false);
  effect.StartAppear();
  EXPECT_TRUE(FindParticles("silent"));

  effect.StartVanish();
  // The effect outlives its body here. There is nothing left to compare; the test passes if the
  // calls below cope with a guard who is gone.
  guard->DisposeObject();
  RunSeconds(1.0f);
  effect.Update();
  effect.StartAppear();
  effect.Stop();
}
}

/*
 * Implements counted holds on the game that end with the object that owns them. A GameBlock
 * remembers the scene in which it was made and ends its block only while that scene is still
 * current. MouseHold keeps its count in VaelGame and changes the mouse mode only at the first and
 * the last hold.
 */
#include "Game/World/GameHolds.h"

#include "Game/App/Display.h"
#include "Game/World/VaelGame.h"

#include <utility>

// Blocks

GameBlock::GameBlock(BlockKind kind) : m_Kind(kind), m_SceneNumber(VaelGame::Get()->GetSceneNumber())
{
  VaelGame::Get()->PushBlock(kind);
}

GameBlock::~GameBlock()
{
  VaelGame* game = VaelGame::Get();
  if (game && m_SceneNumber == game->GetSceneNumber())
    game->PopBlock(m_Kind);
}

GameBlock::GameBlock(GameBlock&& other) noexcept
    : m_Kind(other.m_Kind),
      m_SceneNumber(std::exchange(other.m_SceneNumber, -1))
{}

GameBlock& GameBlock::operator=(GameBlock&& other) noexcept
{
  // After the swap, the other object owns this one's former block and ends it in its destructor.
  std::swap(m_Kind, other.m_Kind);
  std::swap(m_SceneNumber, other.m_SceneNumber);
  return *this;
}

// Mouse

void MouseHold::Set(bool isHeld)
{
  VaelGame* game = VaelGame::Get();
  if (std::exchange(m_IsHeld, isHeld) == isHeld || !game)  // the last hold may end after the game object
    return;
  game->m_InputCaptureCount += isHeld ? 1 : -1;
  // Counting 0, 1, 2, 1, 0 applies mode 0 at the first step and mode 1 at the last; the steps
  // between change nothing.
  if (game->m_InputCaptureCount == (isHeld ? 1 : 0))
    ApplyMouseMode(isHeld ? 0 : 1);
}

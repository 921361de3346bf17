#pragma once

#include <cstdint>

// What can be blocked. Blocks are counted: only the first one and the end of the last one have an effect.
enum class BlockKind : int32_t
{
  Input = 0,          // the player's control of the avatar
  Ai = 1,             // only counted
  Gui = 2,            // interface and radar
  CameraManager = 3,  // the player's camera
  Borders = 4,        // cinematic bars
  AvatarMood = 5,     // only counted
  Unused = 6
};
inline constexpr int kBlockKindCount = 7;

// Blocks something for as long as it exists, but at most until the scene ends.
class GameBlock
{
public:
  explicit GameBlock(BlockKind kind);
  ~GameBlock();
  GameBlock(GameBlock&& other) noexcept;
  GameBlock& operator=(GameBlock&& other) noexcept;
  BlockKind GetKind() const { return m_Kind; }

private:
  BlockKind m_Kind;
  int m_SceneNumber;  // the scene whose end removes the block; -1 after a move
};

// The mouse belongs to the game while at least one of these objects holds it; otherwise the player can move its cursor.
class MouseHold
{
public:
  MouseHold() = default;
  ~MouseHold() { Set(false); }
  MouseHold(const MouseHold&) = delete;
  MouseHold& operator=(const MouseHold&) = delete;
  void Set(bool isHeld);

private:
  bool m_IsHeld = false;
};

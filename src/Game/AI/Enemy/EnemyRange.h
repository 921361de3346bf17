#pragma once

#include "Engine/Scene/Entity.h"
#include "Game/AI/Enemy/Enemy.h"

// All enemies in the scene, in the order of their creation. Enemies may be created or deleted during the iteration:
//
//   for (Enemy& enemy : EnemyRange())
//     enemy.Deactivate();
class EnemyRange
{
public:
  struct End
  {};
  class Iterator
  {
  public:
    Iterator() { SkipNonEnemies(); }
    Enemy& operator*() const { return static_cast<Enemy&>(*VisElementManager_cl::GetElement(m_Index)); }
    Iterator& operator++()
    {
      ++m_Index;
      SkipNonEnemies();
      return *this;
    }
    bool operator!=(End) const { return m_Index < VisElementManager_cl::GetElementCount(); }

  private:
    void SkipNonEnemies()
    {
      while (*this != End() && !VCast<Enemy>(VisElementManager_cl::GetElement(m_Index)))
        ++m_Index;
    }
    int m_Index = 0;
  };

  Iterator begin() const { return {}; }
  End end() const { return {}; }
};

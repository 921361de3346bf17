#pragma once

#include "Engine/Base/ConsoleManager.h"

#include <vector>

// A console that stores what it hears and prints nothing. It is installed as long as it lives.
class FakeConsole : public IVConsoleManager
{
public:
  FakeConsole() { Vision::SetConsoleManager(this); }
  ~FakeConsole() override { Vision::SetConsoleManager(nullptr); }

  void Print(const VString&) override {}
  void Execute(const char*) override {}
  void Update() override {}
  void Draw() override {}
  bool IsOpen() const override { return m_IsOpen; }
  bool OnKeyDown(int keyCode, bool /*isRepeat*/) override
  {
    m_Keys.push_back(keyCode);
    return m_IsOpen;
  }
  bool OnCharacters(std::string_view text) override
  {
    m_Text += text;
    return m_IsOpen;
  }

  bool m_IsOpen = false;
  std::vector<int> m_Keys;
  VString m_Text;
};

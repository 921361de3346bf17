#pragma once

#include "Game/Animations/GrannyEntity.h"

// A character for trying out models and states from the console. It has neither collision nor foot placement.
class TestEntity : public GrannyEntity
{
  V_DECLARE_CLASS

public:
  TestEntity();
  void InitFunction() override;
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

protected:
  void OnDispose() override;
};

void RegisterTestEntityConsole();

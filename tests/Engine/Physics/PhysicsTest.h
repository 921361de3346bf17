/*
 * Runs the physics module without a game for the tests built on its fixture. Boxes and controllers
 * are components of listener entities, and AddBox and AddController create both. A step moves the
 * entities, whose positions the tests read, and sends contact messages, which the listener records
 * and passes to a test's callback.
 */
#pragma once

#include "Engine/Physics/Actor.h"
#include "Engine/Physics/CharacterController.h"
#include "Engine/Physics/PhysicsModule.h"
#include "Engine/Physics/PhysicsScene.h"
#include "Engine/Physics/RigidBody.h"
#include "Engine/Scene/Entity.h"
#include "Engine/Scene/Game.h"
#include "Engine/Scene/Messages.h"
#include "tests/Support/PhysicsScenery.h"

#include <algorithm>

#include <gtest/gtest.h>

// An entity that records its contact messages.
class ContactListener : public VisBaseEntity_cl
{
public:
  void MessageFunction(int id, intptr_t paramA, intptr_t paramB) override
  {
    if (id == VAEL_MSG_CONTACT)
    {
      const auto& report = *reinterpret_cast<const vPhysXContactReport*>(paramA);
      EXPECT_EQ(paramB, kContactReportSize);
      // The partner of this entity has to be at index 1, or the next line would record the entity
      // itself.
      EXPECT_EQ(Vael_GetPhysXCollisionPartnerIndexes(&report, this), 1);
      m_Partners.push_back(report.partners[1].actor->GetOwner());
      // An empty function throws when it is called.
      if (m_OnContact)
        m_OnContact(report);
    }
    VisBaseEntity_cl::MessageFunction(id, paramA, paramB);
  }

  std::vector<const VisTypedEngineObject_cl*> m_Partners;
  std::function<void(const vPhysXContactReport&)> m_OnContact;
};

// The physics module without a game.
class PhysicsTest : public testing::Test
{
protected:
  static constexpr float kStep = 1.0f / 60.0f;

  // Runs while the module and the scenery still exist, as members go only after this body. A
  // derived fixture's destructor has run by then.
  ~PhysicsTest() override
  {
    for (const VSmartPtr<ContactListener>& entity : m_Entities)
      entity->DisposeObject();
    m_Entities.clear();
    VisElementManager_cl::EndFrame();
  }

  ContactListener* AddEntity(const hkvVec3& position)
  {
    ContactListener* entity = m_Entities.emplace_back(new ContactListener);
    entity->SetPosition(position);
    return entity;
  }

  // Adds a box whose lower side is at its entity's position.
  vPhysXRigidBody* AddBox(const hkvVec3& position, PhysicsMode mode = PhysicsMode::Dynamic,
                          const hkvVec3& size = {60, 60, 60})
  {
    auto* body = new vPhysXRigidBody;
    body->m_MotionType = mode;
    body->m_BoxSize = size;
    body->m_BoxOffset = {0, 0, size.z / 2};
    body->SetMass(12);
    AddEntity(position)->AddComponent(body);
    return body;
  }

  // Adds a controller with a radius of 30. The capsule reaches from 10 to 150 above the entity.
  vPhysXCharacterController* AddController(const hkvVec3& position)
  {
    auto* controller = new vPhysXCharacterController;
    AddEntity(position)->AddComponent(controller);
    return controller;
  }

  // The cast is unchecked, so the object must belong to an entity from AddEntity.
  static ContactListener& GetEntity(const vPhysXObject* object)
  {
    return *static_cast<ContactListener*>(object->GetOwnerEntity());
  }
  static hkvVec3 GetPosition(const vPhysXObject* object) { return GetEntity(object).GetPosition(); }
  NxScene& GetScene() { return *m_Physics.GetNxScene(); }

  void RunSteps(int count = 1, float seconds = kStep)
  {
    for (int i = 0; i < count; ++i)
      m_Physics.Step(seconds);
  }
  // Gives each step its share of the velocity, so 300 for 60 steps leads 300 far if nothing is in
  // the way.
  void Walk(vPhysXObject* object, const hkvVec3& velocity, int steps)
  {
    for (int i = 0; i < steps; ++i)
    {
      GetEntity(object).IncMotionDeltaUser(velocity * kStep);
      RunSteps();
    }
  }

  // Declared first, so that it outlives the scenery and the list of entities.
  vPhysXModule m_Physics;
  PhysicsScenery m_Scenery;
  std::vector<VSmartPtr<ContactListener>> m_Entities;
};

// The loop that runs once makes this a single statement, which also fits after an if without
// braces. The expected value is computed after found is declared and must not use a variable of
// that name.
#define EXPECT_NEAR_POINT(actual, expected, tolerance)                                                           \
  do                                                                                                             \
  {                                                                                                              \
    const hkvVec3 found = (actual);                                                                              \
    EXPECT_LE(found.GetDistanceTo(expected), tolerance) << "at " << found.x << " " << found.y << " " << found.z; \
  } while (false)

#pragma once

#include "Game/World/VaelComponent.h"

class TiXmlDocument;

// Sets its owner's variables from a file, so that designers balance all objects of a kind in one place:
//
//   <root>
//     <value name="HitPoints" default="3"/>
//     <subtype value="elite"> ... </subtype>
//   </root>
class VaelTechLevel : public VaelComponent
{
  V_DECLARE_CLASS

public:
  static void VaelTechLevel_BuildVarList(VARIABLE_LIST& list);
  void Serialize(VArchive& archive) override;

  void ReadValues();  // happens by itself when it is attached; again after a change of the members

  // Kept for the whole run. Null after a warning when it can't be read.
  static const TiXmlDocument* LoadFile(const VString& fileName);

  VString m_File;
  VString m_SubType;  // of these values; "" for those that stand directly in the root

protected:
  void OnAttach() override;
};

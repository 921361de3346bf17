#pragma once

#include "Game/World/VaelComponent.h"

class TiXmlDocument;

// Sets its owner's variables to values from a file. In that file, designers can balance all objects of a kind:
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

  void ReadValues();  // called when the component is attached; call it again after changing the members

  // Returns the cached file, or loads it. If it can't be read, prints a warning and returns null.
  static const TiXmlDocument* LoadFile(const VString& fileName);

  VString m_File;
  VString m_SubType;  // selects a <subtype>; if "", only the values directly below the root are used

protected:
  void OnAttach() override;
};

#pragma once

#include "Game/World/VaelComponent.h"

class TiXmlDocument;

// Sets its owner's variables from a file, so that designers can balance all objects of a kind in one file:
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

  void ReadValues();  // runs on attachment; call it again after changing the members

  // Files are cached for the whole run. Warns and returns null if the file can't be read.
  static const TiXmlDocument* LoadFile(const VString& fileName);

  VString m_File;
  VString m_SubType;  // selects a <subtype>; "" uses the values directly under the root

protected:
  void OnAttach() override;
};

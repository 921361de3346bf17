#pragma once

#include "Engine/Base/VString.h"

#include <map>
#include <optional>

#include <tinyxml.h>

// The named templates of "GUI\Templates.xml", from which dialogs and controls inherit attributes and children.
class VDialogTemplates
{
public:
  VDialogTemplates();  // reads the file; if it is missing, there are no templates

  // Merges the templates of the element, and of all controls below it, into them.
  void Expand(TiXmlElement& element) const;

private:
  void Expand(TiXmlElement& element, int depth, int& controlsLeft) const;
  std::optional<TiXmlElement> Resolve(const TiXmlElement& user, int depth) const;

  TiXmlDocument m_Document;
  std::map<VString, const TiXmlElement*> m_Templates;
};

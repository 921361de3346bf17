/*
 * Turns names from definition files, behaviour trees and the console into enumeration values. The
 * parsers of enumerations all go through ParseAIEnum, which searches the names that
 * SplitAINameList cut out of the enumeration's own declaration, so a new value needs no change
 * here.
 */
#include "Game/AI/AITypes.h"

namespace
{
template <typename Enum>
Enum ParseAIEnum(const char* name)
{
  // A null name fails the loop condition at once and gives 0, just as an unknown name does.
  for (int value = 0; name && value < kAICount<Enum>; ++value)
    if (std::string_view(name) == GetAIName(static_cast<Enum>(value)))
      return static_cast<Enum>(value);
  return Enum();
}

// Returns the index of the text in the list, or -1.
int FindBehaviorText(std::initializer_list<std::string_view> texts, const char* text)
{
  // Null is looked up as an empty text, which neither caller lists, so it gives -1.
  const auto* found = std::find(texts.begin(), texts.end(), std::string_view(text ? text : ""));
  return found == texts.end() ? -1 : static_cast<int>(found - texts.begin());
}
}

std::vector<std::string> SplitAINameList(std::string_view list)
{
  // Starts with one empty name to fill, and each comma opens the next. "A, B" becomes "A" and "B";
  // the space that follows the comma in the declaration is dropped, or names after the first would
  // not match.
  std::vector<std::string> names(1);
  for (char c : list)
    if (c == ',')
      names.emplace_back();
    else if (c != ' ')
      names.back() += c;
  return names;
}

AIStimulusType ParseAIStimulusType(const char* name)
{
  return ParseAIEnum<AIStimulusType>(name);
}

AISenseModality ParseAISenseModality(const char* name)
{
  return ParseAIEnum<AISenseModality>(name);
}

AILKPSourceType ParseAILKPSourceType(const char* name)
{
  return ParseAIEnum<AILKPSourceType>(name);
}

AICharacterType ParseAICharacterType(const char* name)
{
  return ParseAIEnum<AICharacterType>(name);
}

AIStateType ParseAIStateType(const char* name)
{
  return ParseAIEnum<AIStateType>(name);
}

AIDestinationType ParseAIDestinationType(const char* name)
{
  return ParseAIEnum<AIDestinationType>(name);
}

AIParameterizedAnimType ParseAIParameterizedAnimType(const char* name)
{
  return ParseAIEnum<AIParameterizedAnimType>(name);
}

AIAnimSetSpecificAnimType ParseAIAnimSetSpecificAnimType(const char* name)
{
  return ParseAIEnum<AIAnimSetSpecificAnimType>(name);
}

AIFocusType ParseAIFocusType(const char* name)
{
  return ParseAIEnum<AIFocusType>(name);
}

AIEventType ParseAIEventType(const char* name)
{
  return ParseAIEnum<AIEventType>(name);
}

AITacticType ParseAITacticType(const char* name)
{
  return ParseAIEnum<AITacticType>(name);
}

AIBullrushTargetType ParseAIBullrushTargetType(const char* name)
{
  return ParseAIEnum<AIBullrushTargetType>(name);
}

int ParseBehaviorEventType(const char* text)
{
  return FindBehaviorText({"$idle", "$fight", "$dead", "$instantKill", "$superCapture"}, text);
}

int ParseBehaviorOverrideType(const char* text)
{
  // Adding 1 moves "not found" from -1 to 0. "$died" has index 2 in the list and gives 3.
  return 1 + FindBehaviorText({"$idle", "$alerted", "$died", "$suspiciousNoise"}, text);
}

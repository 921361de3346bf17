#pragma once

#include "Engine/Base/ConsoleManager.h"
#include "Engine/Base/Math/Color.h"
#include "Engine/Base/VString.h"

#include <functional>
#include <limits>
#include <vector>

// The words of a command line; word 0 is the command as it was typed.
class ConsoleArgs
{
public:
  explicit ConsoleArgs(std::vector<VString> words) : m_Words(std::move(words)) {}

  int GetCount() const { return static_cast<int>(m_Words.size()); }  // word 0 included
  const char* GetString(int index) const;                            // "" when out of range
  int GetInt(int index) const;                                       // 0 when out of range or no number
  float GetFloat(int index) const;                                   // never infinite or NaN
  bool GetBool(int index) const;      // false for nothing, "", "0", "false", "off", "no"; else true
  VString JoinFrom(int index) const;  // the words from there on with one blank between
  void Append(const ConsoleArgs& other, int from);

private:
  std::vector<VString> m_Words;
};

// Something that the console knows by name. A record registers itself when it is made, also before main, and leaves
// when it is deleted, which may happen while it executes. Names are found regardless of letter case; of two with one
// name the newer one is found. Records are made with new: those that are left at shutdown are deleted there.
class ConsoleRecord
{
public:
  ConsoleRecord(const char* name, const char* helpText);
  virtual ~ConsoleRecord();
  ConsoleRecord(const ConsoleRecord&) = delete;
  ConsoleRecord& operator=(const ConsoleRecord&) = delete;

  const VString& GetName() const { return m_Name; }
  const VString& GetHelpText() const { return m_HelpText; }

  virtual void Execute(const ConsoleArgs& args) = 0;
  virtual bool HasValue() const { return false; }
  virtual VString GetValue() const { return VString(); }

private:
  VString m_Name;
  VString m_HelpText;
};

class ConsoleCommand : public ConsoleRecord
{
public:
  using Handler = std::function<void(const ConsoleArgs& args)>;
  ConsoleCommand(const char* name, const char* helpText, Handler handler)
      : ConsoleRecord(name, helpText),
        m_Handler(std::move(handler))
  {}
  void Execute(const ConsoleArgs& args) override
  {
    const Handler handler = m_Handler;  // outlives the record
    handler(args);
  }

private:
  Handler m_Handler;
};

// A value that lies elsewhere: its owner reads it there. The name alone prints it, with a value behind it sets it.
class ConsoleVariable : public ConsoleRecord
{
public:
  using ConsoleRecord::ConsoleRecord;
  void Execute(const ConsoleArgs& args) final;
  bool HasValue() const final { return true; }

protected:
  virtual bool SetValue(const ConsoleArgs& args) = 0;  // from word 1 on; false after it has said why not
};

class ConsoleBoolVariable : public ConsoleVariable
{
public:
  ConsoleBoolVariable(bool& storage, const char* name, const char* helpText)
      : ConsoleVariable(name, helpText),
        m_Storage(storage)
  {}
  VString GetValue() const override { return m_Storage ? "true" : "false"; }

protected:
  bool SetValue(const ConsoleArgs& args) override;

private:
  bool& m_Storage;
};

// Refuses what lies outside its range.
template <typename Number>
class ConsoleNumberVariable : public ConsoleVariable
{
public:
  ConsoleNumberVariable(Number& storage, const char* name, const char* helpText,
                        Number minimum = std::numeric_limits<Number>::lowest(),
                        Number maximum = std::numeric_limits<Number>::max())
      : ConsoleVariable(name, helpText),
        m_Storage(storage),
        m_Minimum(minimum),
        m_Maximum(maximum)
  {}
  VString GetValue() const override;

protected:
  bool SetValue(const ConsoleArgs& args) override;

private:
  Number& m_Storage;
  Number m_Minimum;
  Number m_Maximum;
};
using ConsoleIntVariable = ConsoleNumberVariable<int>;
using ConsoleFloatVariable = ConsoleNumberVariable<float>;

class ConsoleStringVariable : public ConsoleVariable
{
public:
  ConsoleStringVariable(VString& storage, const char* name, const char* helpText)
      : ConsoleVariable(name, helpText),
        m_Storage(storage)
  {}
  VString GetValue() const override { return m_Storage; }

protected:
  bool SetValue(const ConsoleArgs& args) override;

private:
  VString& m_Storage;
};

// Red, green, blue and alpha as four numbers 0 to 255.
class ConsoleColorVariable : public ConsoleVariable
{
public:
  ConsoleColorVariable(VColorRef& storage, const char* name, const char* helpText)
      : ConsoleVariable(name, helpText),
        m_Storage(storage)
  {}
  VString GetValue() const override;

protected:
  bool SetValue(const ConsoleArgs& args) override;

private:
  VColorRef& m_Storage;
};

// Runs its command line with the arguments appended. The line is also its help text.
class ConsoleAlias : public ConsoleRecord
{
public:
  using ConsoleRecord::ConsoleRecord;
  void Execute(const ConsoleArgs& args) override;
};

ConsoleRecord* FindConsoleRecord(std::string_view name);  // or null
VString GetConsoleVariableValue(std::string_view name);   // "" when there is no such variable
std::vector<const ConsoleRecord*> GetConsoleRecords(std::string_view nameStart = "");  // by name
void DeleteAllConsoleRecords();

// Runs commands separated by ";" outside double quotes, at once. An unknown name is reported; the rest goes on.
void ExecuteCommandLine(const char* line);

// Prints to the console whatever the setting "Debug" says. One trailing line break is absorbed.
void ConsolePrint(const char* format, ...) V_PRINTF(1, 2);
void ConsolePrint(VConsoleTone tone, const char* format, ...) V_PRINTF(2, 3);

// While it lives, errors that this thread prints say from which line of a command file they come.
class ConsoleFileLine
{
public:
  ConsoleFileLine(const VString& fileName, int lineNumber);
  ~ConsoleFileLine();
  ConsoleFileLine(const ConsoleFileLine&) = delete;
  ConsoleFileLine& operator=(const ConsoleFileLine&) = delete;

private:
  VString m_OuterPlace;  // of the file that runs this one
};

// "name = value  help text"; the widths align several.
VString DescribeConsoleRecord(const ConsoleRecord& record, int nameWidth = 0, int valueWidth = 0);
// A line for each, in columns; longer ones end at the limit, if there is one.
void PrintConsoleRecords(const std::vector<const ConsoleRecord*>& records, int maxLineLength = 0);

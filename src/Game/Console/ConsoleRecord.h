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

  int GetCount() const { return static_cast<int>(m_Words.size()); }  // includes word 0
  const char* GetString(int index) const;                            // returns "" if the index is out of range
  int GetInt(int index) const;                                       // returns 0 if the word is missing or not a number
  float GetFloat(int index) const;                                   // never returns infinity or NaN
  bool GetBool(int index) const;      // returns false if the word is missing, "", "0", "false", "off" or "no"
  VString JoinFrom(int index) const;  // joins the words from this index on, separated by blanks
  void Append(const ConsoleArgs& other, int from);

private:
  std::vector<VString> m_Words;
};

// A named console command or variable. It is registered when it is created, even before main, and deregistered when it
// is deleted. It may be deleted while it executes. Names are case-insensitive, and a newer record hides an older one
// with the same name. Create records with new; shutdown deletes the remaining ones.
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
    const Handler handler = m_Handler;  // copied, because the command may delete its own record
    handler(args);
  }

private:
  Handler m_Handler;
};

// A console variable whose value is a variable of another subsystem. The name alone prints the value; an argument sets
// it.
class ConsoleVariable : public ConsoleRecord
{
public:
  using ConsoleRecord::ConsoleRecord;
  void Execute(const ConsoleArgs& args) final;
  bool HasValue() const final { return true; }

protected:
  // Reads the words from index 1 on. Prints the reason and returns false on failure.
  virtual bool SetValue(const ConsoleArgs& args) = 0;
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

// A numeric variable that rejects values outside its range.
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

// A colour given as four numbers from 0 to 255: red, green, blue and alpha.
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

// Executes its command line with the given arguments appended. The command line is also shown as help text.
class ConsoleAlias : public ConsoleRecord
{
public:
  using ConsoleRecord::ConsoleRecord;
  void Execute(const ConsoleArgs& args) override;
};

ConsoleRecord* FindConsoleRecord(std::string_view name);  // null if there is none
VString GetConsoleVariableValue(std::string_view name);   // "" when there is no such variable
std::vector<const ConsoleRecord*> GetConsoleRecords(std::string_view nameStart = "");  // sorted by name
void DeleteAllConsoleRecords();

// Immediately runs commands separated by ";" outside double quotes. An unknown command is reported and skipped.
void ExecuteCommandLine(const char* line);

// Prints to the console regardless of the setting "Debug". One trailing line break is dropped.
void ConsolePrint(const char* format, ...) V_PRINTF(1, 2);
void ConsolePrint(VConsoleTone tone, const char* format, ...) V_PRINTF(2, 3);

// While this object exists, console errors that are printed by this thread contain the command file and line.
class ConsoleFileLine
{
public:
  ConsoleFileLine(const VString& fileName, int lineNumber);
  ~ConsoleFileLine();
  ConsoleFileLine(const ConsoleFileLine&) = delete;
  ConsoleFileLine& operator=(const ConsoleFileLine&) = delete;

private:
  VString m_OuterPlace;  // place in the outer file; restored when the nested file ends
};

// Returns "name = value  help text". The widths align the columns.
VString DescribeConsoleRecord(const ConsoleRecord& record, int nameWidth = 0, int valueWidth = 0);
// Prints one line for each record. Lines are cut at maxLineLength, unless that is 0.
void PrintConsoleRecords(const std::vector<const ConsoleRecord*>& records, int maxLineLength = 0);

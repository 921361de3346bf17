#pragma once

#include <cstdarg>
#include <string>
#include <string_view>

#define V_PRINTF(formatIndex, firstArgument) __attribute__((format(printf, formatIndex, firstArgument)))

// A mutable byte string, UTF-8 by convention. Case conversion and comparison affect only ASCII letters, in any locale.
class VString
{
public:
  VString() = default;
  VString(const char* text) : m_Text(text ? text : "") {}
  VString(std::string_view text) : m_Text(text) {}
  VString(std::string&& text) : m_Text(std::move(text)) {}

  const char* AsChar() const { return m_Text.c_str(); }  // never null
  std::string_view View() const { return m_Text; }
  operator std::string_view() const { return m_Text; }

  int GetLength() const { return static_cast<int>(m_Text.size()); }
  bool IsEmpty() const { return m_Text.empty(); }
  char operator[](int index) const { return m_Text[static_cast<size_t>(index)]; }
  char& operator[](int index) { return m_Text[static_cast<size_t>(index)]; }

  VString& operator+=(std::string_view text);
  VString& operator+=(char character);
  friend VString operator+(VString left, std::string_view right)
  {
    left += right;
    return left;
  }

  // Compares byte by byte. A null pointer equals the empty string.
  friend bool operator==(const VString& left, const VString& right) { return left.m_Text == right.m_Text; }
  friend bool operator==(const VString& left, const char* right) { return left.m_Text == (right ? right : ""); }
  friend bool operator==(const VString& left, const std::string& right) { return left.m_Text == right; }
  friend bool operator==(const VString& left, std::string_view right) { return left.m_Text == right; }
  friend bool operator<(const VString& left, const VString& right) { return left.m_Text < right.m_Text; }

  int CompareI(std::string_view other) const;  // 0 if equal, ignoring case
  bool EqualsI(std::string_view other) const { return CompareI(other) == 0; }
  VString ToUpper() const;

  int Find(std::string_view part, int from = 0) const;  // position or -1
  bool Contains(std::string_view part) const { return Find(part) >= 0; }
  bool ContainsI(std::string_view part) const;
  bool BeginsWith(std::string_view start) const { return m_Text.starts_with(start); }
  bool EndsWith(std::string_view end) const { return m_Text.ends_with(end); }
  VString Mid(int position, int length = -1) const;  // clamped to the text; a length of -1 means up to the end

  VString& Format(const char* format, ...) V_PRINTF(2, 3);  // replaces the text; no length limit

private:
  std::string m_Text;
};

// The formatter behind all printf-style functions of the program. Also accepts "%I64d" for 64-bit numbers.
VString FormatStringV(const char* format, va_list arguments) V_PRINTF(1, 0);
VString FormatString(const char* format, ...) V_PRINTF(1, 2);

inline char VLowerAscii(char character)
{
  return character >= 'A' && character <= 'Z' ? static_cast<char>(character - 'A' + 'a') : character;
}
VString ToLowerCopy(std::string_view text);  // ASCII only
int CompareNoCase(std::string_view left,
                  std::string_view right);  // 0, or the difference of the first differing letters

// Case-insensitive comparator for maps and sets.
struct VLessI
{
  using is_transparent = void;
  bool operator()(std::string_view left, std::string_view right) const { return CompareNoCase(left, right) < 0; }
};

class VHashString
{
public:
  static unsigned int GetHash(std::string_view text);  // FNV-1a; stored in files, so it never changes
};

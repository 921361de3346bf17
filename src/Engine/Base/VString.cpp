#include "Engine/Base/VString.h"

#include <algorithm>
#include <cstdio>
#include <cstring>

#include <locale.h>

namespace
{
// Keeps "." as decimal sign even after a library has changed the locale of the process.
class ScopedCLocale
{
public:
  ScopedCLocale() : m_Previous(uselocale(GetCLocale())) {}
  ~ScopedCLocale() { uselocale(m_Previous); }

private:
  static locale_t GetCLocale()
  {
    static const locale_t cLocale = newlocale(LC_ALL_MASK, "C", nullptr);
    return cLocale;
  }

  locale_t m_Previous;
};

// Replaces "%I64d" by "%lld", because the C library reads the former as an int padded to 64 columns.
std::string TranslateInt64(std::string_view format)
{
  std::string result;
  while (!format.empty())
  {
    const size_t percent = std::min(format.find('%'), format.size());
    const size_t letter = std::min(format.find_first_not_of("-+ #0123456789.*", percent + 1), format.size());
    result += format.substr(0, letter);
    format.remove_prefix(letter);
    if (format.starts_with("I64"))
    {
      result += "ll";
      format.remove_prefix(3);
    }
    else if (!format.empty())
    {
      result += format.front();
      format.remove_prefix(1);
    }
  }
  return result;
}

VString FormatTranslated(const char* format, va_list arguments)
{
  const ScopedCLocale locale;
  char buffer[512];
  va_list secondPass;
  va_copy(secondPass, arguments);
  const int length = vsnprintf(buffer, sizeof(buffer), format, arguments);
  VString result;
  if (length >= 0 && static_cast<size_t>(length) < sizeof(buffer))
    result = std::string_view(buffer, static_cast<size_t>(length));
  else if (length >= 0)
  {
    std::string text(static_cast<size_t>(length), '\0');
    vsnprintf(text.data(), text.size() + 1, format, secondPass);
    result = std::move(text);
  }
  va_end(secondPass);
  return result;
}

template <char (*Convert)(char)>
VString Converted(std::string_view text)
{
  std::string result(text);
  std::transform(result.begin(), result.end(), result.begin(), Convert);
  return result;
}

char UpperAscii(char character)
{
  return character >= 'a' && character <= 'z' ? static_cast<char>(character - 'a' + 'A') : character;
}
}

VString& VString::operator+=(std::string_view text)
{
  m_Text += text;
  return *this;
}

VString& VString::operator+=(char character)
{
  m_Text += character;
  return *this;
}

int VString::CompareI(std::string_view other) const
{
  return CompareNoCase(m_Text, other);
}

VString ToLowerCopy(std::string_view text)
{
  return Converted<VLowerAscii>(text);
}

VString VString::ToUpper() const
{
  return Converted<UpperAscii>(m_Text);
}

int VString::Find(std::string_view part, int from) const
{
  const size_t position = m_Text.find(part, static_cast<size_t>(std::max(from, 0)));
  return position == std::string::npos ? -1 : static_cast<int>(position);
}

bool VString::ContainsI(std::string_view part) const
{
  const auto equalI = [](char left, char right) { return VLowerAscii(left) == VLowerAscii(right); };
  return part.empty() || std::search(m_Text.begin(), m_Text.end(), part.begin(), part.end(), equalI) != m_Text.end();
}

VString VString::Mid(int position, int length) const
{
  const size_t start = std::min(static_cast<size_t>(std::max(position, 0)), m_Text.size());
  return View().substr(start, length < 0 ? std::string::npos : static_cast<size_t>(length));
}

VString& VString::Format(const char* format, ...)
{
  va_list arguments;
  va_start(arguments, format);
  *this = FormatStringV(format, arguments);  // the arguments may point into this text
  va_end(arguments);
  return *this;
}

VString FormatStringV(const char* format, va_list arguments)
{
  if (!strstr(format, "I64"))
    return FormatTranslated(format, arguments);
  return FormatTranslated(TranslateInt64(format).c_str(), arguments);
}

VString FormatString(const char* format, ...)
{
  va_list arguments;
  va_start(arguments, format);
  VString result = FormatStringV(format, arguments);
  va_end(arguments);
  return result;
}

int CompareNoCase(std::string_view left, std::string_view right)
{
  // A text that ends first compares as if a character 0 followed.
  const auto lowerAt = [](std::string_view text, size_t index) {
    return index < text.size() ? static_cast<unsigned char>(VLowerAscii(text[index])) : 0;
  };
  for (size_t i = 0; i < std::max(left.size(), right.size()); ++i)
    if (const int difference = lowerAt(left, i) - lowerAt(right, i))
      return difference;
  return 0;
}

unsigned int VHashString::GetHash(std::string_view text)
{
  unsigned int hash = 2166136261u;
  for (const char character : text)
    hash = (hash ^ static_cast<unsigned char>(character)) * 16777619u;
  return hash;
}

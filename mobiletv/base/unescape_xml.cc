#include <string.h>

#include "mobiletv/base/language_table.h"
#include "mobiletv/base/xml_parser.h"

namespace {

// The code points of HTML 4, but "/" for &frasl; and the positions of Windows-1252 for the dashes.
constexpr struct {
  const char* name;
  char16_t character;
} xml_map[] = {
    {"&lsquo;", 0x2018},  {"&rsquo;", 0x2019},  {"&sbquo;", 0x201A},  {"&ldquo;", 0x201C},  {"&rdquo;", 0x201D},
    {"&bdquo;", 0x201E},  {"&dagger;", 0x2020}, {"&Dagger;", 0x2021}, {"&permil;", 0x2030}, {"&lsaquo;", 0x2039},
    {"&rsaquo;", 0x203A}, {"&spades;", 0x2660}, {"&clubs;", 0x2663},  {"&hearts;", 0x2665}, {"&diams;", 0x2666},
    {"&oline;", 0x203E},  {"&larr;", 0x2190},   {"&uarr;", 0x2191},   {"&rarr;", 0x2192},   {"&darr;", 0x2193},
    {"&trade;", 0x2122},  {"&quot;", 0x0022},   {"&amp;", 0x0026},    {"&frasl;", 0x002F},  {"&lt;", 0x003C},
    {"&gt;", 0x003E},     {"&ndash;", 0x0096},  {"&mdash;", 0x0097},  {"&nbsp;", 0x00A0},   {"&iexcl;", 0x00A1},
    {"&cent;", 0x00A2},   {"&pound;", 0x00A3},  {"&curren;", 0x00A4}, {"&yen;", 0x00A5},    {"&brvbar;", 0x00A6},
    {"&brkbar;", 0x00A6}, {"&sect;", 0x00A7},   {"&uml;", 0x00A8},    {"&die;", 0x00A8},    {"&copy;", 0x00A9},
    {"&ordf;", 0x00AA},   {"&laquo;", 0x00AB},  {"&not;", 0x00AC},    {"&shy;", 0x00AD},    {"&reg;", 0x00AE},
    {"&macr;", 0x00AF},   {"&hibar;", 0x00AF},  {"&deg;", 0x00B0},    {"&plusmn;", 0x00B1}, {"&sup2;", 0x00B2},
    {"&sup3;", 0x00B3},   {"&acute;", 0x00B4},  {"&micro;", 0x00B5},  {"&para;", 0x00B6},   {"&middot;", 0x00B7},
    {"&cedil;", 0x00B8},  {"&sup1;", 0x00B9},   {"&ordm;", 0x00BA},   {"&raquo;", 0x00BB},  {"&frac14;", 0x00BC},
    {"&frac12;", 0x00BD}, {"&frac34;", 0x00BE}, {"&iquest;", 0x00BF}, {"&Agrave;", 0x00C0}, {"&Aacute;", 0x00C1},
    {"&Acirc;", 0x00C2},  {"&Atilde;", 0x00C3}, {"&Auml;", 0x00C4},   {"&Aring;", 0x00C5},  {"&AElig;", 0x00C6},
    {"&Ccedil;", 0x00C7}, {"&Egrave;", 0x00C8}, {"&Eacute;", 0x00C9}, {"&Ecirc;", 0x00CA},  {"&Euml;", 0x00CB},
    {"&Igrave;", 0x00CC}, {"&Iacute;", 0x00CD}, {"&Icirc;", 0x00CE},  {"&Iuml;", 0x00CF},   {"&ETH;", 0x00D0},
    {"&Ntilde;", 0x00D1}, {"&Ograve;", 0x00D2}, {"&Oacute;", 0x00D3}, {"&Ocirc;", 0x00D4},  {"&Otilde;", 0x00D5},
    {"&Ouml;", 0x00D6},   {"&times;", 0x00D7},  {"&Oslash;", 0x00D8}, {"&Ugrave;", 0x00D9}, {"&Uacute;", 0x00DA},
    {"&Ucirc;", 0x00DB},  {"&Uuml;", 0x00DC},   {"&Yacute;", 0x00DD}, {"&THORN;", 0x00DE},  {"&szlig;", 0x00DF},
    {"&agrave;", 0x00E0}, {"&aacute;", 0x00E1}, {"&acirc;", 0x00E2},  {"&atilde;", 0x00E3}, {"&auml;", 0x00E4},
    {"&aring;", 0x00E5},  {"&aelig;", 0x00E6},  {"&ccedil;", 0x00E7}, {"&egrave;", 0x00E8}, {"&eacute;", 0x00E9},
    {"&ecirc;", 0x00EA},  {"&euml;", 0x00EB},   {"&igrave;", 0x00EC}, {"&iacute;", 0x00ED}, {"&icirc;", 0x00EE},
    {"&iuml;", 0x00EF},   {"&eth;", 0x00F0},    {"&ntilde;", 0x00F1}, {"&ograve;", 0x00F2}, {"&oacute;", 0x00F3},
    {"&ocirc;", 0x00F4},  {"&otilde;", 0x00F5}, {"&ouml;", 0x00F6},   {"&divide;", 0x00F7}, {"&oslash;", 0x00F8},
    {"&ugrave;", 0x00F9}, {"&uacute;", 0x00FA}, {"&ucirc;", 0x00FB},  {"&uuml;", 0x00FC},   {"&yacute;", 0x00FD},
    {"&thorn;", 0x00FE},  {"&yuml;", 0x00FF},
};
constexpr int kFirstId = 3;  // of the first name in the table

}  // namespace

String unescape_xml(Stringr text) {
  // Never destroyed: other threads may still run while the process exits.
  static const LanguageTable& names = *[] {
    StringList tokens;
    for (const auto& entity : xml_map) tokens.append(String() + entity.name);
    return pool_new<LanguageTable>(nullptr, tokens);
  }();
  String result;
  uint32_t entry = 0;
  for (int i = 0; i <= text.length(); ++i) {
    entry = names.entry(entry & 0xFFFF, LanguageTable::column_of(text[i]));
    const int ended = static_cast<int>(entry >> 16) - kFirstId;
    if (ended >= 0) {
      const auto& [name, character] = xml_map[ended];
      result.reserve(result.length() - strlen(name));
      result.append(character);
    }
    if (i < text.length()) result.append(text[i]);
  }
  return result;
}

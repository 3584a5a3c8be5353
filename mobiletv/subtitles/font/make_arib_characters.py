#!/usr/bin/python3
"""Writes the characters that only Japanese broadcasts have as a C++ header.

    make_arib_characters.py arib_characters.txt HEADER.h

Many came into Unicode for the sake of these broadcasts, and few fonts have them. Letters in a box, a circle or brackets
become the text that Unicode itself gives for them: SQUARED HV is [HV], CIRCLED CD is (CD). Heavy arrows become plain.
"""

import itertools
import sys
import unicodedata

FORMS = {"<square>": "[{}]", "<circle>": "({})", "<compat>": "{}"}
PLAIN = dict(zip("➡⬅⬆⬇⬛⬤", "→←↑↓■●"))


def read_table(path):
    """The characters by their codes; some are several letters."""
    table = {}
    with open(path, encoding="utf-8") as lines:
        for line in lines:
            first, *entries = line.split("#")[0].split() or [""]
            for code, entry in enumerate(entries, int(first or "0", 16)):
                table[code] = "" if entry == "-" else chr(int(entry[2:], 16)) if entry.startswith("U+") else entry
    return table


def text_of(character):
    if len(character) == 1 and unicodedata.ucd_3_2_0.category(character) == "Cn":  # unknown to older fonts
        form = unicodedata.decomposition(character).split(" ")[0]
        if form in FORMS:
            return FORMS[form].format(unicodedata.normalize("NFKC", character))
    return PLAIN.get(character, character)


def main(source, header):
    table, ranges = read_table(source), ""
    for _, group in itertools.groupby(enumerate(sorted(table)), lambda pair: pair[1] - pair[0]):
        codes = [code for _, code in group]
        texts = " ".join(text_of(table[code]) for code in codes)
        ranges += f'    {{{codes[0]:#x}, {codes[-1]:#x}, u"{texts}"}},\n'
    with open(header, "w", encoding="utf-8") as out:
        out.write(f"""// Made from arib_characters.txt.
#pragma once

// The texts of successive codes, divided by single blanks. Some codes have none.
struct SymbolRange {{
  int first, last;
  const char16_t* texts;
}};
inline constexpr SymbolRange symbols_tbl[] = {{
{ranges}}};
""")


if __name__ == "__main__":
    main(*sys.argv[1:])

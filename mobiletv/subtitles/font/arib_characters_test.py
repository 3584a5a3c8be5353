"""arib_characters_test.py: our table of characters and that of an ARIB text library agree, but for the faults below."""

import bz2
import ctypes
import os
import re
import unicodedata

from make_arib_characters import read_table

# The library lacks the small signs for names and offices, those of instruments, and an eighth.
MISSING = {*range(0x7C3A, 0x7C40), *range(0x7C58, 0x7C76), 0x7D5D}
# Two of its kanji break the order of radicals and strokes that their neighbours keep; where DJ belongs, it has WC.
WRONG = {0x7545: "垷", 0x7626: "䉆", 0x7C79: "\U0001F14F"}
# These it has where a draft of Unicode had them: sorted by the ideograph in the box or between the brackets.
FROM_DRAFT = {0x7C7A, *range(0x7D31, 0x7D3A), *range(0x7D3B, 0x7D47)}
DRAFT = {chr(first + i): character for first, last in ((0x1F210, 0x1F231), (0x1F240, 0x1F248))
         for i, character in enumerate(sorted(map(chr, range(first, last + 1)), key=unicodedata.name))}

LIBRARY = ctypes.CDLL("libaribb24.so.0")
LIBRARY.arib_instance_new.restype = LIBRARY.arib_get_decoder.restype = ctypes.c_void_p
LIBRARY.arib_decode_buffer.restype = ctypes.c_size_t
INSTANCE = ctypes.c_void_p(LIBRARY.arib_instance_new(None))
DECODER = ctypes.c_void_p(LIBRARY.arib_get_decoder(INSTANCE))


def library_character(code):
    LIBRARY.arib_initialize_decoder(DECODER)
    text = ctypes.create_string_buffer(100)
    size = LIBRARY.arib_decode_buffer(DECODER, code.to_bytes(2, "big"), ctypes.c_size_t(2), text, ctypes.c_size_t(100))
    LIBRARY.arib_finalize_decoder(DECODER)
    return text.raw[:size].decode()


TABLE = read_table(os.path.join(os.path.dirname(__file__), "arib_characters.txt"))
assert len(TABLE) == 94 + 43 + 37 + 91 + 91 + 93
for CODE, OURS in TABLE.items():
    theirs = library_character(CODE)
    expected = "" if CODE in MISSING else WRONG.get(CODE, OURS)
    assert (DRAFT[theirs] if CODE in FROM_DRAFT else theirs) == expected, f"{CODE:X}: {OURS}, the library has {theirs}"

# Unicode's own data have the codes of the kanji that no other Japanese standard knows.
with bz2.open("/usr/share/unicode/Unihan_IRGSources.txt.bz2", "rt", encoding="utf-8") as lines:
    SOURCES = re.findall(r"U\+(\w+)\tkIRG_JSource\tJARIB-(\w+)", lines.read())
assert SOURCES and all(TABLE[int(code, 16)] == chr(int(character, 16)) for character, code in SOURCES)

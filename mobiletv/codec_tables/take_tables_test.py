"""take_tables_test.py LIBRARY.a: what a list becomes, and what stops the build."""

import os
import re
import subprocess
import sys
import tempfile

TOOL = os.path.join(os.path.dirname(__file__), "take_tables.py")


def take(lines):
    """The text of the header, or what was wrong."""
    with tempfile.TemporaryDirectory() as folder:
        list_path, header = folder + "/some.txt", folder + "/some.h"
        with open(list_path, "w", encoding="utf-8") as out:
            out.write(lines)
        run = subprocess.run([sys.executable, TOOL, sys.argv[1], list_path, header], text=True, check=False,
                             stderr=subprocess.PIPE)
        if run.returncode:
            assert not os.path.exists(header)
            return run.stderr
        with open(header, encoding="utf-8") as text:
            return text.read()


def numbers(header, declaration):
    values = header.split(f"inline constexpr {declaration} =")[1].split(";")[0]
    return [int(number) for number in re.findall(r"-?\d+", values)]


HEADER = take("""
# global, local and two-dimensional tables

uint8_t  dc_luma_lengths[12]     = ff_mpeg12_vlc_dc_lum_bits  # MPEG-1
uint16_t dc_luma_codes[12]       = ff_mpeg12_vlc_dc_lum_code
uint8_t  book_lengths[81]        = aactab.o:bits1
uint16_t book_codes[9][9]        = codes1
uint16_t run_level_codes[113][2] = mpeg1_vlc
int8_t   levels[111]             = mpeg1_level
""")


def code_space(lengths, codes):
    """How much of the code space the codes take. None may begin with another."""
    places = sorted((code / 2**length, 1 / 2**length) for code, length in zip(codes, lengths))
    assert all(place + size <= following for (place, size), (following, _) in zip(places, places[1:]))
    return sum(size for _, size in places)


assert code_space(numbers(HEADER, "uint8_t dc_luma_lengths[12]"), numbers(HEADER, "uint16_t dc_luma_codes[12]")) == 1
assert code_space(numbers(HEADER, "uint8_t book_lengths[81]"), numbers(HEADER, "uint16_t book_codes[9][9]")) == 1
RUN_LEVEL = numbers(HEADER, "uint16_t run_level_codes[113][2]")
assert code_space(RUN_LEVEL[1::2], RUN_LEVEL[::2]) == 1 - 2**-12  # twelve zeros belong to start codes
assert max(numbers(HEADER, "int8_t levels[111]")) == 40

for line, complaint in {
        "uint8_t zigzag[64] = ff_zigzag": "some.txt:1: the library has no table ff_zigzag",
        "uint8_t zigzag[64] = aactab.o:ff_zigzag_direct": "the library has no table ff_zigzag_direct in aactab.o",
        "uint16_t zigzag[64] = ff_zigzag_direct": "ff_zigzag_direct has 64 bytes, uint16_t[64] has 128",
        "uint8_t rl[172] = ff_rl_mpeg1": "take what it points to: mpeg1_vlc, mpeg1_run, mpeg1_level",
        "float powers[428] = ff_aac_pow2sf_tab": "ff_aac_pow2sf_tab is computed when the library runs",
        "int32_t ids[2] = codec_ids": "codec_ids differs between objects: write one of ",
        "char zigzag[64] = ff_zigzag_direct": "some.txt:1: expected TYPE NAME[COUNT] = TABLE",
}.items():
    assert complaint in take(line), take(line)

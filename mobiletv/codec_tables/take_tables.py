#!/usr/bin/python3
r"""Takes number tables out of the installed codec library and writes them as a C++ header.

    take_tables.py LIBRARY.a LIST.txt HEADER.h

The codes, filters and dictionaries of a media format are facts that its decoders share. A list names those that a codec
wants, each line like the declaration that it becomes:

    # C++ type, name and size             = name in the library
    uint8_t zigzag[64]                    = ff_zigzag_direct
    uint16_t dc_luma_codes[12]            = ff_mpeg12_vlc_dc_lum_code
    uint16_t run_level_codes[113][2]      = mpeg12data.o:mpeg1_vlc

The header for the list jpeg.txt has the tables in the namespace jpeg_tables. Records of mixed types are taken as bytes.

How to look for a table (-S gives its size in bytes; small letters are names local to an object file):

    arm-linux-gnueabihf-nm -S /usr/lib/arm-linux-gnueabihf/libavcodec.a 2>/dev/null | grep -E '\.o:$| [rRdD] ' | less

R, r, D and d have numbers. B and b have none: the library computes them when it runs. Where objects have different
tables of one name, put the object's name before it; statics of functions keep the number behind their name (tab.0).
Tables of addresses can't be taken. Ask for one all the same: the message names the tables that it points to, in their
order. Take those, and list them in the code.
"""

import re
import struct
import sys

TYPES = {"int8_t": "b", "uint8_t": "B", "int16_t": "h", "uint16_t": "H", "int32_t": "i", "uint32_t": "I",
         "int64_t": "q", "uint64_t": "Q", "float": "f", "double": "d"}
LINE = re.compile(r"(\w+) +(\w+)((?:\[\d+\])+) *= *(?:([\w.+-]+\.o):)?([\w.]+)")


class Refused(Exception):
    pass


def objects(archive):
    """The name and the bytes of each object file in a GNU archive."""
    if archive[:8] != b"!<arch>\n":
        raise Refused("the library is no archive")
    long_names, position = b"", 8
    while position < len(archive):
        name, size = archive[position:position + 16].rstrip(), int(archive[position + 48:position + 58])
        data = archive[position + 60:position + 60 + size]
        position += 60 + size + size % 2
        if name == b"//":
            long_names = data
        elif name != b"/":
            name = long_names[int(name[1:]):].split(b"\n")[0] if name[:1] == b"/" else name
            yield name.rstrip(b"/").decode(), data


class ObjectFile:
    """A 32-bit ELF object file."""

    def __init__(self, elf):
        self.elf = elf
        place, = struct.unpack_from("<I", elf, 32)
        count, = struct.unpack_from("<H", elf, 48)
        # Of each section: name, type, flags, address, offset, size, link, info, alignment, entry size
        self.sections = [struct.unpack_from("<10I", elf, place + 40 * i) for i in range(count)]
        self.symbols = []  # name, place in its section, size, type, section
        for section in self.sections:
            if section[1] == 2:
                strings = self.sections[section[6]][4]
                for entry in range(section[4], section[4] + section[5], 16):
                    name, value, size, info, _, index = struct.unpack_from("<IIIBBH", elf, entry)
                    name = elf[strings + name:elf.index(b"\0", strings + name)].decode()
                    self.symbols.append((name, value, size, info & 15, index))

    def tables(self, wanted):
        """The tables with these names: name and bytes, or why there are none."""
        for name, value, size, kind, index in self.symbols:
            if name in wanted and kind == 1 and 0 < index < len(self.sections):
                section = self.sections[index]
                targets = self.targets(index, value, value + size)
                if section[1] == 8:
                    yield name, "is computed when the library runs"
                elif targets:
                    yield name, "holds addresses; take what it points to: " + ", ".join(targets)
                else:
                    yield name, self.elf[section[4] + value:section[4] + value + size]

    def targets(self, index, start, end):
        """The names of what the addresses in this part of a section point to."""
        names = {(section, value): name for name, value, _, kind, section in self.symbols if kind == 1}
        found = []
        for _, kind, _, _, place, size, _, relocated, *_ in self.sections:
            if kind != 9 or relocated != index:
                continue
            for entry in range(place, place + size, 8):
                position, info = struct.unpack_from("<II", self.elf, entry)
                if start <= position < end:
                    name, value, _, _, section = self.symbols[info >> 8]
                    offset, = struct.unpack_from("<I", self.elf, self.sections[index][4] + position)
                    found.append(names.get((section, value + offset)) or name + (f"+{offset}" if offset else ""))
        return found


def find(places, object_name, name):
    """The bytes of a table; `places` has what each object file says of each name."""
    found = {o: table for o, table in places.get(name, {}).items() if object_name in (None, o)}
    if not found:
        raise Refused(f"the library has no table {name}" + (f" in {object_name}" if object_name else ""))
    if len(set(found.values())) > 1:
        raise Refused(f"{name} differs between objects: write one of " + ", ".join(f"{o}:{name}" for o in found))
    table = next(iter(found.values()))
    if isinstance(table, str):
        raise Refused(f"{name} {table}")
    return table


def initializer(numbers, dimensions):
    if len(dimensions) == 1:
        return "{" + ", ".join(numbers) + "}"
    part = len(numbers) // dimensions[0]
    rows = [initializer(numbers[i:i + part], dimensions[1:]) for i in range(0, len(numbers), part)]
    return "{" + ",\n ".join(rows) + "}"


def literal(number):
    if isinstance(number, float):
        return number.hex()
    return f"{number}u" if number >= 1 << 31 else f"{number}LL" if number <= -1 << 31 else str(number)


def declaration(kind, name, sizes, source, data):
    dimensions = [int(size) for size in re.findall(r"\d+", sizes)]
    count, size = 1, struct.calcsize(TYPES[kind])
    for dimension in dimensions:
        count *= dimension
    if not count or count * size != len(data):
        raise Refused(f"{source} has {len(data)} bytes, {kind}{sizes} has {count * size}")
    numbers = [literal(number) for number in struct.unpack(f"<{count}{TYPES[kind]}", data)]
    return f"inline constexpr {kind} {name}{sizes} =\n{initializer(numbers, dimensions)};\n"


def read_list(path):
    """The line number and the parts of each declaration."""
    with open(path, encoding="utf-8") as lines:
        for number, line in enumerate(lines, 1):
            line = line.split("#")[0].strip()
            if not line:
                continue
            match = LINE.fullmatch(line)
            if not match or match[1] not in TYPES:
                raise Refused(f"{path}:{number}: expected TYPE NAME[COUNT] = TABLE, with a type of {', '.join(TYPES)}")
            yield number, match.groups()


def main(library, list_path, header):
    wanted = list(read_list(list_path))
    names = {parts[4] for _, parts in wanted}
    places = {}
    with open(library, "rb") as archive:
        for object_name, elf in objects(archive.read()):
            if elf[:5] == b"\x7fELF\1" and any(name.encode() in elf for name in names):
                for name, table in ObjectFile(elf).tables(names):
                    places.setdefault(name, {})[object_name] = table

    title = re.sub(r".*/|\.txt$", "", list_path)
    text = f"// Made from {title}.txt.\n#pragma once\n\n#include <stdint.h>\n\nnamespace {title}_tables {{\n\n"
    refused = []
    for number, (kind, name, sizes, object_name, source) in wanted:
        try:
            text += declaration(kind, name, sizes, source, find(places, object_name, source)) + "\n"
        except Refused as reason:
            refused.append(f"{list_path}:{number}: {reason}")
    if refused:
        raise Refused("\n".join(refused))
    with open(header, "w", encoding="utf-8") as out:
        out.write(text + f"}}  // namespace {title}_tables\n")


if __name__ == "__main__":
    try:
        main(*sys.argv[1:])
    except Refused as reason:
        sys.exit(f"error: {reason}")

"""What is set in papers from before 2007, and where: pages of places, each with a row of codes and their values."""

import struct

# Where the file's head names the lists of what is set how.
OF_LETTERS, OF_PARAGRAPHS = 0xFA, 0x102
OPERAND_BYTES = [1, 1, 2, 4, 2, 2, 0, 3]


def number(content, place, size=4):
    return int.from_bytes(content[place : place + size], "little")


def settings(file, table, place):
    """What is set where in the file, as pages list it: of characters, or of paragraphs, where the style comes first."""
    listing = table[number(file, place) :][: number(file, place + 4)]
    count = max(0, len(listing) - 4) // 8
    of_paragraphs = place == OF_PARAGRAPHS
    for index in range(count):
        page = file[512 * number(listing, 4 * (count + 1 + index)) :][:512]
        if len(page) < 512:
            continue
        for run in range(page[511]):
            first, last = struct.unpack_from("<2I", page, 4 * run)
            at = 2 * page[4 * (page[511] + 1) + run * (13 if of_paragraphs else 1)]
            if at == 0:
                continue
            size = page[at]
            if of_paragraphs:
                (at, size) = (at, 2 * size - 1) if size else (at + 1, 2 * page[at + 1])
                at, size = at + 2, size - 2
            style = number(page, at - 1, 2) if of_paragraphs else 0
            yield first, last, page[at + 1 : at + 1 + size], style


def value_of(properties, wanted):
    return next((value for code, value in each_of(properties) if code == wanted), None)


def each_of(properties):
    at = 0
    while at + 2 < len(properties):
        code = number(properties, at, 2)
        size = OPERAND_BYTES[code >> 13]
        if size == 0:
            # Its length comes first; that of a table's columns takes two bytes and counts one of them.
            size = number(properties, at + 2, 2) + 1 if code == 0xD608 else properties[at + 2] + 1
        yield code, number(properties, at + 2, size)
        at += 2 + size

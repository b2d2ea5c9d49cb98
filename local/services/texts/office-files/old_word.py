"""Reads papers that Word saved before 2007: pieces of text in the order of a table, and lists of what is set how."""

import re
import struct
from bisect import bisect
from xml.etree import ElementTree

from hidden_in_word import UNSEEN
from margins_and_signs import MARGINS, symbol, with_parts
from old_word_looks import without_unseen
from old_word_numbers import LEVEL, LIST, read_numbers
from old_word_settings import OF_LETTERS, OF_PARAGRAPHS, number, settings, value_of
from problem import NOT_LOOKED_THROUGH, Problem

LOCKED, OTHER_TABLE = 0x0100, 0x0200
# What follows the paper's own text in the same row of characters, each with its length in the file's head.
PARTS = [("", 0x4C), ("Footnotes", 0x50), (MARGINS, 0x54), ("", 0x58), ("Comments", 0x5C)]
PARTS += [("Endnotes", 0x60), ("Text boxes", 0x64), (MARGINS, 0x68)]

DELETED, ROW_END, SYMBOL = 0x0800, 0x2417, 0x6A09
# The same change as a short note beside a piece.
DELETED_PIECE = 0x41 << 1 | 1 << 8

PARAGRAPH_ENDS = {0x07, 0x0C, 0x0D, 0x1C}
FIELD = re.compile("\x13[^\x13-\x15]*(?:\x14([^\x13-\x15]*))?\x15")
SIGNS = str.maketrans({"\r": "\n", "\x0b": "\n", "\x07": "\t", "\x1c": "\n", "\x1e": "-", "\x0e": "\f", "\xa0": " "})


def open_doc(path, _):
    import olefile

    with olefile.OleFileIO(path) as container:
        if container.exists("EncryptedPackage"):
            raise Problem("password_locked")
        if not container.exists("WordDocument"):
            raise Problem("unsupported_type")
        file = container.openstream("WordDocument").read()
        (kind, flags) = (number(file, 0, 2), number(file, 10, 2))
        if flags & LOCKED:
            raise Problem("password_locked")
        # Word 95 and before had another form.
        if kind != 0xA5EC:
            raise Problem("no_reader")
        table = container.openstream("1Table" if flags & OTHER_TABLE else "0Table").read()
    text, places = read_pieces(file, table)
    starts = [sum(number(file, place) for _, place in PARTS[:index]) for index in range(len(PARTS) + 1)]
    try:
        text, unseen = without_unseen(text, places, starts[6:8], file, table)
        is_unknown = False
    except (ArithmeticError, LookupError, ValueError, struct.error):
        # Sound words are worth more than their looks.
        unseen, is_unknown = b"", True
    own = 2 * starts[1]
    try:
        numbered = with_numbers(text[:own], places, file, table)
    except (ValueError, LookupError, struct.error, ElementTree.ParseError):
        # Sound words are worth more than their numbers.
        numbered = text[:own]
    parts = {}
    for index, (title, _) in enumerate(PARTS):
        part = text[2 * starts[index] : 2 * starts[index + 1]] if index else numbered
        parts[title] = parts.get(title, "") + plain(part)
    parts[UNSEEN] = plain(unseen)
    if is_unknown:
        parts[""] = f"{NOT_LOOKED_THROUGH.format('paper')}\n{parts['']}"
    return with_parts(parts)


def plain(content):
    text = content.decode("utf-16-le", "replace").replace("\0", "")
    # A field stands as its command and what it shows, one inside the other.
    while (shown := FIELD.sub(lambda field: field[1] or "", text)) != text:
        text = shown
    return re.sub("[\x00-\x08\x0e-\x1f]", "", text.translate(SIGNS))


def read_pieces(file, table):
    """
    All characters, two bytes each, with zeros for deleted ones and a sign of its own at the end of a table's row; and
    for each piece where it begins, there and in the file, with the bytes that a character has in the file.
    """
    place, size = number(file, 0x1A2), number(file, 0x1A6)
    pieces, changes = table[place : place + size], []
    while pieces[:1] == b"\x01":
        length = number(pieces, 1, 2)
        changes.append(pieces[3 : 3 + length])
        pieces = pieces[3 + length :]
    if pieces[:1] != b"\x02":
        raise Problem("unreadable")
    pieces = pieces[5 : 5 + number(pieces, 1)]
    count = (len(pieces) - 4) // 12
    ends = struct.unpack_from(f"<{count + 1}I", pieces)
    marked = [find_marked(file, table, place, code) for place, code in ((OF_LETTERS, SYMBOL), (OF_LETTERS, DELETED), (OF_PARAGRAPHS, ROW_END))]
    text, places = bytearray(), []
    for index in range(count):
        _, start, change = struct.unpack_from("<HIH", pieces, 4 * (count + 1) + 8 * index)
        length, is_narrow = ends[index + 1] - ends[index], start & 0x40000000
        width = 1 if is_narrow else 2
        start = (start & 0x3FFFFFFF) // 2 if is_narrow else start
        places.append((len(text) // 2, start, width))
        piece = file[start : start + length * width]
        piece = bytearray(piece.decode("cp1252", "replace").encode("utf-16-le") if is_narrow else piece)
        piece.extend(bytes(2 * length - len(piece)))
        for ranges in marked:
            for first, last, instead in ranges[max(0, bisect(ranges, (start,)) - 1) :]:
                if first >= start + length * width:
                    break
                first, last = max(0, (first - start) // width), min(length, (last - start) // width)
                if first < last:
                    piece[2 * first : 2 * last] = bytes(2 * (last - first - 1)) + instead
        listed = changes[change >> 1] if change & 1 and change >> 1 < len(changes) else b""
        if change == DELETED_PIECE or value_of(listed, DELETED) == 1:
            piece = bytes(len(piece))
        text += piece
    return text, places


def with_numbers(text, places, file, table):
    """The paper's own words with the numbers that Word draws before its paragraphs."""
    numbers = read_numbers(file, table, value_of)
    if numbers is None:
        return text
    runs = sorted(settings(file, table, OF_PARAGRAPHS))
    begins, starts = [run[0] for run in runs], [place[0] for place in places]
    out, start = bytearray(), 0
    for at, letter in enumerate(memoryview(bytes(text)).cast("H")):
        if letter not in PARAGRAPH_ENDS:
            continue
        first, place, width = places[bisect(starts, at) - 1]
        place += (at - first) * width
        _, last, properties, style = runs[max(0, bisect(begins, place) - 1)]
        found = [value_of(properties, name) if place < last else None for name in (LIST, LEVEL)]
        label = numbers.next(str(style), *(None if value is None else str(value) for value in found))
        out += f"{label} ".encode("utf-16-le") if label else b""
        out += text[2 * start : 2 * at + 2]
        start = at + 1
    return out + text[2 * start :]


def find_marked(file, table, place, wanted):
    """Where in the file characters or paragraphs have this property, and what stands there instead."""
    found = []
    for first, last, properties, _ in settings(file, table, place):
        value = value_of(properties, wanted)
        if value and wanted == SYMBOL:
            found.append((first, last, (symbol(value >> 16) or "\0").encode("utf-16-le")[:2]))
        elif value == 1:
            found.append((first, last, b"\x1c\0" if wanted == ROW_END else b"\0\0"))
    return sorted(found)

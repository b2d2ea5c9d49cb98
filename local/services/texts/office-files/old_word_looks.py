"""
Tells the words of papers from before 2007 that no reader sees, by the rule for newer ones. How letters look is said by
their paragraph's style, their own style and themselves; what lies behind them also by the row of a table.
"""

import re
import struct
from bisect import bisect
from itertools import groupby

from hidden_in_word import hides
from old_word_settings import OF_LETTERS, OF_PARAGRAPHS, each_of, number, settings, value_of

STYLES, DRAWINGS = 0xA2, 0x22A
VANISH, COLOUR_BY_NUMBER, COLOUR, SIZE, LETTER_STYLE = 0x083C, 0x2A42, 0x6870, 0x4A43, 0x4A30
MARKER, SHADES, OLD_SHADES = 0x2A0C, (0xCA71, 0xC64D), (0x4866, 0x442D)
IN_TABLE, TABLE_DEPTH, TABLE_STYLE = 0x2416, 0x6649, 0x563A
CELL_SHADES = (0xD612, 0xD616, 0xD60C)
# Any of them in a table's style.
STYLE_SHADES = re.compile(rb"[\x09\x0c\x12\x16\x2d\x60-\x62\x70-\x72]\xd6")
# The colour that fills a shape.
FILLS = re.compile(rb"\x81\x01(...)\x00", re.S)
WHITE = 8
AS_STYLE, UNLIKE_STYLE = 0x80, 0x81
MAX_BASES = 20
CELL_END, ROW_END, ENDS = 0x07, 0x1C, {0x07, 0x0C, 0x0D, 0x1C}


def without_unseen(text, places, boxes, file, table):
    """
    The text without hidden words, and these without the others. Both keep its length, with zeros for what is gone, and
    all signs that end something. `boxes`: from where to where it stands in text boxes; `places` as `read_pieces` tells.
    """
    letters = memoryview(bytes(text)).cast("H")
    seen, unseen = bytearray(text), bytearray(len(text))
    hidden = find_unseen(letters, places, boxes, file, table)
    for at, letter in enumerate(letters) if hidden else ():
        if letter < 32 or at in hidden:
            unseen[2 * at : 2 * at + 2] = text[2 * at : 2 * at + 2]
        if letter >= 32 and at in hidden:
            seen[2 * at : 2 * at + 2] = b"\0\0"
    return seen, unseen


def find_unseen(letters, places, boxes, file, table):
    """The places of hidden letters in the text."""
    styles = Styles(table, number(file, STYLES), number(file, STYLES + 4))
    runs = sorted(settings(file, table, OF_LETTERS))
    if not any(map(hides, [*(styles.look(run[2]) for run in runs), *styles.looks.values()])):
        return set()
    drawings = table[number(file, DRAWINGS) :][: number(file, DRAWINGS + 4)]
    has_fills = any(min(colour) < 0xF0 for colour in FILLS.findall(drawings))
    set_by, hidden = spread(runs, places, len(letters)), set()
    for start, end, look in paragraphs(letters, places, file, table, styles):
        # What a box is filled with isn't known of each.
        own = {**look, "ground": True} if has_fills and boxes[0] <= start < boxes[1] else look
        for run, part in groupby(range(start, end), set_by.__getitem__):
            if hides(styles.look(runs[run][2], own) if run is not None else own):
                hidden.update(part)
    return hidden


def spread(runs, places, length):
    """For each letter of the text the number of what is set for it in the file."""
    set_by, begins = [None] * length, [run[0] for run in runs]
    for (start, place, width), end in zip(places, [*(each[0] for each in places[1:]), length]):
        for index in range(max(0, bisect(begins, place) - 1), len(runs)):
            first, last = [start + (edge - place) // width for edge in runs[index][:2]]
            if first >= end:
                break
            first, last = max(start, first), min(end, last)
            set_by[first:last] = [index] * (last - first)
    return set_by


def paragraphs(letters, places, file, table, styles):
    """From where to where each stands, and how its letters look where they don't say it themselves."""
    runs = sorted(settings(file, table, OF_PARAGRAPHS))
    set_by, start, row, cell = spread(runs, places, len(letters)), 0, [], 0
    for end in [at + 1 for at, letter in enumerate(letters) if letter in ENDS] + [len(letters)]:
        properties, style = runs[set_by[end - 1]][2:] if end and set_by[end - 1] is not None else (b"", 0)
        look = styles.look(properties, styles.looks.get(style))
        if value_of(properties, IN_TABLE) != 1:
            yield start, end, look
        elif letters[end - 1] == ROW_END:
            for first, last, own, place in row:
                shade = styles.shade_of_cell(properties, place)
                yield first, last, {"ground": shade, **own}
            row, cell = [], 0
        else:
            # What tables in tables say of their cells stands elsewhere.
            inner = {"ground": True} if (value_of(properties, TABLE_DEPTH) or 1) > 1 else {}
            row.append((start, end, {**look, **inner}, cell))
            cell += letters[end - 1] == CELL_END
        start = end
    for first, last, own, _ in row:
        yield first, last, own


class Styles:
    """How letters look by the styles of a paper, told as newer files tell it."""

    def __init__(self, table, start, size):
        part = table[start : start + size]
        head, count, base_size = struct.unpack_from("<3H", part)
        self.looks, self.shading, found, at = {}, set(), {}, 2 + head
        for name in range(count):
            length = number(part, at, 2)
            style, at = part[at + 2 : at + 2 + length], at + 2 + length + length % 2
            if length <= base_size:
                continue
            kind, base = number(style, 2, 2) & 15, number(style, 2, 2) >> 4
            # What is set for paragraphs comes first, and begins with the style's number.
            own, place, skipped = b"", base_size + 2 * number(style, base_size, 2) + 4, 2 if kind == 1 else 0
            while place + 2 < length:
                size = number(style, place, 2)
                own += style[place + 2 + skipped : place + 2 + size]
                place, skipped = place + 2 + size + size % 2, 0
            found[name] = (base, own)
            if kind == 3 and STYLE_SHADES.search(style):
                self.shading.add(name)
        for name in found:
            bases, base = [], name
            while base in found and len(bases) < MAX_BASES:
                bases.append(found[base][1])
                base = found[base][0]
            self.looks[name] = self.look(b"".join(reversed(bases)))

    def look(self, properties, base=None):
        """`base`: how letters look that say nothing themselves."""
        look = dict(base or {})
        for code, value in each_of(properties):
            if code == LETTER_STYLE:
                look.update(self.looks.get(value, {}))
            elif code == VANISH and value != AS_STYLE:
                look["vanish"] = str(1 - int(look.get("vanish", 0)) if value == UNLIKE_STYLE else value)
            elif code == COLOUR_BY_NUMBER:
                look["color"] = "FFFFFF" if value == WHITE else ""
            elif code == COLOUR:
                look["color"] = "" if value >> 24 else value.to_bytes(3, "little").hex()
            elif code == SIZE:
                look["sz"] = str(value)
            elif code == MARKER and value:
                look["ground"] = value != WHITE
            elif code in SHADES or code in OLD_SHADES:
                shade = shade_of(value) if code in SHADES else old_shade_of(value)
                look.update({} if shade is None else {"ground": shade})
        return look

    def shade_of_cell(self, properties, cell):
        """`properties`: of its row."""
        told = dict(each_of(properties))
        if told.get(TABLE_STYLE) in self.shading:
            return True
        shades, place = told.get(CELL_SHADES[min(2, cell // 22)], 0), cell % 22
        return shade_of(shades >> 80 * place) if 10 * place < shades & 255 else None


def shade_of(value):
    """Nothing where it leaves the ground as it is."""
    colour, pattern = value >> 40 & 0xFFFFFFFF, value >> 72 & 0xFFFF
    if pattern not in (0, 0xFFFF):
        return True
    return None if colour >> 24 or pattern else colour & 0xF0F0F0 != 0xF0F0F0


def old_shade_of(value):
    colour = value >> 5 & 31
    return None if value == 0xFFFF or not colour else colour != WHITE

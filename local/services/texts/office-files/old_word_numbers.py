"""
How papers that Word saved before 2007 number their paragraphs, told as newer ones do, so that both are counted alike.
Their lists, levels and styles lie one behind the other in the file's table, each of its own length.
"""

import struct
from xml.sax.saxutils import quoteattr

from word_numbers import WORD, Numbers

# Where the file's head names the place and length of each.
STYLES, LISTS, USES = 0xA2, 0x2E2, 0x2EA
FORMS = {0: "decimal", 1: "upperRoman", 2: "lowerRoman", 3: "upperLetter", 4: "lowerLetter"}
FORMS |= {22: "decimalZero", 23: "bullet", 255: "none"}
LIST, LEVEL = 0x460B, 0x260A
LEVELS = 9
NAMESPACE = f"xmlns:w={quoteattr(WORD[1:-1])}"


class Reader:
    def __init__(self, content, at=0):
        self.content, self.at = content, at

    def take(self, form):
        values = struct.unpack_from(f"<{form}", self.content, self.at)
        self.at += struct.calcsize(f"<{form}")
        return values[0] if len(values) == 1 else values


def read_numbers(file, table, value_of):
    """`value_of` looks a property up in a list of them."""

    def part(place):
        start, size = struct.unpack_from("<2I", file, place)
        return start, size

    lists_at, size = part(LISTS)
    uses_at, uses_size = part(USES)
    if not size or not uses_size:
        return None
    lists, numbers = read_lists(Reader(table, lists_at), lists_at + size), []
    uses = Reader(table, uses_at)
    entries = [uses.take("I8xB3x") for _ in range(uses.take("I"))]
    for place, (list_id, changes) in enumerate(entries, 1):
        # Without changes there is only a mark.
        uses.at += 4
        changed = "".join(read_change(uses) for _ in range(changes))
        numbers.append(f'<w:num w:numId="{place}"><w:abstractNumId w:val="{list_id}"/>{changed}</w:num>')
    styles = read_styles(table, *part(STYLES), value_of)
    return Numbers(f"<w:numbering {NAMESPACE}>{lists}{''.join(numbers)}</w:numbering>", styles)


def read_lists(head, levels_at):
    forms, levels = [], Reader(head.content, levels_at)
    entries = [head.take("I4x9HBx") for _ in range(head.take("H"))]
    for list_id, *styles, flags in entries:
        found = [read_level(levels, place, styles[place]) for place in range(1 if flags & 1 else LEVELS)]
        forms.append(f'<w:abstractNum w:abstractNumId="{list_id}">{"".join(found)}</w:abstractNum>')
    return "".join(forms)


def read_level(reader, place, style=0xFFF):
    start, form, flags, look, spacing, restart = reader.take("IBB18xBBBx")
    reader.at += look + spacing
    text = reader.take(f"{2 * reader.take('H')}s").decode("utf-16-le", "replace")
    # The numbers of the levels stand in the text as characters below the blank.
    text = "".join(f"%{ord(sign) + 1}" if ord(sign) < LEVELS else sign for sign in text if sign < "\t" or sign >= " ")
    linked = f'<w:pStyle w:val="{style}"/>' if style != 0xFFF else ""
    legal = "<w:isLgl/>" if flags & 4 else ""
    after = f'<w:lvlRestart w:val="{restart}"/>' if flags & 8 else ""
    return (
        f'<w:lvl w:ilvl="{place}"><w:start w:val="{start}"/><w:numFmt w:val="{FORMS.get(form, "decimal")}"/>'
        f"{after}{linked}{legal}<w:lvlText w:val={quoteattr(text)}/></w:lvl>"
    )


def read_change(reader):
    start, flags = reader.take("2I")
    place = flags & 15
    begin = f'<w:startOverride w:val="{start}"/>' if flags & 16 else ""
    level = read_level(reader, place) if flags & 32 else ""
    return f'<w:lvlOverride w:ilvl="{place}">{begin}{level}</w:lvlOverride>'


def read_styles(table, start, size, value_of):
    """Only what they say of numbers, and which one each is based on."""
    reader = Reader(table[start : start + size])
    head = reader.take("H")
    count, base_size = struct.unpack_from("<2H", reader.content, reader.at)
    reader.at += head
    styles = []
    for name in range(count):
        length = reader.take("H")
        style, reader.at = reader.content[reader.at : reader.at + length], reader.at + length + length % 2
        if length <= base_size:
            continue
        kind = int.from_bytes(style[2:4], "little")
        named = Reader(style, base_size)
        named.at += 2 * named.take("H") + 2
        properties = b""
        if kind & 15 == 1 and named.at + 2 <= length:
            own = named.take("H")
            properties = style[named.at + 2 : named.at + own]
        entries = [("numId", value_of(properties, LIST)), ("ilvl", value_of(properties, LEVEL))]
        numbered = "".join(f'<w:{key} w:val="{value}"/>' for key, value in entries if value is not None)
        base = f'<w:basedOn w:val="{kind >> 4}"/>' if kind >> 4 != 0xFFF else ""
        styles.append(f'<w:style w:styleId="{name}">{base}<w:pPr><w:numPr>{numbered}</w:numPr></w:pPr></w:style>')
    return f"<w:styles {NAMESPACE}>{''.join(styles)}</w:styles>"

"""
Tells the cells of a workbook that nobody sees who opens it: among the others they would speak to whoever reads the
text, and nobody would know. They may well be evidence, and stay readable, each row's with its place.
"""

import re
import sys
from xml.etree import ElementTree

UNSEEN_IN_EXCEL = "Hidden words, which nobody sees who opens this file in Excel"
# Below it no letter can be read.
MIN_POINTS = 2.5
# A lower row shows no more than the edge of its letters.
MIN_ROW_POINTS = 5
# Of 255: what differs less from its surroundings can't be told from them.
CONTRAST = 16
BLACK, WHITE = (0, 0, 0), (255, 255, 255)
# The numbers of the black that windows write in, and of their white.
INK, WINDOW = 64, 65
# As `hides` is told it, of a cell of which nothing is known.
PLAIN = ("General", 11, BLACK, WHITE)
MAX_BESIDE = 60
# In the order of their numbers.
THEME = "lt1 dk1 lt2 dk2 accent1 accent2 accent3 accent4 accent5 accent6 hlink folHlink".split()
# Tables are coloured as a whole, or in their first row, by the styles that every Excel has.
DARK_TABLE = re.compile(r"TableStyleDark\d+")
TABLE_WITH_HEAD = re.compile(r"TableStyle(?:Light(?:[89]|1[0-4])|Medium\d+)")
# A narrower column shows none of its letters.
MIN_WIDTH = 0.3
# What is merged stands at the end of a sheet.
MERGED = re.compile(rb"<(?:\w+:)?mergeCell\b[^>]*\bref=[\"'](\w+:\w+)")
MAX_END_BYTES = 4 << 20
# Number formats without them show every value.
SPECIAL = re.compile(r'[;"\\\[]')
# Signs that no text has: around pale words and tiny ones, of which a cell may have some among the others.
PALE, TINY, END = "\ufdd0", "\ufdd1", "\ufdd2"
MARKED = re.compile(f"([{PALE}{TINY}])([^{END}]*){END}")
# Of a number format: its own words, and widths, fillers, colours and conditions, which draw nothing.
ASIDE = re.compile(r'"([^"]*)"|\\(.)|[_*].|\[(white|colou?r ?2)\]|\[[^\]]*\]', re.S | re.I)


def blends(letters, ground):
    """Where it isn't sure what lies behind the letters they are seen."""
    return ground is not None and all(abs(one - other) < CONTRAST for one, other in zip(letters, ground))


def even(colours):
    """The one colour that all of them make; nothing if they differ."""
    return colours[0] if all(blends(colours[0], colour) for colour in colours) else None


def hides(look, value):
    """`look`: the number format, the size and colour of the letters, and the ground behind them, if that is known."""
    code, points, letters, ground = look
    return points < MIN_POINTS or blends(letters, ground) or not draws(code, value, blends(WHITE, ground))


def draws(code, value, is_on_white):
    """Whether a number format shows the value. Zeros that it leaves out say nothing."""
    is_text = isinstance(value, str)
    if not SPECIAL.search(code) or not value or not (is_text or isinstance(value, (int, float))):
        return True

    def drawn(aside):
        return "\0" if aside[3] and is_on_white else "x" if (aside[1] or aside[2] or "").strip() else ""

    parts = ASIDE.sub(drawn, code).split(";")
    # What a format says of texts comes behind three parts for numbers; without it they are shown as they are.
    if is_text and len(parts) in (2, 3):
        return True
    part = parts[-1] if is_text else parts[len(parts) > 1 and value < 0]
    is_empty = not re.search("@|general", part, re.I) and len(parts) > 1 if is_text else not part.strip()
    return "\0" not in part and not is_empty


def mark_words():
    """Has the library mark words that look otherwise than their cell. It is told so before it opens a workbook."""
    from openpyxl.cell.text import Text

    def content(text):
        words = [text.plain or ""]
        for run in text.formatted:
            words.append(marked(run.text or "", run.font and run.font.sz, is_pale(run.font and run.font.color)))
        return "".join(words)

    Text.content = property(content)


def marked(words, points, is_white):
    mark = TINY if (points or MIN_POINTS) < MIN_POINTS else PALE if is_white else ""
    return f"{mark}{words}{END}" if mark and words.strip() else words


def is_pale(colour):
    """Also by the number that white has in nearly all workbooks."""
    kind = getattr(colour, "type", None)
    if kind == "rgb":
        return bool(re.fullmatch("(?:F[0-9A-F]){3}", colour.rgb[-6:], re.I))
    if kind == "indexed":
        return colour.indexed in (1, 9, WINDOW)
    return kind == "theme" and colour.theme == 0 and colour.tint > -0.06


class UnseenCells:
    """Those of one sheet, a line for each row that has some."""

    def __init__(self, write, is_whole, merged=(), rows=(), columns=()):
        """
        `write` makes one line of a row's values. `rows` and `columns` are hidden as a whole; where the sheet itself is
        (`is_whole`), it is best read as the table that it is. `merged`: the left, top, right and lowest cell of each
        place where a cell lies over others.
        """
        self.write, self.is_whole, self.rows, self.columns, self.lines = write, is_whole, set(rows), set(columns), []
        self.below, self.merged = sorted(merged, key=lambda place: -place[1]), []

    def enter(self, row):
        """Rows come from above. Tells whether cells lie over others there."""
        while self.below and self.below[-1][1] <= row:
            self.merged.append(self.below.pop())
        self.merged = [place for place in self.merged if place[3] >= row]
        return bool(self.merged)

    def is_covered(self, row, column):
        return any(left <= column <= right and (left, top) != (column, row) for left, top, right, _ in self.merged)

    def is_out(self, row, column):
        """Hidden with its row or column. A merged cell is seen in those of its columns that are left."""
        last = next((right for left, top, right, _ in self.merged if (left, top) == (column, row)), column)
        return row in self.rows or self.columns.issuperset(range(column, last + 1))

    def take(self, row, values, look_of):
        """Gives what is seen of them; `values` by their columns, which count from one."""
        seen, hidden = {}, {}
        for column, value in values.items():
            shown, gone = self.parts_of(row, column, value, look_of)
            seen.update({} if shown in (None, "") else {column: shown})
            hidden.update({} if gone in (None, "") else {column: gone})
        if hidden:
            first, last = min(hidden), max(hidden)
            beside = " ".join(self.write([next(iter(seen.values()), None)]).split())[:MAX_BESIDE]
            place = name_of_cell(row, first) + (f" (beside {beside})" if beside else "")
            self.lines.append(f"{place}: {self.write([hidden.get(column) for column in range(first, last + 1)])}")
        return seen

    def parts_of(self, row, column, value, look_of):
        """What is seen of a cell's value, and what isn't."""
        is_text = isinstance(value, str)
        whole = MARKED.sub(r"\2", value) if is_text else value
        if self.is_whole:
            return whole, None
        if self.is_out(row, column) or self.is_covered(row, column):
            return None, whole
        look = look_of(column)
        if hides(look, whole):
            return None, whole
        if not is_text or END not in value:
            return value, None
        # White words are seen where the cell has a colour.
        marks, hidden = (PALE + TINY if blends(WHITE, look[3]) else TINY), []
        seen = MARKED.sub(lambda part: hidden.append(part[2]) or "" if part[1] in marks else part[2], value)
        return (seen.strip() if hidden else seen), " ".join(hidden)

    def hold(self, place):
        """Whether a cell is hidden with its row or column, also when nothing stands in it."""
        from openpyxl.utils.cell import coordinate_to_tuple

        row, column = coordinate_to_tuple(place)
        return not self.is_whole and (row in self.rows or column in self.columns)

    def titled(self, title):
        return [UNSEEN_IN_EXCEL, title] if self.is_whole else [title]

    def told(self):
        return [UNSEEN_IN_EXCEL, *self.lines] if self.lines else []


def name_of_cell(row, column):
    from openpyxl.utils import get_column_letter

    return f"{get_column_letter(column)}{row}"


def take_unseen_apart(book, write):
    """
    Of a workbook that is read row by row. Gives a function that is told of each sheet before its rows are read: these
    then lack what nobody sees, and the `UnseenCells` that it gives fill with that.
    """
    from openpyxl.worksheet._reader import WorkSheetParser

    parse_row, styles, sheet = WorkSheetParser.parse_row, Styles(book), {}

    def parse_seen(parser, element):
        row, cells = parse_row(parser, element)
        unseen = sheet["unseen"]
        if "columns" not in sheet:
            flat = [each for each in parser.column_dimensions.values() if is_flat(each, "width", MIN_WIDTH)]
            sheet["columns"] = [column for each in flat for column in range(int(each["min"]), int(each["max"]) + 1)]
            unseen.columns.update(sheet["columns"])
        if is_flat(element, "ht", MIN_ROW_POINTS):
            unseen.rows.add(row)
        has_hidden = unseen.enter(row) or row in unseen.rows or unseen.columns
        if not has_hidden and all(map(is_plain, cells)):
            return row, cells
        by_column = {cell["column"]: cell for cell in cells}

        def look_of(column):
            is_shaded = any(left <= column <= right and top <= row <= low for left, top, right, low in sheet["shaded"])
            return styles.look(by_column[column]["style_id"], is_shaded)

        seen = unseen.take(row, {column: cell["value"] for column, cell in by_column.items()}, look_of)
        for column, cell in by_column.items():
            cell["value"] = seen.get(column)
        return row, cells

    def is_plain(cell):
        return cell["style_id"] in styles.plain and not (isinstance(cell["value"], str) and END in cell["value"])

    def start(started):
        sheet.clear()
        merged, sheet["shaded"] = [], []
        try:
            merged = merged_in(started)
            sheet["shaded"] = list(shaded_by_tables(started))
        except (LookupError, SyntaxError, TypeError, ValueError) as error:  # Words are worth more than their looks.
            print(repr(error), file=sys.stderr)
        sheet["unseen"] = UnseenCells(write, started.sheet_state != "visible", merged)
        return sheet["unseen"]

    WorkSheetParser.parse_row = parse_seen
    return start


def is_flat(element, size, least):
    return element.get("hidden") in ("1", "true") or float(element.get(size) or least) < least


def merged_in(sheet):
    from openpyxl.utils import range_boundaries

    end = b""
    with sheet.parent._archive.open(sheet._worksheet_path) as part:
        while chunk := part.read(1 << 20):
            end = (end + chunk)[-MAX_END_BYTES:]
    return [range_boundaries(place.decode()) for place in MERGED.findall(end)]


def shaded_by_tables(sheet):
    """The places that a table's style colours, though their cells say nothing of it."""
    from openpyxl.packaging.relationship import get_dependents, get_rels_path
    from openpyxl.utils import range_boundaries

    archive, links = sheet.parent._archive, get_rels_path(sheet._worksheet_path)
    for link in get_dependents(archive, links).Relationship if links in archive.namelist() else ():
        if not link.Type.endswith("/table"):
            continue
        table = ElementTree.fromstring(archive.read(link.target))
        left, top, right, low = range_boundaries(table.get("ref"))
        style = next((part.get("name") or "" for part in table if part.tag.endswith("}tableStyleInfo")), "")
        # Not every program writes a list of them.
        own = {each.name for each in getattr(sheet.parent._table_styles, "tableStyle", ())}
        if DARK_TABLE.fullmatch(style):
            yield left, top, right, low
        elif (TABLE_WITH_HEAD.fullmatch(style) or style in own) and table.get("headerRowCount") != "0":
            yield left, top, right, top


class Styles:
    """How the cells of a workbook look, by the numbers of their styles."""

    def __init__(self, book):
        self.book, self.known = book, {}
        # Those that hide nothing, whatever stands in the cell: nearly all.
        self.plain = set()
        theme = (book.loaded_theme or b"").decode("utf-8", "replace")
        found = re.findall(r'<a:(\w+)>\s*<a:\w+Clr\b[^>]*?(?:lastClr|val)="([0-9A-F]{6})"', theme, re.I)
        self.theme = dict(found)

    def look(self, style_id, is_shaded):
        if style_id not in self.known:
            try:
                look = self.look_of(style_id)
            except (LookupError, ValueError):  # The file names a look that it doesn't have.
                look = PLAIN
            self.known[style_id] = look
            if not SPECIAL.search(look[0]) and not hides(look, ""):
                self.plain.add(style_id)
        *look, ground = self.known[style_id]
        return *look, None if is_shaded and ground == WHITE else ground

    def look_of(self, style_id):
        from openpyxl.styles.numbers import BUILTIN_FORMATS

        style = self.book._cell_styles[style_id]
        font, fill = self.book._fonts[style.fontId], self.book._fills[style.fillId]
        own = style.numFmtId - 164
        code = self.book._number_formats[own] if own >= 0 else BUILTIN_FORMATS.get(style.numFmtId, "General")
        if hasattr(fill, "stop"):
            behind = [self.colour_of(stop.color, WHITE) for stop in fill.stop]
        elif fill.patternType in (None, "none"):
            behind = [WHITE]
        else:
            # Where a file names no colour for the paper between a pattern's lines, the library has black.
            paper = WHITE if fill.bgColor.value in ("00000000", INK) else self.colour_of(fill.bgColor, WHITE)
            behind = [self.colour_of(fill.fgColor, WHITE), paper]
        ground = behind[0] if getattr(fill, "patternType", "") == "solid" else even(behind or [WHITE])
        return code, font.sz or 11, self.colour_of(font.color, BLACK), ground

    def colour_of(self, colour, usual):
        """As three parts of 255."""
        kind = getattr(colour, "type", None)
        if kind == "theme" and colour.theme < len(THEME):
            found = self.theme.get(THEME[colour.theme])
        elif kind == "indexed" and colour.indexed in (INK, WINDOW):
            return BLACK if colour.indexed == INK else WHITE
        elif kind == "indexed" and colour.indexed < len(self.book._colors):
            found = self.book._colors[colour.indexed]
        else:
            found = colour.rgb if kind == "rgb" else None
        if not found:
            return usual
        tint = colour.tint or 0
        parts = [int(found[-6:][at : at + 2], 16) for at in (0, 2, 4)]
        return tuple(part * (1 + tint) if tint < 0 else part + (255 - part) * tint for part in parts)

"""
Tells the cells of a workbook that nobody sees who opens it: among the others they would speak to whoever reads the
text, and nobody would know. They may well be evidence, and stay readable, each row's with its place.
"""

import re
from xml.etree import ElementTree

UNSEEN_IN_EXCEL = "Hidden words, which nobody sees who opens this file in Excel"
# Below it no letter can be read, and none fits into a row.
MIN_POINTS = 2.5
# Of 255: what differs less from its surroundings can't be told from them.
CONTRAST = 16
BLACK, WHITE = (0, 0, 0), (255, 255, 255)
MAX_BESIDE = 60
# In the order of their numbers.
THEME = "lt1 dk1 lt2 dk2 accent1 accent2 accent3 accent4 accent5 accent6 hlink folHlink".split()
# These give their first row no colour.
PLAIN_TABLE = re.compile("(?:TableStyleLight(?:[1-7]|1[5-9]|2[01]))?")
# Number formats without them show every value.
SPECIAL = re.compile(r'[;"\\\[]')
# Of a number format: its own words, and widths, fillers, colours and conditions, which draw nothing.
ASIDE = re.compile(r'"([^"]*)"|\\(.)|[_*].|\[(white|colou?r ?2)\]|\[[^\]]*\]', re.S | re.I)


def blends(letters, ground):
    """Where it isn't sure what lies behind the letters they are seen."""
    return ground is not None and all(abs(one - other) < CONTRAST for one, other in zip(letters, ground))


def hides(look, value):
    """`look`: the number format, the size of the letters, their colour, and the ground behind them, if that is known."""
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


class UnseenCells:
    """Those of one sheet, a line for each row that has some."""

    def __init__(self, write, is_whole, rows=(), columns=()):
        """
        `write` makes one line of a row's values. `rows` and `columns` are hidden as a whole; where the sheet itself is
        (`is_whole`), it is best read as the table that it is.
        """
        self.write, self.is_whole, self.rows, self.columns, self.lines = write, is_whole, set(rows), set(columns), []

    def take(self, row, values, is_hidden):
        """Tells the columns whose cells are hidden; `values` by their columns, which count from one."""
        if self.is_whole:
            return set()
        filled = {column: value for column, value in values.items() if value not in (None, "")}
        gone = {each for each in filled if row in self.rows or each in self.columns or is_hidden(each)}
        if gone:
            first, last = min(gone), max(gone)
            beside = next((self.write([value]) for column, value in filled.items() if column not in gone), "")
            beside = " ".join(beside.split())[:MAX_BESIDE]
            place = name_of_cell(row, first) + (f" (beside {beside})" if beside else "")
            hidden = [filled[column] if column in gone else None for column in range(first, last + 1)]
            self.lines.append(f"{place}: {self.write(hidden)}")
        return gone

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
            flat = [each for each in parser.column_dimensions.values() if is_flat(each, "width", 0.01)]
            sheet["columns"] = [column for each in flat for column in range(int(each["min"]), int(each["max"]) + 1)]
            unseen.columns.update(sheet["columns"])
        if is_flat(element, "ht", MIN_POINTS):
            unseen.rows.add(row)
        elif not unseen.columns and all(cell["style_id"] in styles.plain for cell in cells):
            return row, cells
        by_column = {cell["column"]: cell for cell in cells}

        def is_hidden(column):
            is_shaded = any(left <= column <= right and top <= row <= low for left, top, right, low in sheet["shaded"])
            return styles.hide(by_column[column], is_shaded)

        for column in unseen.take(row, {column: cell["value"] for column, cell in by_column.items()}, is_hidden):
            by_column[column]["value"] = None
        return row, cells

    def start(started):
        sheet.clear()
        sheet["unseen"] = UnseenCells(write, started.sheet_state != "visible")
        try:
            sheet["shaded"] = list(shaded_by_tables(started))
        except (LookupError, SyntaxError, TypeError, ValueError):  # Words are worth more than their looks.
            sheet["shaded"] = []
        return sheet["unseen"]

    WorkSheetParser.parse_row = parse_seen
    return start


def is_flat(element, size, least):
    return element.get("hidden") in ("1", "true") or float(element.get(size) or least) < least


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
        if "Dark" in style:
            yield left, top, right, low
        elif not PLAIN_TABLE.fullmatch(style) and table.get("headerRowCount") != "0":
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

    def hide(self, cell, is_shaded):
        if cell["style_id"] not in self.known:
            try:
                look = self.look_of(cell["style_id"])
            except (LookupError, ValueError):  # The file names a look that it doesn't have.
                look = "General", 11, BLACK, WHITE
            self.known[cell["style_id"]] = look
            if not SPECIAL.search(look[0]) and not hides(look, ""):
                self.plain.add(cell["style_id"])
        *look, ground = self.known[cell["style_id"]]
        return hides((*look, None if is_shaded and ground == WHITE else ground), cell["value"])

    def look_of(self, style_id):
        from openpyxl.styles.numbers import BUILTIN_FORMATS

        style = self.book._cell_styles[style_id]
        font, fill = self.book._fonts[style.fontId], self.book._fills[style.fillId]
        own = style.numFmtId - 164
        code = self.book._number_formats[own] if own >= 0 else BUILTIN_FORMATS.get(style.numFmtId, "General")
        pattern = getattr(fill, "patternType", "gradient")
        solid = self.colour_of(getattr(fill, "fgColor", None), WHITE)
        ground = {None: WHITE, "none": WHITE, "solid": solid}.get(pattern)
        return code, font.sz or 11, self.colour_of(font.color, BLACK), ground

    def colour_of(self, colour, usual):
        """As three parts of 255."""
        kind = getattr(colour, "type", None)
        if kind == "theme" and colour.theme < len(THEME):
            found = self.theme.get(THEME[colour.theme])
        elif kind == "indexed" and colour.indexed < len(self.book._colors):
            found = self.book._colors[colour.indexed]
        else:
            found = colour.rgb if kind == "rgb" else None
        if not found:
            return usual
        tint = colour.tint or 0
        parts = [int(found[-6:][at : at + 2], 16) for at in (0, 2, 4)]
        return tuple(part * (1 + tint) if tint < 0 else part + (255 - part) * tint for part in parts)

"""Reads Excel files, also those saved before 2007, and writes their sheets as text."""

import datetime
import re
import sys
from xml.etree import ElementTree

from hidden_in_excel import (
    BLACK,
    MIN_ROW_POINTS,
    MIN_WIDTH,
    PLAIN,
    WHITE,
    WINDOW,
    UnseenCells,
    blends,
    even,
    mark_words,
    marked,
    take_unseen_apart,
)
from office_archive import MAX_UNPACKED_BYTES, Archive, local_name
from problem import NOT_LOOKED_THROUGH, Problem
from uncalculated_formulas import show_formulas_without_values


def open_xlsx(path, _):
    import warnings

    import openpyxl

    warnings.simplefilter("ignore")
    show_formulas_without_values()
    archive = Archive(path)
    # A form that Excel keeps for very large workbooks.
    if "xl/workbook.bin" in archive.names:
        raise Problem("no_reader")
    if sum(part.file_size for part in archive.zip.infolist()) > MAX_UNPACKED_BYTES:
        raise Problem("too_large")
    mark_words()
    notes = cell_notes(archive)
    # As a stream: by its path it would be refused for a name that is not a workbook's.
    book = openpyxl.load_workbook(open(path, "rb"), read_only=True, data_only=True)
    pages, start = [], take_unseen_apart(book, csv_line)
    for sheet in book.worksheets:
        # Some programs note a size that the sheet doesn't have.
        sheet.reset_dimensions()
        unseen = start(sheet)
        pages.append(sheet_text(sheet.title, sheet.iter_rows(values_only=True), notes.get(sheet.title, ()), unseen))
    return {"pages": pages}


def cell_notes(archive):
    """What people wrote beside cells, by the name of the sheet. The library leaves it out when it reads row by row."""
    book = "xl/workbook.xml"
    if book not in archive.names:
        return {}
    related, notes = archive.related(book), {}
    for sheet in ElementTree.fromstring(archive.read(book)).iter():
        link = next((value for name, value in sheet.attrib.items() if name.endswith("}id")), None)
        if local_name(sheet) != "sheet" or link not in related:
            continue
        found = {}
        # Newer programs keep a talk beside a cell, and a copy of it for older ones.
        for part in archive.related_of_kind(related[link][1], "comments", "threadedComment"):
            is_talk, talk = "threaded" in part.lower(), {}
            for note in ElementTree.fromstring(archive.read(part)).iter():
                if note.get("ref") and local_name(note) in ("comment", "threadedComment"):
                    words = "".join(piece.text or "" for piece in note.iter() if local_name(piece) in ("t", "text"))
                    talk.setdefault(note.get("ref"), []).append(words)
            found = {**found, **talk} if is_talk else {**talk, **found}
        notes[sheet.get("name")] = [(place, " / ".join(words)) for place, words in found.items()]
    return notes


def open_xls(path, _):
    try:
        return {"pages": read_xls(path, True)}
    except (Problem, MemoryError):
        raise
    except Exception as error:  # Sound words are worth more than their looks.
        print(repr(error), file=sys.stderr)
        return {"pages": [f"{NOT_LOOKED_THROUGH.format('sheet')}\n{page}" for page in read_xls(path, False)]}


def read_xls(path, has_looks):
    import xlrd

    try:
        # What the library remarks on belongs to nobody's output.
        book = xlrd.open_workbook(path, logfile=open("/dev/null", "w"), ragged_rows=True, formatting_info=has_looks)
    except xlrd.XLRDError as problem:
        if "encrypted" in str(problem):
            raise Problem("password_locked") from problem
        raise
    pages = []
    for sheet in book.sheets():
        unseen = unseen_of(sheet)
        rows = (seen_values(sheet, index, unseen) for index in range(sheet.nrows))
        notes = [(xlrd.cellname(*place), note.text) for place, note in sorted(sheet.cell_note_map.items())]
        pages.append(sheet_text(sheet.name, rows, notes, unseen))
    return pages


def unseen_of(sheet):
    least = 20 * MIN_ROW_POINTS
    flat = [index + 1 for index, row in sheet.rowinfo_map.items() if row.hidden or 0 < (row.height or least) < least]
    columns = sheet.colinfo_map.items()
    narrow = [index + 1 for index, column in columns if column.hidden or column.width < 256 * MIN_WIDTH]
    merged = [(left + 1, top + 1, right, low) for top, low, left, right in sheet.merged_cells]
    return UnseenCells(csv_line, sheet.visibility != 0, merged, flat, narrow)


def seen_values(sheet, index, unseen):
    book, cells = sheet.book, sheet.row(index)
    values = {column: value_of(cell, book.datemode) for column, cell in enumerate(cells, 1)}
    if not book.formatting_info:
        seen = unseen.take(index + 1, values, lambda _: PLAIN)
        return [seen.get(column) for column in values]

    def colour_of(number, usual):
        return WHITE if number == WINDOW else book.colour_map.get(number) or usual

    def look_of(column):
        style = book.xf_list[cells[column - 1].xf_index]
        font, ground = book.font_list[style.font_index], style.background
        colours = [colour_of(ground.pattern_colour_index, BLACK), colour_of(ground.background_colour_index, WHITE)]
        behind = {0: WHITE, 1: colours[0]}.get(ground.fill_pattern, even(colours))
        code = book.format_map[style.format_key].format_str
        return code, font.height / 20, colour_of(font.colour_index, BLACK), behind

    for column, value in values.items():
        runs = sheet.rich_text_runlist_map.get((index, column - 1))
        if runs and isinstance(value, str):
            ends = [*(start for start, _ in runs[1:]), len(value)]
            fonts = [book.font_list[font] for _, font in runs]
            values[column] = value[: runs[0][0]] + "".join(
                marked(value[start:end], font.height / 20, blends(WHITE, colour_of(font.colour_index, BLACK)))
                for (start, _), end, font in zip(runs, ends, fonts)
            )
    unseen.enter(index + 1)
    seen = unseen.take(index + 1, values, look_of)
    return [seen.get(column) for column in values]


def value_of(cell, datemode):
    import xlrd

    if cell.ctype == xlrd.XL_CELL_DATE:
        try:
            date = xlrd.xldate.xldate_as_datetime(cell.value, datemode)
        except (ValueError, OverflowError):
            return cell.value
        # Days are counted from there; what is less than one is a time.
        return date.time() if cell.value < 1 else date
    if cell.ctype == xlrd.XL_CELL_BOOLEAN:
        return bool(cell.value)
    if cell.ctype == xlrd.XL_CELL_ERROR:
        return xlrd.error_text_from_code.get(cell.value, "#N/A")
    if cell.ctype == xlrd.XL_CELL_NUMBER and cell.value.is_integer():
        return int(cell.value)
    return cell.value or None


def sheet_text(title, rows, notes, unseen):
    """Its name, a line for each row, and the notes on its cells; behind them what nobody sees."""
    lines = unseen.titled(title)
    for row in rows:
        line = csv_line(row).rstrip(",")
        if line or lines[-1]:
            lines.append(line)
    for place, text in notes:
        if text.strip():
            (unseen.lines if unseen.hold(place) else lines).append(f"Note on {place}: {' '.join(text.split())}")
    return "\n".join([*lines, *unseen.told()])


def csv_line(row):
    return ",".join(map(csv_cell, row))


def csv_cell(value):
    if value is None:
        return ""
    if isinstance(value, datetime.datetime):
        # Programs that reckon with days and parts of days miss the full second by a little.
        value = (value + datetime.timedelta(milliseconds=500)).replace(microsecond=0)
        text = value.date().isoformat() if value.time() == datetime.time() else value.isoformat(" ", "minutes")
    elif isinstance(value, datetime.time):
        text = value.isoformat("minutes" if value.second == 0 else "seconds")
    else:
        text = str(value)
    return '"' + text.replace('"', '""') + '"' if re.search(r'[",\n]', text) else text

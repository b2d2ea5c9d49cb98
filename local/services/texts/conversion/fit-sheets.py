"""Writes a copy of a workbook whose rows are printed whole: `fit-sheets.py BOOK TARGET`.

Left to itself an office program cuts the columns that have no room on the paper off to later pages, so that amounts stand
apart from what they are for.
"""

import os
import re
import sys
import zipfile

sys.path.append(os.path.join(os.path.dirname(os.path.abspath(__file__)), "../office-files"))
from office_archive import Archive  # noqa: E402

BOOK = "xl/workbook.xml"
# Smaller letters than those of so wide a row can't be read. What is wider goes on on the next page.
MAX_POINTS = 1100
POINTS_OF_CHAR, USUAL_CHARS = 5.25, 9.14
MARGINS = b'<%bpageMargins left="0.25" right="0.25" top="0.75" bottom="0.75" header="0.3" footer="0.3"/>'
ROOT = re.compile(rb"<(\w+:)?worksheet\b[^>]*>")
# An empty cell is there for its colour, which may go on for thousands of columns.
FILLED = re.compile(rb'<(?:\w+:)?c\s[^>]*?\br=["\']([A-Z]+)\d+["\'](?:[^>]*[^>/])?>(?!</)')
ATTRIBUTE = re.compile(rb"""([\w:]+)\s*=\s*(["'])(.*?)\2""", re.S)


def attributes(tag):
    return {name: value for name, _, value in ATTRIBUTE.findall(tag)}


def column_number(letters):
    number = 0
    for letter in letters:
        number = number * 26 + letter - 64
    return number


def width_of(head, cells):
    """In points, as far as there are cells."""
    last = max(map(column_number, {cell[1] for cell in FILLED.finditer(cells)}), default=0)
    usual = re.search(rb"defaultColWidth=[\"']([\d.]+)", head)
    chars = last * float(usual[1] if usual else USUAL_CHARS)
    usual = chars / max(last, 1)
    for tag in re.findall(rb"<(?:\w+:)?col\s[^>]*>", head):
        column = attributes(tag)
        count = min(int(column[b"max"]), last) - int(column[b"min"]) + 1
        width = 0 if column.get(b"hidden") in (b"1", b"true") else float(column.get(b"width", usual))
        chars += max(count, 0) * (width - usual)
    return chars * POINTS_OF_CHAR


def fit(sheet):
    """The sheet with its own page settings but for the scale, and over how many pages a row goes."""
    root = ROOT.search(sheet)
    start, end = sheet.find(b"sheetData"), sheet.rfind(b"sheetData")
    if not root or start < 0:
        return sheet, 1
    prefix = root[1] or b""
    head, cells, tail = sheet[root.end() : start], sheet[start:end], sheet[end:]
    pages = max(1, -int(-width_of(head, cells) // MAX_POINTS))

    def without(name, part):
        name = prefix + name
        return re.sub(rb"<%b\b[^>]*/>|<%b\b.*?</%b>" % (name, name, name), b"", part, flags=re.S)

    tail = without(b"colBreaks", without(b"customSheetViews", tail))
    setup = re.search(rb"<%bpageSetup\b[^>]*>" % prefix, tail)
    chosen = attributes(setup[0]) if setup else {}
    kept = {name: chosen[name] for name in (b"paperSize", b"orientation") if name in chosen}
    kept |= {b"fitToWidth": b"%d" % pages, b"fitToHeight": b"0", b"pageOrder": b"overThenDown"}
    written = b"<%bpageSetup %b/>" % (prefix, b" ".join(b'%b="%b"' % pair for pair in kept.items()))
    end = b"</%bworksheet>" % prefix
    tail = without(b"pageMargins", without(b"pageSetup", tail)).replace(end, MARGINS % prefix + written + end)
    fits = b'<%bsheetPr><%bpageSetUpPr fitToPage="1"/></%bsheetPr>' % (prefix, prefix, prefix)
    return sheet[: root.end()] + fits + without(b"sheetPr", head) + cells + tail, pages


def with_first_columns(book, wide):
    """Repeats the first column where a row goes on on another page, unless somebody chose what is repeated."""
    if not wide or b"_xlnm.Print_Titles" in book:
        return book
    prefix = re.search(rb"</(\w+:)?sheets>", book)[1] or b""
    names = b"".join(
        b'<%bdefinedName name="_xlnm.Print_Titles" localSheetId="%d">\'%b\'!$A:$A</%bdefinedName>'
        % (prefix, place, name.replace(b"'", b"''").replace(b"&apos;", b"&apos;&apos;"), prefix)
        for place, name in wide
    )
    end = b"</%bdefinedNames>" % prefix
    if end in book:
        return book.replace(end, names + end)
    return book.replace(b"</%bsheets>" % prefix, b"</%bsheets><%bdefinedNames>%b%b" % (prefix, prefix, names, end))


source, target = sys.argv[1:]
archive = Archive(source)
changed = {}
if BOOK in archive.names:
    book, related, wide = archive.read(BOOK), archive.related(BOOK), []
    for place, tag in enumerate(re.findall(rb"<(?:\w+:)?sheet\s[^>]*>", book)):
        sheet = attributes(tag)
        link = next((value.decode() for name, value in sheet.items() if name.endswith(b":id")), None)
        kind, part = related.get(link, ("", ""))
        if kind == "worksheet":
            changed[part], pages = fit(archive.read(part))
            if pages > 1:
                wide.append((place, sheet[b"name"]))
    changed[BOOK] = with_first_columns(book, wide)
with zipfile.ZipFile(target, "w", zipfile.ZIP_DEFLATED) as copy:
    for part in archive.zip.infolist():
        copy.writestr(part, changed.get(part.filename) or archive.zip.read(part))

"""Writes a copy of a workbook whose rows and numbers are printed whole: `fit-sheets.py BOOK TARGET`.

Left to itself an office program cuts the columns that have no room on the paper off to later pages, so that amounts stand
apart from what they are for. Of an amount or date that is wider than its column it shows only ###, and nobody can widen
the columns of a printed page.
"""

import os
import re
import sys
import zipfile

sys.path.append(os.path.join(os.path.dirname(os.path.abspath(__file__)), "../office-files"))
from office_archive import Archive  # noqa: E402

BOOK, STYLES = "xl/workbook.xml", "xl/styles.xml"
# Smaller letters than those of so wide a row can't be read. What is wider goes on on the next page.
MAX_POINTS = 1100
POINTS_OF_CHAR, USUAL_CHARS = 5.25, 9.14
MARGINS = b'<%bpageMargins left="0.25" right="0.25" top="0.75" bottom="0.75" header="0.3" footer="0.3"/>'
ROOT = re.compile(rb"<(\w+:)?worksheet\b[^>]*>")
# An empty cell is there for its colour, which may go on for thousands of columns.
FILLED = re.compile(rb'<(?:\w+:)?c\s[^>]*?\br=["\']([A-Z]+)\d+["\'](?:[^>]*[^>/])?>(?!</)')
FULL_CELL = re.compile(rb"<(?:\w+:)?c\s[^>]*(?<!/)>")
WORDS = re.compile(rb"""\st=["'](?!n["'])""")
STYLE = re.compile(rb"""\ss=["'](\d+)""")
ATTRIBUTE = re.compile(rb"""([\w:]+)\s*=\s*(["'])(.*?)\2""", re.S)


def attributes(tag):
    return {name: value for name, _, value in ATTRIBUTE.findall(tag)}


def written(attributes):
    return b" ".join(b'%b="%b"' % pair for pair in attributes.items())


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


def with_shrinking(styles):
    """The styles, each a second time with letters that grow smaller where a column is narrow, and how many there were."""
    listed = re.search(rb"<(\w+:)?cellXfs\b[^>]*>(.*?)</(?:\w+:)?cellXfs>", styles, re.S)
    if not listed:
        return styles, 0
    prefix = listed[1] or b""
    looks = re.findall(rb"<%bxf\b(?:[^>]*/>|.*?</%bxf>)" % (prefix, prefix), listed[2], re.S)
    shrinking = []
    for look in looks:
        tag, _, inside = look.partition(b">")
        aligned = re.search(rb"<%balignment\b[^>]*>" % prefix, inside)
        # Words that go on in a new line don't shrink.
        alignment = {**(attributes(aligned[0]) if aligned else {}), b"wrapText": b"0", b"shrinkToFit": b"1"}
        tag = written({**attributes(tag), b"applyAlignment": b"1"})
        shrinking.append(b"<%bxf %b><%balignment %b/></%bxf>" % (prefix, tag, prefix, written(alignment), prefix))
    every = b"<%bcellXfs>%b</%bcellXfs>" % (prefix, b"".join(looks + shrinking), prefix)
    return styles[: listed.start()] + every + styles[listed.end() :], len(looks)


def with_whole_numbers(sheet, styles):
    """The sheet with the shrinking styles for its numbers. Words may reach into the next column, and stay as they are."""

    def restyled(cell):
        tag = cell[0]
        if WORDS.search(tag):
            return tag
        style = STYLE.search(tag)
        if not style:
            return b'%b s="%d">' % (tag[:-1], styles)
        return b"%b%d%b" % (tag[: style.start(1)], int(style[1]) + styles, tag[style.end(1) :])

    return FULL_CELL.sub(restyled, sheet) if styles else sheet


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
    setup = b"<%bpageSetup %b/>" % (prefix, written(kept))
    end = b"</%bworksheet>" % prefix
    tail = without(b"pageMargins", without(b"pageSetup", tail)).replace(end, MARGINS % prefix + setup + end)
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
    book, related, wide, styles = archive.read(BOOK), archive.related(BOOK), [], 0
    if STYLES in archive.names:
        changed[STYLES], styles = with_shrinking(archive.read(STYLES))
    for place, tag in enumerate(re.findall(rb"<(?:\w+:)?sheet\s[^>]*>", book)):
        sheet = attributes(tag)
        link = next((value.decode() for name, value in sheet.items() if name.endswith(b":id")), None)
        kind, part = related.get(link, ("", ""))
        if kind == "worksheet":
            changed[part], pages = fit(with_whole_numbers(archive.read(part), styles))
            if pages > 1:
                wide.append((place, sheet[b"name"]))
    changed[BOOK] = with_first_columns(book, wide)
with zipfile.ZipFile(target, "w", zipfile.ZIP_DEFLATED) as copy:
    for part in archive.zip.infolist():
        copy.writestr(part, changed.get(part.filename) or archive.zip.read(part))

"""Builds an Excel workbook from a specification: make_xlsx.py SPECIFICATION.json OUTPUT.xlsx"""
import datetime
import hashlib
import json
import math
import os
import re
import sys

from openpyxl import Workbook
from openpyxl.styles import Alignment, Border, Font, PatternFill, Side
from openpyxl.utils import get_column_letter

sys.path.insert(0, os.path.join(os.path.dirname(os.path.abspath(__file__)), "..", "docx"))
from inline import OWN_FOLDER  # noqa: E402
from page import OVER_EDITS, SpecError  # noqa: E402
from saved_edits import record_of  # noqa: E402

FORMATS = {
    "text": "@",
    "number": "#,##0",
    "money": '"$"#,##0.00;[Red]-"$"#,##0.00',
    "percent": "0.0%",
    "date": "mmm d, yyyy",
}
NOT_XML = re.compile("[^\\t\\n\\r\\u0020-\\ud7ff\\ue000-\\ufffd\\U00010000-\\U0010ffff]")
WIDEST = 60
LINE = 15
FACE = {"name": "Calibri", "size": 11}
GREY = Side(style="thin", color="A6A6A6")


def build(spec):
    if not spec.get("sheets"):
        raise SpecError('The specification needs "sheets".')
    workbook = Workbook()
    workbook.remove(workbook.active)
    for sheet in spec["sheets"]:
        add_sheet(workbook, sheet)
    return workbook


def cleaned(value):
    """Without what no workbook may hold, such as the page break in a text copied from a PDF, and without our folders."""
    if isinstance(value, dict):
        return {key: cleaned(item) for key, item in value.items()}
    if isinstance(value, list):
        return [cleaned(item) for item in value]
    return OWN_FOLDER.sub("", NOT_XML.sub("", value)) if isinstance(value, str) else value


def add_sheet(workbook, spec):
    name, columns = spec["name"], spec["columns"]
    if len(name) > 31 or re.search(r"[\[\]:*?/\\]", name):
        raise SpecError(f"{name}: a sheet's name has at most 31 characters and none of [ ] : * ? / \\.")
    sheet = workbook.create_sheet(name)
    top = 1
    if title := spec.get("title"):
        sheet.cell(1, 1, title).font = Font(name=FACE["name"], bold=True, size=14)
        if byline := spec.get("byline"):
            sheet.cell(2, 1, byline).font = Font(**FACE, color="595959")
        top = 4 if byline else 3
    for number, column in enumerate(columns, 1):
        cell = sheet.cell(top, number, column["header"])
        cell.font, cell.fill = Font(**FACE, bold=True), PatternFill("solid", fgColor="F2F2F2")
        cell.border = Border(bottom=GREY)
        cell.alignment = alignment(column, "bottom")
    for offset, values in enumerate(spec["rows"], 1):
        if len(values) != len(columns):
            raise SpecError(f"{name}, row {offset}: {len(values)} values for {len(columns)} columns.")
        for number, (column, value) in enumerate(zip(columns, values), 1):
            fill(sheet.cell(top + offset, number), column, value, columns, f"{name}, row {offset}")
    last = top + len(spec["rows"])
    add_totals(sheet, columns, top + 1, last)
    for number, note in enumerate(spec.get("notes", [])):
        sheet.cell(last + 3 + number, 1, note).font = Font(**FACE, italic=True, color="595959")
    lay_out(sheet, columns, spec["rows"], top, last)


def is_figure(column):
    return column.get("format", "text") in ("number", "money", "percent")


def alignment(column, vertical):
    """Words keep their distance from the figures of the column before."""
    if is_figure(column):
        return Alignment(horizontal="right", vertical=vertical, wrap_text=vertical == "bottom")
    return Alignment(horizontal="left", vertical=vertical, wrap_text=True, indent=1)


def fill(cell, column, value, columns, place):
    kind = column.get("format", "text")
    if kind not in FORMATS:
        raise SpecError(f"{column['header']}: format is one of {', '.join(FORMATS)}.")
    if formula := column.get("formula"):
        cell.value = in_row(formula, columns, cell.row)
    elif kind == "date" and value:
        try:
            cell.value = datetime.date.fromisoformat(value)
        except ValueError:
            raise SpecError(f"{place}: {value!r} is no date of the form YYYY-MM-DD.")
    elif is_figure(column) and isinstance(value, str):
        raise SpecError(f"{place}: {column['header']} holds the text {value!r} instead of a number.")
    else:
        cell.value = value
        # Text from a document that begins with "=" is no formula.
        if isinstance(value, str):
            cell.data_type = "s"
    cell.alignment = alignment(column, "top")


def in_row(formula, columns, row):
    letters = {column["header"]: get_column_letter(number) for number, column in enumerate(columns, 1)}

    def place(match):
        if match[1] not in letters:
            raise SpecError(f"formula {formula}: there is no column {match[1]!r}.")
        return f"{letters[match[1]]}{row}"

    return re.sub(r"\{([^}]+)\}", place, formula)


def add_totals(sheet, columns, first, last):
    if last < first or not any(column.get("total") for column in columns):
        return
    for number, column in enumerate(columns, 1):
        cell = sheet.cell(last + 1, number)
        cell.font, cell.border = Font(**FACE, bold=True), Border(top=GREY)
        if column.get("total"):
            letter = get_column_letter(number)
            cell.value = f"=SUM({letter}{first}:{letter}{last})"
        elif number == 1:
            cell.value, cell.alignment = "Total", alignment(column, "top")


def number_style(column, values):
    """All figures of a column have as many decimals as the longest of them."""
    kind = column.get("format", "text")
    if kind != "number":
        return FORMATS[kind]
    decimals = [len(str(value).partition(".")[2]) for value in values if isinstance(value, float) and value % 1]
    longest = min(max(decimals, default=0), 6) or (2 if column.get("formula") else 0)
    return FORMATS[kind] + f".{'0' * longest}" * (longest > 0)


def shown(column, value):
    if value is None:
        return ""
    return f"${value:,.2f}" if is_figure(column) else str(value)


def lines_of(text, width):
    return sum(max(1, math.ceil(len(line) / width)) for line in text.split("\n"))


def lay_out(sheet, columns, rows, top, last):
    heights = [1] * len(rows)
    for number, column in enumerate(columns, 1):
        values = [row[number - 1] for row in rows]
        style = number_style(column, values)
        for line in range(top + 1, last + 2):
            sheet.cell(line, number).number_format = style
        texts = [shown(column, value) for value in values]
        if is_figure(column):
            texts.append(shown(column, sum(value or 0 for value in values)))
        room = 18 if column.get("formula") else 14 if is_figure(column) or column.get("format") == "date" else 10
        width = min(WIDEST, max(room, *(len(text) + 3 for text in [column["header"], *texts])))
        sheet.column_dimensions[get_column_letter(number)].width = width
        heights = [max(height, lines_of(text, width * 1.1)) for height, text in zip(heights, texts)]
    # Not every program makes room for a wrapped text by itself.
    for line, height in enumerate(heights, top + 1):
        if height > 1:
            sheet.row_dimensions[line].height = height * LINE
    sheet.freeze_panes = sheet.cell(top + 1, 1)
    sheet.auto_filter.ref = f"A{top}:{get_column_letter(len(columns))}{last}"
    sheet.print_title_rows = f"{top}:{top}"
    sheet.page_setup.orientation = "landscape"
    sheet.page_setup.fitToWidth, sheet.page_setup.fitToHeight = 1, 0
    sheet.sheet_properties.pageSetUpPr.fitToPage = True
    sheet.oddFooter.center.text = "Page &P of &N"


def digest(path):
    with open(path, "rb") as file:
        return hashlib.sha256(file.read()).hexdigest()


def refuse_to_undo(path):
    """Colors, widths, notes and formulas that people have put into a workbook stand in no specification."""
    if OVER_EDITS in sys.argv or not os.path.exists(path):
        return
    if os.path.exists(record_of(path)):
        with open(record_of(path), encoding="utf-8") as file:
            if json.load(file) == digest(path):
                return
    raise SpecError(
        f"Nothing was written: {path} isn't as this builder left it, and built anew it would lose what people have done"
        " in it. Change only the cells in question, in a short program with openpyxl: load_workbook, change, save to the"
        f" same path. Add {OVER_EDITS} only where the attorney has asked for a new workbook."
    )


def main(arguments):
    if len(arguments) != 2 or not arguments[1].lower().endswith(".xlsx"):
        raise SpecError(__doc__)
    with open(arguments[0], encoding="utf-8") as file:
        spec = cleaned(json.load(file))
    workbook = build(spec)
    output = arguments[1]
    refuse_to_undo(output)
    os.makedirs(os.path.dirname(output) or ".", exist_ok=True)
    workbook.save(output + ".part")
    os.replace(output + ".part", output)
    os.makedirs(os.path.dirname(record_of(output)), exist_ok=True)
    with open(record_of(output), "w", encoding="utf-8") as file:
        json.dump(digest(output), file)
    counts = ", ".join(f"{sheet['name']} {len(sheet['rows'])} rows" for sheet in spec["sheets"])
    print(f"Wrote {output}: {counts}.")


if __name__ == "__main__":
    try:
        main([argument for argument in sys.argv[1:] if argument != OVER_EDITS])
    except KeyError as error:
        sys.exit(f"{error} is missing.")
    except (SpecError, json.JSONDecodeError, OSError) as error:
        sys.exit(str(error))

"""Reads workbooks that Excel saved before 2007."""

from layout import sheet_text
from problem import Problem


def open_xls(path, _):
    import xlrd

    try:
        # What the library remarks on belongs to nobody's output.
        book = xlrd.open_workbook(path, logfile=open("/dev/null", "w"), ragged_rows=True)
    except xlrd.XLRDError as problem:
        raise Problem("password_locked" if "encrypted" in str(problem) else "unreadable") from problem
    pages = []
    for sheet in book.sheets():
        rows = ([value_of(cell, book.datemode) for cell in sheet.row(index)] for index in range(sheet.nrows))
        notes = [(xlrd.cellname(*place), note.text) for place, note in sorted(sheet.cell_note_map.items())]
        pages.append(sheet_text(sheet.name, rows, notes))
    return {"pages": pages}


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

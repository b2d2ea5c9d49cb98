"""A workbook that no office program has calculated yet has only its formulas to show."""


def show_formulas_without_values():
    from openpyxl.worksheet._reader import FORMULA_TAG, WorkSheetParser

    parse_cell = WorkSheetParser.parse_cell

    def parse_with_formula(parser, element):
        cell = parse_cell(parser, element)
        if cell["value"] is None and (formula := element.findtext(FORMULA_TAG)):
            cell["value"] = f"={formula}"
        return cell

    WorkSheetParser.parse_cell = parse_with_formula

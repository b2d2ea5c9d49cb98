/** Takes the marks around the cells of a workbook's text away, which would pass for quotation marks. */

const MARKED_CELL = /(^|,)"((?:[^"]|"")*)"(?=,|$)/gm;

export const withoutCellMarks = (text: string): string =>
  text.replace(MARKED_CELL, (_, before: string, cell: string) => before + cell.replaceAll('""', '"'));

/** Reads the text of a document in the jail. */
import { extname } from "node:path";
import IN_EXCEL_PY from "../../../shared/documents/hidden_in_excel.py?raw";
import IN_PDF_PY from "../../../shared/documents/hidden_in_pdf.py?raw";
import IN_WORD_PY from "../../../shared/documents/hidden_in_word.py?raw";
import FORMULAS_PY from "../../../shared/documents/uncalculated_formulas.py?raw";
import WORD_NUMBERS_PY from "../../../shared/documents/word_numbers.py?raw";
import extract from "./read-document.py?raw";

const NEEDED: Record<string, string[]> = {
  ".pdf": [IN_PDF_PY],
  ".docx": [WORD_NUMBERS_PY, IN_WORD_PY],
  ".xlsx": [FORMULAS_PY, IN_EXCEL_PY],
};

/** Windows starts no program with a line of more than 32,000 characters: each has only what its kind of file needs. */
export const scriptFor = (path: string): string => [...(NEEDED[extname(path).toLowerCase()] ?? []), extract].join("\n");

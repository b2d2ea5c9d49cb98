/** Reads the text of a document in the jail. */

import IN_PDF_PY from "../../../shared/hidden_in_pdf.py?raw";
import IN_WORD_PY from "../../../shared/hidden_in_word.py?raw";
import FORMULAS_PY from "../../../shared/uncalculated_formulas.py?raw";
import WORD_NUMBERS_PY from "../../../shared/word_numbers.py?raw";
import extract from "./read-document.py?raw";

export const EXTRACT_PY = `${WORD_NUMBERS_PY}\n${FORMULAS_PY}\n${IN_PDF_PY}\n${IN_WORD_PY}\n${extract}`;

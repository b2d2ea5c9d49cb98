/** Reads the text of a document in the jail. */

import FORMULAS_PY from "../../../shared/uncalculated_formulas.py?raw";
import WORD_NUMBERS_PY from "../../../shared/word_numbers.py?raw";
import extract from "./read-document.py?raw";

export const EXTRACT_PY = `${WORD_NUMBERS_PY}\n${FORMULAS_PY}\n${extract}`;

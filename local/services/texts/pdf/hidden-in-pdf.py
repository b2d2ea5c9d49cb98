"""
Looks through a PDF for hidden words, from a page on: `hidden-in-pdf.py FILE PAGE`. Prints a line for each page, so that
it is known how far it came: `[page]`; `[page, words that are seen, words that aren't]`; `[page, false]` if it can't tell.
"""

import json
import os
import sys

import fitz

sys.dont_write_bytecode = True
sys.path.append(os.path.join(os.path.dirname(os.path.abspath(__file__)), "../../../../shared/documents"))

from hidden_in_pdf import UNSEEN_ON_PAGE, unseen_apart

fitz.TOOLS.mupdf_display_errors(False)
document = fitz.open(sys.argv[1], filetype="pdf")
for number in range(int(sys.argv[2]), document.page_count):
    try:
        found = unseen_apart(document[number])
    except (RuntimeError, ValueError):
        found = False
    told = [found[0], f"{UNSEEN_ON_PAGE}\n{found[1]}"] if found else [False] if found is False else []
    print(json.dumps([number, *told]), flush=True)

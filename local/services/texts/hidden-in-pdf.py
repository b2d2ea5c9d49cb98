"""Prints `[page, words that are seen, words that aren't]` for each page of a PDF that has hidden words, line by line."""

import json
import os
import sys

import fitz

sys.dont_write_bytecode = True
sys.path.append(os.path.join(os.path.dirname(os.path.abspath(__file__)), "../../../shared"))

from hidden_in_pdf import UNSEEN_ON_PAGE, unseen_apart

fitz.TOOLS.mupdf_display_errors(False)
for page in fitz.open(sys.argv[1], filetype="pdf"):
    if found := unseen_apart(page):
        seen, unseen = found
        print(json.dumps([page.number, seen, f"{UNSEEN_ON_PAGE}\n{unseen}"]), flush=True)

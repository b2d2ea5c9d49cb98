"""Builds a memorandum: make_memo.py SPECIFICATION.json OUTPUT.docx"""
import os
import sys

FOLDER = os.path.dirname(os.path.abspath(__file__))
sys.path[:0] = [os.path.join(FOLDER, "..", name) for name in ("docx",)]
from make_docx import main  # noqa: E402
from page import run_program  # noqa: E402

if __name__ == "__main__":
    run_program(main)

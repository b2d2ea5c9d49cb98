"""Builds a motion and its companion papers: make_motion.py SPECIFICATION.json"""
import os
import sys

FOLDER = os.path.dirname(os.path.abspath(__file__))
sys.path[:0] = [os.path.join(FOLDER, "..", name) for name in ("court-filing", "docx")]
from make_filing import main  # noqa: E402
from page import run_program  # noqa: E402

if __name__ == "__main__":
    run_program(main)

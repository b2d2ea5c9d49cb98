"""Saves a locked PDF without its lock. Exits with 3 when it isn't locked and with 4 when the password is wrong."""

import json
import sys

import fitz

# The password comes by standard input: everybody on the machine can read the arguments of a program.
request = json.load(sys.stdin)
document = fitz.open(request["source"], filetype="pdf")
if not document.needs_pass:
    sys.exit(3)
if not document.authenticate(request["password"]):
    sys.exit(4)
document.save(request["target"], encryption=fitz.PDF_ENCRYPT_NONE)

"""Joins, takes out, turns and numbers pages: edit_pdf.py SPECIFICATION.json OUTPUT.pdf"""
import json
import os
import sys

sys.path.insert(0, os.path.join(os.path.dirname(os.path.abspath(__file__)), "..", "evidence-packet"))
import fitz  # noqa: E402
from assemble_packet import (  # noqa: E402
    PRODUCER,
    ManifestError,
    save,
    stamp,
    take_pages,
    tell_comments,
)


def build(spec):
    if not spec.get("parts"):
        raise ManifestError('The specification needs "parts".')
    result = fitz.open()
    for part in spec["parts"]:
        take_pages(result, part)
    stamped = stamp(result, range(result.page_count), spec["bates"]) if spec.get("bates") else None
    # Its pages are the sources' own, as in a packet.
    result.set_metadata({"title": spec.get("title", ""), "producer": PRODUCER})
    return result, stamped


def main(arguments):
    if len(arguments) != 2 or not arguments[1].lower().endswith(".pdf"):
        raise ManifestError(__doc__)
    with open(arguments[0], encoding="utf-8") as file:
        result, stamped = build(json.load(file))
    save(result, arguments[1])
    numbers = f", stamped {stamped[0]} to {stamped[1]}" if stamped else ""
    print(f"Wrote {arguments[1]}: {result.page_count} pages{numbers}.")
    tell_comments(result)


if __name__ == "__main__":
    try:
        main(sys.argv[1:])
    except KeyError as error:
        sys.exit(f"{error} is missing.")
    except (ManifestError, json.JSONDecodeError, OSError, RuntimeError) as error:
        sys.exit(str(error))

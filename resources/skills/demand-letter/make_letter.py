"""Builds a letter from a specification: make_letter.py SPECIFICATION.json OUTPUT.docx"""
import os
import sys

sys.path.insert(0, os.path.join(os.path.dirname(os.path.abspath(__file__)), "..", "docx"))
from make_docx import banner, build, count_words, read_spec, save  # noqa: E402
from page import SpecError, run_program, workspace  # noqa: E402

FIRM_LETTERHEAD = ".tolvo/letterhead/letterhead.docx"
OPENING = ("sender", "date", "delivery", "recipient", "re", "salutation")
CLOSING = ("closing", "signer", "initials", "enclosures", "cc")


def to_document(letter):
    """The letter as a specification for the Word builder."""
    if unknown := sorted(set(letter) - {*OPENING, *CLOSING, "banner", "letterhead", "blocks", "footnotes"}):
        raise SpecError(f"Unknown: {', '.join(unknown)}.")
    if absent := [key for key in ("date", "recipient", "blocks", "signer") if not letter.get(key)]:
        raise SpecError(f"The letter has no {' and no '.join(absent)}.")
    blocks = [
        *banner(letter.get("banner")),
        {"type": "letter_opening", **{key: letter[key] for key in OPENING if key in letter}},
        *letter["blocks"],
        {"type": "letter_closing", **{key: letter[key] for key in CLOSING if key in letter}},
    ]
    document = {"blocks": blocks, "footnotes": letter.get("footnotes", {})}
    if letterhead := letter.get("letterhead"):
        if letter.get("sender"):
            raise SpecError("sender: the letterhead carries the sender. Leave it out of the letter.")
        known = {
            "[Recipient Name]": letter["recipient"][0],
            "[Month D, YYYY]": letter["date"],
            "[Attorney Name]": letter["signer"][0],
        }
        return {**document, "letterhead": {**letterhead, "values": {**known, **letterhead.get("values", {})}}}
    if "letterhead" not in letter and os.path.exists(os.path.join(workspace(), FIRM_LETTERHEAD)):
        raise SpecError(
            f'letterhead: the firm has one, and its letters go out on it: {{"template": "{FIRM_LETTERHEAD}"}}. '
            "Only a personal letter sets it to null."
        )
    return {**document, "continuation": [letter["recipient"][0], letter["date"]]}


def main(arguments):
    if len(arguments) != 2:
        raise SpecError(__doc__)
    source, output = arguments
    letter = read_spec(source)
    save(output, build(to_document(letter)))
    print(f"Wrote {output} ({count_words(letter):,} words).")


if __name__ == "__main__":
    run_program(main)

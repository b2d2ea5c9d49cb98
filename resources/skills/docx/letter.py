"""How a letter begins and ends. Its sender stands in the letterhead, or above the date when there is none."""
import re

from inline import bold, plain
from word import indent, paragraph, run, spacing, tab

LINE = "LetterLine"
ROOM_TO_SIGN = [""] * 3
SHORT_LINE = 60
LABEL = re.compile(r"([^\t\n]{1,16})\t")


def opening(body, block):
    for number, text in enumerate(block.get("sender", [])):
        body.add(paragraph(body.text(bold(text) if number == 0 else text), LINE))
    after = spacing(24 if block.get("sender") else 12, 18)
    body.add(paragraph(body.text(block["date"]), LINE, space=after))
    for text in block.get("delivery", []):
        body.add(paragraph(body.text(bold(text)), LINE))
    if block.get("delivery"):
        body.add(paragraph("", LINE))
    for text in block["recipient"]:
        body.add(paragraph(body.text(text), LINE))
    if subject := block.get("re"):
        lines = [subject] if isinstance(subject, str) else subject
        for number, text in enumerate(lines):
            first = number == 0
            content = run("Re:", ("bold",)) + run("\t") if first else run("\t")
            room = spacing(14 if first else 0, 0)
            body.add(
                paragraph(content + body.text(bold(text)), LINE, tabs=tab(0.5), space=room, place=indent(0.5, -0.5))
            )
    body.add(paragraph(body.text(block.get("salutation", "To whom it may concern:")), LINE, space=spacing(14, 8)))


def closing(body, block):
    """Stays on one page, down to the last copy."""
    body.keep_last()
    # One paragraph: some programs part two that belong together when a table stands on the page.
    lines = [block.get("closing", "Sincerely,"), *ROOM_TO_SIGN, *block["signer"]]
    body.add(paragraph(body.text("\n".join(lines)), LINE, whole=True, space=spacing(8, 0)))
    if initials := block.get("initials"):
        body.keep_last()
        body.add(paragraph(body.text(initials), LINE, space=spacing(14)))
    for label, width, entries in (("Enclosures:", 1, block.get("enclosures")), ("cc:", 0.5, block.get("cc"))):
        for number, text in enumerate(entries or []):
            body.keep_last()
            content = run(label if number == 0 else "") + run("\t") + body.text(text)
            room = spacing(14 if number == 0 else 0, 0)
            body.add(paragraph(content, LINE, tabs=tab(width), space=room, place=indent(width, -width)))


def lines(body, block):
    """What an edited letter has in place of the two above: lines that stand together, such as an address."""
    if block.get("ends"):
        body.keep_last()
    text, place, stops = block["text"], "", ""
    if label := LABEL.match(text):
        width = 0.5 if len(plain(label[1])) < 5 else 1
        text, place, stops = text.replace("\n\t", "\n"), indent(width, -width), tab(width)
    # Below a letterhead the date has more room.
    above = 0 if body.parts or "\n" in text else 12
    body.add(paragraph(body.text(text), LINE, whole=True, tabs=stops, space=spacing(above, 14), place=place))


def as_paragraphs(block):
    """The beginning and end of a letter as people edit them: a paragraph for all lines that stand together."""
    if block["type"] == "letter_lines":
        return [{"type": "paragraph", "text": block["text"]}]
    if block["type"] == "letter_opening":
        name, *address = block.get("sender") or [""]
        subject = block.get("re") or []
        texts = [
            "\n".join([bold(name), *address]),
            block["date"],
            "\n".join(map(bold, block.get("delivery", []))),
            "\n".join(block["recipient"]),
            labelled(bold("Re:"), map(bold, [subject] if isinstance(subject, str) else subject)),
            block.get("salutation", "To whom it may concern:"),
        ]
    elif block["type"] == "letter_closing":
        texts = [
            "\n".join([block.get("closing", "Sincerely,"), *ROOM_TO_SIGN, *block["signer"]]),
            block.get("initials"),
            labelled("Enclosures:", block.get("enclosures") or []),
            labelled("cc:", block.get("cc") or []),
        ]
    else:
        return [block]
    return [{"type": "paragraph", "text": text} for text in texts if text]


def labelled(label, entries):
    text = "\n\t".join(entries)
    return f"{label}\t{text}" if text else ""


def with_lines(blocks):
    """Finds the letter's own lines among its edited paragraphs: they are set closer than its text."""
    begins, ends = True, False
    for block in blocks:
        if block["type"] != "paragraph" or block.get("align"):
            begins = begins and block["type"] == "paragraph"
            yield block
            continue
        text = block["text"]
        is_short = all(len(plain(line)) < SHORT_LINE for line in text.split("\n"))
        ends = ends or "\n" * len(ROOM_TO_SIGN) in text
        is_line = ends or LABEL.match(text) or (is_short and "\n" in text)
        # The salutation belongs to the text.
        begins = begins and bool(is_line or (is_short and not text.endswith((":", ","))))
        yield {"type": "letter_lines", "text": text, "ends": ends} if is_line or begins else block

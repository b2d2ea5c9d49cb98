"""How a letter begins and ends. Its sender stands in the letterhead, or above the date when there is none."""
from inline import bold
from word import indent, paragraph, run, spacing, tab

LINE = "LetterLine"
ROOM_TO_SIGN = [""] * 3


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

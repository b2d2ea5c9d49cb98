"""What stands at the edges of pages and beside the text, and signs that are pictures of a typeface."""

import re

from hidden_in_word import UNSEEN

# Boxes and ticks that people take from a typeface of pictures, by their codes there.
PICTURED = {0x6F: "☐", 0x71: "☐", 0x72: "☐", 0xA8: "☐", 0x78: "☒", 0xFD: "☒", 0xFE: "☑", 0xFB: "✗", 0xFC: "✓"}


def symbol(code):
    return PICTURED.get(code - 0xF000, "") if 0xF000 <= code < 0xF100 else chr(code)


MARGINS = "Headers and footers"
PAGE_NUMBER = re.compile(r"page|of|\d+|[ivxl]+", re.I)


def distinct_lines(texts, pages):
    """What stands at the head and foot of pages and not on them, once. Their numbers say nothing."""
    lines, known = ([line.strip() for text in some for line in re.split(r"[\n\f]", text)] for some in (texts, pages))
    new = (line for line in lines if not all(map(PAGE_NUMBER.fullmatch, re.findall(r"\w+", line))))
    return "\n".join(line for line in dict.fromkeys(new) if line not in known)


def with_parts(parts):
    """The paper's own text, under no title, and behind it what stands beside it, and what nobody sees."""
    parts = {title: re.sub("[\uf000-\uf0ff]", lambda sign: symbol(ord(sign[0])), text) for title, text in parts.items()}
    pages, unseen = parts.pop("").split("\f"), parts.pop(UNSEEN, "")
    for title, text in parts.items():
        text = distinct_lines([text], pages) if title == MARGINS else text.replace("\f", "\n").strip()
        if text:
            pages.append(f"{title}\n{text}")
    if lines := [line.strip() for line in re.split(r"[\n\f]", unseen) if line.strip()]:
        pages.append("\n".join([UNSEEN, *lines]))
    return {"pages": pages}

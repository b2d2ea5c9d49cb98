"""Lays an e-mail out as a PDF: `print-mail.py TARGET`. Its text comes by standard input: headers, an empty line, words."""

import html
import sys

import fitz

MARGIN = 64
STYLE = """
body { font-family: sans-serif; font-size: 10.5px; line-height: 1.45; color: #181c22; }
p { margin: 0 0 3px 0; }
.subject { font-size: 15px; font-weight: bold; margin: 0 0 10px 0; }
.label { color: #5b6472; }
hr { margin: 10px 0; }
"""

head, _, body = sys.stdin.read().partition("\n\n")
headers = [line.partition(": ")[::2] for line in head.split("\n") if ": " in line]
subject = next((value for name, value in headers if name == "Subject"), "")
rows = [
    f'<p><span class="label">{html.escape(name)}:</span> {html.escape(value)}</p>'
    for name, value in headers
    if name != "Subject"
]
# An empty paragraph takes no room.
lines = [f"<p>{html.escape(line) or '&#160;'}</p>" for line in body.split("\n")]
page = f'<p class="subject">{html.escape(subject)}</p>{"".join(rows)}<hr/>{"".join(lines)}'

story = fitz.Story(html=page, user_css=STYLE)
writer = fitz.DocumentWriter(sys.argv[1])
paper = fitz.paper_rect("letter")
more = True
while more:
    device = writer.begin_page(paper)
    more, _ = story.place(paper + (MARGIN, MARGIN, -MARGIN, -MARGIN))
    story.draw(device)
    writer.end_page()
writer.close()

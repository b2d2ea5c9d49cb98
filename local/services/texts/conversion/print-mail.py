"""Lays an e-mail out as a PDF: `print-mail.py TARGET`. Its text comes by standard input: headers, an empty line, words."""

import html
import io
import sys

import fitz
from PIL import ImageCms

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
printed = io.BytesIO()
writer = fitz.DocumentWriter(printed)
paper = fitz.paper_rect("letter")
more = True
while more:
    device = writer.begin_page(paper)
    more, _ = story.place(paper + (MARGIN, MARGIN, -MARGIN, -MARGIN))
    story.draw(device)
    writer.end_page()
writer.close()

# A copy is also what a lawyer files as PDF/A: it says so, and which colors its numbers mean.
COLORS = "sRGB IEC61966-2.1"
CLAIM = """<?xpacket begin="\ufeff" id="W5M0MpCehiHzreSzNTczkc9d"?>
<x:xmpmeta xmlns:x="adobe:ns:meta/"><rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#">
<rdf:Description rdf:about="" xmlns:pdfaid="http://www.aiim.org/pdfa/ns/id/">
<pdfaid:part>2</pdfaid:part><pdfaid:conformance>B</pdfaid:conformance>
</rdf:Description></rdf:RDF></x:xmpmeta>
<?xpacket end="w"?>"""
paper = fitz.open("pdf", printed.getvalue())
colors = paper.get_new_xref()
paper.update_object(colors, "<</N 3>>")
paper.update_stream(colors, ImageCms.ImageCmsProfile(ImageCms.createProfile("sRGB")).tobytes(), new=True)
intent = f"/Type/OutputIntent/S/GTS_PDFA1/OutputConditionIdentifier({COLORS})/DestOutputProfile {colors} 0 R"
paper.xref_set_key(paper.pdf_catalog(), "OutputIntents", f"[<<{intent}>>]")
paper.set_xml_metadata(CLAIM)
paper.save(sys.argv[1])

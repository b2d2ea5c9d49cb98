"""Sets the papers of the example firm: papers/FOLDER/NAME.pdf.txt becomes files/FOLDER/NAME.pdf.

Run it with `/usr/bin/python3 local/services/seed/make-papers.py` after a change of a text; the files are committed.

In a text, paragraphs are parted by empty lines. "#" begins a title, "#-" a centred line, "##" a heading, "|" a line
that stands by itself, "| a | b |" a row of a table, "%% 41" a page of numbered lines, and "---" ends the page.
"""

from pathlib import Path
from xml.sax.saxutils import escape

from docx import Document
from docx.enum.text import WD_ALIGN_PARAGRAPH, WD_BREAK
from docx.shared import Pt
from openpyxl import Workbook
from openpyxl.styles import Font
from reportlab.lib.pagesizes import letter
from reportlab.lib.styles import ParagraphStyle
from reportlab.lib.units import inch
from reportlab.platypus import PageBreak, Paragraph, Preformatted, SimpleDocTemplate, Spacer, Table, TableStyle

HERE = Path(__file__).parent


def blocks(text):
    """Yields (kind, content) for each part of a text, in order."""
    for part in text.strip().split("\n\n"):
        lines = part.split("\n")
        while lines:
            line = lines[0]
            if line == "---":
                yield "break", None
            elif line.startswith("%% "):
                yield "numbered", lines
                break
            elif line.startswith("## "):
                yield "heading", line[3:]
            elif line.startswith("#- "):
                yield "centred", line[3:]
            elif line.startswith("# "):
                yield "title", line[2:]
            elif line.startswith("| "):
                rows = [row for row in lines if row.startswith("| ")]
                yield "table", [[cell.strip() for cell in row.strip()[1:-1].split("|")] for row in rows]
                lines = lines[len(rows) :]
                continue
            elif line.startswith("|"):
                single = [each[1:] for each in lines if each.startswith("|")]
                yield "lines", single
                lines = lines[len(single) :]
                continue
            else:
                yield "text", " ".join(lines)
                break
            lines = lines[1:]


def make_pdf(text, path):
    base = ParagraphStyle("base", fontName="Times-Roman", fontSize=11.5, leading=15.5, spaceAfter=8)
    centred = ParagraphStyle("centred", base, alignment=1)
    title = ParagraphStyle("title", centred, fontName="Times-Bold", fontSize=14, leading=18, spaceBefore=10)
    heading = ParagraphStyle("heading", base, fontName="Times-Bold", spaceBefore=8, keepWithNext=1)
    story = []
    for kind, content in blocks(text):
        if kind == "break":
            story.append(PageBreak())
        elif kind == "numbered":
            page, *lines = content
            numbered = [f"{number:>2}    {line}" for number, line in enumerate(lines, 1)]
            style = ParagraphStyle("mono", base, fontName="Courier", leading=22)
            story += [Paragraph(f"Page {page[3:]}", centred), Preformatted("\n".join(numbered), style)]
        elif kind == "table":
            widths = [6.5 * inch / len(content[0])] * len(content[0])
            rows = [[Paragraph(escape(cell), base) for cell in row] for row in content]
            rule = TableStyle([("LINEBELOW", (0, 0), (-1, -1), 0.4, "#888888"), ("VALIGN", (0, 0), (-1, -1), "TOP")])
            story += [Table(rows, widths, style=rule), Spacer(1, 8)]
        elif kind == "lines":
            story.append(Paragraph("<br/>".join(escape(line).replace("  ", "&nbsp; ") for line in content), base))
        else:
            style = {"title": title, "centred": centred, "heading": heading}.get(kind, base)
            story.append(Paragraph(escape(content), style))
    number = lambda canvas, doc: canvas.drawCentredString(letter[0] / 2, 0.6 * inch, str(doc.page))
    SimpleDocTemplate(str(path), pagesize=letter, invariant=1, title=path.stem, margins=inch).build(
        story, onFirstPage=number, onLaterPages=number
    )


def make_docx(text, path):
    document = Document()
    document.styles["Normal"].font.name = "Times New Roman"
    document.styles["Normal"].font.size = Pt(12)
    for kind, content in blocks(text):
        if kind == "break":
            document.add_paragraph().add_run().add_break(WD_BREAK.PAGE)
        elif kind == "table":
            table = document.add_table(rows=0, cols=len(content[0]), style="Table Grid")
            for row in content:
                for cell, words in zip(table.add_row().cells, row):
                    cell.text = words
            document.add_paragraph()
        elif kind == "lines":
            document.add_paragraph("\n".join(content))
        else:
            paragraph = document.add_paragraph()
            paragraph.add_run(content).bold = kind in ("title", "heading")
            if kind in ("title", "centred"):
                paragraph.alignment = WD_ALIGN_PARAGRAPH.CENTER
    document.save(path)


def make_ledger(path):
    """What the bakery paid each month, as its owner keeps it."""
    book = Workbook()
    sheet = book.active
    sheet.title = "Rent 2026"
    sheet.append(["Month", "Base rent", "Operating costs", "Patio", "Paid on", "Note"])
    months = "January February March April May June July August September October November December".split()
    for number, month in enumerate(months, 1):
        rent = 9779.91 if number < 7 else 10073.30
        patio = 425 if 4 <= number <= 10 else 0
        note = {1: "Corner of the kitchen closed from January 12", 9: "Plus $1,612.60 for 2025, under reservation"}
        sheet.append([month, rent, 640, patio, f"2026-{number:02}-01", note.get(number, "")])
    # Sums as numbers: a formula shows nothing until a spreadsheet program has opened the file once.
    sheet.append(["Total", *(round(sum(row[column].value for row in sheet["A2:F13"]), 2) for column in (1, 2, 3))])
    for cell in (*sheet[1], *sheet[14]):
        cell.font = Font(bold=True)
    for column, width in zip("ABCDEF", (12, 12, 16, 10, 12, 46)):
        sheet.column_dimensions[column].width = width
    book.save(path)


for source in sorted(HERE.glob("papers/*/*.txt")):
    target = HERE / "files" / source.parent.name / source.stem
    target.parent.mkdir(parents=True, exist_ok=True)
    text = source.read_text("utf8")
    if target.suffix == ".pdf":
        make_pdf(text, target)
    elif target.suffix == ".docx":
        make_docx(text, target)
    elif target.suffix == ".eml":
        target.write_bytes(text.replace("\n", "\r\n").encode())
    else:
        target.with_name(source.name).write_text(text, "utf8")
make_ledger(HERE / "files/hartwell/Rent ledger 2026.xlsx")

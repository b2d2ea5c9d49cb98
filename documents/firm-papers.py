"""
Writes contracts, briefs and letters as law firms have them: firm-papers.py FOLDER. Their clauses are counted by Word, and
they hold what editors like to lose: fields, bookmarks, links, tab stops, small capitals, shading, sections.
"""
import sys

from docx import Document
from docx.enum.section import WD_ORIENT, WD_SECTION
from docx.enum.text import WD_ALIGN_PARAGRAPH, WD_BREAK, WD_COLOR_INDEX, WD_TAB_ALIGNMENT, WD_TAB_LEADER
from docx.oxml import OxmlElement, parse_xml
from docx.oxml.ns import nsdecls, qn
from docx.shared import Inches, Pt, RGBColor

TEXT = (
    "The Supplier shall deliver the Goods to the Buyer's warehouse within thirty (30) days of each accepted order. ",
    'Any notice under this Agreement shall be "in writing" and is deemed given when received by the other party. ',
    "Neither party may assign its rights without the prior written consent of the other, which shall not be unreasonably withheld. ",
    "Title and risk of loss pass to the Buyer upon delivery, and not before the price has been paid in full. ",
    "The court held that a landlord who accepts rent with knowledge of a default waives the right to forfeit the lease. ",
    "Under § 2-207 of the Code, additional terms become part of the contract unless they materially alter it. ",
    "We enclose the executed copies for your files and ask that you return one countersigned original to this office. ",
)
FONTS = ("Times New Roman", "Garamond", "Book Antiqua", "Arial", "Calibri", "Century Schoolbook")


def words(count, start):
    return "".join(TEXT[(start + at) % len(TEXT)] for at in range(count)).strip()


def element(tag, **attributes):
    made = OxmlElement(tag)
    for name, value in attributes.items():
        made.set(qn("w:" + name), str(value))
    return made


def add_field(paragraph, instruction, result, simple=False):
    if simple:
        field = element("w:fldSimple", instr=f" {instruction} ")
        run = paragraph.add_run(result)._r
        paragraph._p.remove(run)
        field.append(run)
        paragraph._p.append(field)
        return
    for kind in ("begin", "code", "separate", "result", "end"):
        run = paragraph.add_run(result if kind == "result" else "")
        if kind == "code":
            code = element("w:instrText")
            code.set(qn("xml:space"), "preserve")
            code.text = f" {instruction} "
            run._r.append(code)
        elif kind != "result":
            run._r.append(element("w:fldChar", fldCharType=kind))


def add_link(paragraph, text, address):
    link = element("w:hyperlink")
    link.set(qn("r:id"), paragraph.part.relate_to(address, "http://schemas.openxmlformats.org/officeDocument/2006/relationships/hyperlink", True))
    run = paragraph.add_run(text)
    run.font.color.rgb = RGBColor(0x05, 0x63, 0xC1)
    run.font.underline = True
    paragraph._p.remove(run._r)
    link.append(run._r)
    paragraph._p.append(link)


def add_bookmark(paragraph, number, name):
    paragraph._p.insert(1 if paragraph._p.pPr is not None else 0, element("w:bookmarkStart", id=number, name=name))
    paragraph._p.append(element("w:bookmarkEnd", id=number))


def clause_list(document, form):
    """A list of several levels: "ARTICLE I", "1.1", "(a)", "(i)"."""
    levels = {
        0: [("upperRoman", "ARTICLE %1"), ("decimal", "%1.%2"), ("lowerLetter", "(%3)"), ("lowerRoman", "(%4)")],
        1: [("decimal", "%1."), ("lowerLetter", "(%2)"), ("lowerRoman", "(%3)"), ("upperLetter", "(%4)")],
        2: [("decimal", "Section %1."), ("decimal", "%1.%2"), ("decimal", "%1.%2.%3"), ("lowerLetter", "%4)")],
    }[form]
    numbering = document.part.numbering_part.element
    number = 900 + form
    made = "".join(
        f'<w:lvl w:ilvl="{at}"><w:start w:val="1"/><w:numFmt w:val="{kind}"/>{"<w:isLgl/>" if form == 0 and at == 1 else ""}'
        f'<w:suff w:val="tab"/><w:lvlText w:val="{text}"/><w:lvlJc w:val="left"/>'
        f'<w:pPr><w:ind w:left="{720 * max(at, 1)}" w:hanging="720"/></w:pPr></w:lvl>'
        for at, (kind, text) in enumerate(levels)
    )
    abstract = parse_xml(f'<w:abstractNum {nsdecls("w")} w:abstractNumId="{number}"><w:multiLevelType w:val="multilevel"/>{made}</w:abstractNum>')
    numbering.insert(0, abstract)
    numbering.append(parse_xml(f'<w:num {nsdecls("w")} w:numId="{number}"><w:abstractNumId w:val="{number}"/></w:num>'))
    return number


def clause(document, number, level, text, style=None):
    paragraph = document.add_paragraph(text, style)
    properties = paragraph._p.get_or_add_pPr()
    place = element("w:numPr")
    place.append(element("w:ilvl", val=level))
    place.append(element("w:numId", val=number))
    properties.append(place)
    # The schema wants it behind the style.
    properties.remove(place)
    properties.insert(1 if properties.pStyle is not None else 0, place)
    return paragraph


def set_usual(document, at):
    usual = document.styles["Normal"]
    usual.font.name = FONTS[at % len(FONTS)]
    usual.font.size = Pt((11, 12, 12, 10.5)[at % 4])
    usual.paragraph_format.space_after = Pt((6, 12, 0)[at % 3])
    if at % 4 == 1:
        usual.paragraph_format.alignment = WD_ALIGN_PARAGRAPH.JUSTIFY
    if at % 5 == 2:
        usual.paragraph_format.line_spacing = 2.0


def mixed(document, at):
    """A paragraph whose words look in many ways."""
    paragraph = document.add_paragraph()
    paragraph.add_run('The "')
    paragraph.add_run("Effective Date").bold = True
    paragraph.add_run('" is ')
    marked = paragraph.add_run("[DATE TO BE CONFIRMED]")
    marked.font.highlight_color = WD_COLOR_INDEX.YELLOW
    paragraph.add_run("; the party named ")
    hidden = paragraph.add_run("John Doe")
    hidden._r.get_or_add_rPr().append(element("w:shd", val="clear", color="auto", fill="000000"))
    hidden.font.color.rgb = RGBColor(0, 0, 0)
    paragraph.add_run(" and ")
    caps = paragraph.add_run("Marlow & Quint LLP")
    caps.font.small_caps = True
    paragraph.add_run(" agree, see ")
    add_link(paragraph, "the rules", "https://example.com/rules")
    paragraph.add_run(" and Section ")
    add_field(paragraph, f"REF _Ref{at} \\r \\h", "1.1")
    paragraph.add_run(" as of ")
    add_field(paragraph, 'DATE \\@ "MMMM d, yyyy"', "January 2, 2027", simple=at % 2 == 0)
    red = paragraph.add_run(" (draft).")
    red.font.color.rgb = RGBColor(0xC0, 0, 0)
    red.font.size = Pt(9)
    return paragraph


def table(document, at):
    made = document.add_table(rows=3, cols=3, style=("Table Grid", "Light List Accent 1", "Table Grid")[at % 3])
    for row, cells in enumerate((("Date", "Payment", "Amount"), ("May 3, 2025", "Deposit", "$1,200.00"), ("June 1, 2025", "Balance", "$8,800.00"))):
        for column, text in enumerate(cells):
            cell = made.cell(row, column)
            cell.text = text
            if row == 0:
                cell._tc.get_or_add_tcPr().append(element("w:shd", val="clear", color="auto", fill="D9E2F3"))
            if column == 2:
                cell.paragraphs[0].alignment = WD_ALIGN_PARAGRAPH.RIGHT
    document.add_paragraph()


def signatures(document):
    made = document.add_table(rows=1, cols=2)
    for cell, name in zip(made.rows[0].cells, ("HARBOR SUPPLY, INC.", "MERIDIAN FOODS CORPORATION")):
        cell.text = name
        for line in ("By: ______________________", "Name:", "Title:"):
            cell.add_paragraph(line)


def footer(document, text):
    paragraph = document.sections[0].footer.paragraphs[0]
    paragraph.text = text + "\tPage "
    add_field(paragraph, "PAGE", "1")


def contract(at):
    document = Document()
    set_usual(document, at)
    title = document.add_paragraph("SUPPLY AGREEMENT", "Title" if at % 2 else None)
    title.alignment = WD_ALIGN_PARAGRAPH.CENTER
    title.runs[0].bold = True
    number = clause_list(document, at % 3)
    mixed(document, at)
    for part in range(3):
        head = clause(document, number, 0, ("Definitions", "Delivery", "Remedies")[part], "Heading 1" if at % 2 else None)
        if part == 0:
            add_bookmark(head, 1, f"_Ref{at}")
        for sub in range(3):
            clause(document, number, 1, words(2 + sub, at + part + sub))
            if sub == 1:
                for item in range(3):
                    clause(document, number, 2, words(1, at + item))
        if part == 1:
            table(document, at)
    if at % 4 == 0:
        document.add_section(WD_SECTION.CONTINUOUS)
    document.add_paragraph().add_run().add_break(WD_BREAK.PAGE)
    document.add_paragraph("IN WITNESS WHEREOF, the parties have signed this Agreement.")
    signatures(document)
    if at % 3 == 0:
        footer(document, "Supply Agreement")
    return document


def letter(at):
    document = Document()
    set_usual(document, at)
    head = document.add_paragraph("January 2, 2027")
    head.paragraph_format.space_after = Pt(24)
    for line in ("Peter Vance", "Vance & Loomis LLP", "12 Harbor Street", "Boston, MA 02110"):
        document.add_paragraph(line).paragraph_format.space_after = Pt(0)
    subject = document.add_paragraph()
    subject.paragraph_format.tab_stops.add_tab_stop(Inches(0.5))
    subject.paragraph_format.left_indent = Inches(1)
    subject.paragraph_format.first_line_indent = Inches(-0.5)
    subject.add_run("Re:\tHarbor Supply v. Meridian Foods").bold = True
    document.add_paragraph("Dear Mr. Vance:")
    for part in range(3):
        document.add_paragraph(words(3, at + part)).paragraph_format.first_line_indent = Inches(0.5)
    mixed(document, at)
    for item in range(3):
        document.add_paragraph(words(1, at + item), "List Bullet" if at % 2 else "List Number")
    document.add_paragraph(words(2, at + 5)).paragraph_format.keep_with_next = True
    closing = document.add_paragraph("Sincerely,")
    closing.paragraph_format.left_indent = Inches(3.25)
    closing.runs[0].add_break()
    closing.add_run("\nAda Marlow")
    document.add_paragraph("cc:\tElena Alvarez")
    if at % 2:
        document.sections[0].header.paragraphs[0].text = "MARLOW & QUINT LLP"
    return document


def brief(at):
    document = Document()
    set_usual(document, at)
    document.add_heading("MEMORANDUM OF LAW", 1).alignment = WD_ALIGN_PARAGRAPH.CENTER
    for label, value in (("TO", "File"), ("FROM", "Ada Marlow"), ("RE", "Waiver of forfeiture")):
        line = document.add_paragraph(f"{label}:\t{value}")
        line.paragraph_format.tab_stops.add_tab_stop(Inches(1))
        line.paragraph_format.space_after = Pt(0)
    rule = document.add_paragraph()
    borders = element("w:pBdr")
    borders.append(element("w:bottom", val="single", sz="8", space="1", color="auto"))
    rule._p.get_or_add_pPr().append(borders)
    for part, name in enumerate(("INTRODUCTION", "FACTS", "ARGUMENT")):
        document.add_heading(name, 1)
        for at_line in range(2):
            document.add_paragraph(words(4, at + part + at_line)).paragraph_format.line_spacing = 2.0
        if part == 2:
            document.add_heading("The landlord waived the default", 2)
            quote = document.add_paragraph(words(2, at + 4))
            quote.paragraph_format.left_indent = quote.paragraph_format.right_indent = Inches(1)
            cite = document.add_paragraph()
            cite.add_run("See ").italic = True
            cite.add_run("Harlow v. Ostrava").italic = True
            cite.add_run(", 412 F.3d 19, 24 (2d Cir. 2005); 42 U.S.C. § 2000e")
            cite.runs[-1]._r.append(element("w:noBreakHyphen"))
            cite.add_run("2(a).")
            mixed(document, at)
    heads = document.add_paragraph()
    heads.paragraph_format.tab_stops.add_tab_stop(Inches(6), WD_TAB_ALIGNMENT.RIGHT, WD_TAB_LEADER.DOTS)
    heads.add_run("Exhibit A, the lease\t4")
    control = parse_xml(
        f'<w:sdt {nsdecls("w")}><w:sdtPr><w:id w:val="{77 + at}"/><w:text/></w:sdtPr><w:sdtContent><w:r><w:t>Boston</w:t></w:r></w:sdtContent></w:sdt>'
    )
    signed = document.add_paragraph("Signed at ")
    signed._p.append(control)
    signed.add_run(" on the date below.")
    if at % 3 == 1:
        section = document.add_section(WD_SECTION.NEW_PAGE)
        document.add_paragraph("EXHIBIT A").alignment = WD_ALIGN_PARAGRAPH.CENTER
        document.add_paragraph(words(3, at))
        del section
    if at % 7 == 6:
        document.sections[0].orientation = WD_ORIENT.PORTRAIT
        footer(document, "Memorandum")
    return document


def add_text_box(document):
    """Papers with these are refused."""
    box = f'<w:pict {nsdecls("w")} xmlns:v="urn:schemas-microsoft-com:vml"><v:shape style="width:100pt;height:20pt"><v:textbox><w:txbxContent><w:p><w:r><w:t>CONFIDENTIAL</w:t></w:r></w:p></w:txbxContent></v:textbox></v:shape></w:pict>'
    document.paragraphs[2].add_run()._r.append(parse_xml(box))


def main(folder):
    for kind in (contract, letter, brief):
        for at in range(18):
            document = kind(at)
            if at == 17:
                add_text_box(document)
            document.save(f"{folder}/{kind.__name__}-{at}.docx")


if __name__ == "__main__":
    main(sys.argv[1])

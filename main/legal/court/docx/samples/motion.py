"""Writes a motion as programs write them: python-docx's own styles, a caption table, links, fields, tracked changes."""
import sys

from docx import Document
from docx.oxml import parse_xml
from docx.oxml.ns import nsdecls
from docx.shared import Inches, Pt

document = Document()
section = document.sections[0]
section.page_width, section.page_height = Inches(8.27), Inches(11.69)
section.left_margin = section.right_margin = Inches(0.75)
document.add_paragraph("IN THE UNITED STATES DISTRICT COURT FOR THE SOUTHERN DISTRICT OF FLORIDA")
table = document.add_table(rows=1, cols=2)
table.cell(0, 0).text = "ACME HOLDINGS, INC., Plaintiff,\nv.\nJANE DOE, Defendant."
table.cell(0, 1).text = "Case No. 1:26-cv-01234"
document.add_heading("Defendant's Motion to Dismiss", 0)
document.add_heading("Argument", 1)
paragraph = document.add_paragraph("The complaint fails to state a claim. ")
paragraph.add_run("See Fed. R. Civ. P. 12(b)(6).").italic = True
small = paragraph.add_run(" Small & bold.")
small.bold, small.font.size, small.font.name = True, Pt(9), "Arial"


def add(xml):
    paragraph._p.append(parse_xml(xml.replace(">", f" {nsdecls('w')}>", 1)))


add('<w:bookmarkStart w:id="7" w:name="claim"/>'.replace("/>", "></w:bookmarkStart>"))
add('<w:hyperlink w:anchor="claim"><w:r><w:t>A link</w:t></w:r></w:hyperlink>')
add('<w:bookmarkEnd w:id="7"></w:bookmarkEnd>')
add('<w:ins w:id="1" w:author="A" w:date="2026-09-30T00:00:00Z"><w:r><w:t>new words</w:t></w:r></w:ins>')
add('<w:del w:id="2" w:author="A" w:date="2026-09-30T00:00:00Z"><w:r><w:delText>old words</w:delText></w:r></w:del>')
add('<w:fldSimple w:instr=" REF claim "><w:r><w:t>a field</w:t></w:r></w:fldSimple>')
for number in range(int(sys.argv[2])):
    document.add_paragraph(f"{number}. The defendant moves to dismiss, and says why in this paragraph. " * 4)
document.save(sys.argv[1])

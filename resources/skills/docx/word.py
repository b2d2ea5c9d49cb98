"""Writes the elements of a Word document."""
import re
from xml.sax.saxutils import escape, unescape

import inline
from page import twips


def attribute(text):
    return escape(str(text), {'"': "&quot;"})


def text_xml(text):
    """Tabs and line breaks are elements of their own in Word."""
    pieces, word = [], []

    def flush():
        if word:
            pieces.append(f'<w:t xml:space="preserve">{escape("".join(word))}</w:t>')
            word.clear()

    for character in text:
        if character in "\t\n":
            flush()
            pieces.append("<w:tab/>" if character == "\t" else "<w:br/>")
        elif character >= " ":
            word.append(character)
    flush()
    return "".join(pieces)


MARK_XML = {"bold": "<w:b/>", "italic": "<w:i/>", "strikethrough": "<w:strike/>"}


def run(text, marks=(), properties=""):
    if not text:
        return ""
    own = "".join(xml for mark, xml in MARK_XML.items() if mark in marks) + properties
    own += '<w:u w:val="single"/>' if "underline" in marks else ""
    return f"<w:r>{f'<w:rPr>{own}</w:rPr>' if own else ''}{text_xml(text)}</w:r>"


def field(instruction, shown="", properties=""):
    """A value that Word works out itself, such as a page number."""
    own = f"<w:rPr>{properties}</w:rPr>" if properties else ""
    parts = [
        '<w:fldChar w:fldCharType="begin"/>',
        f'<w:instrText xml:space="preserve"> {escape(instruction)} </w:instrText>',
        '<w:fldChar w:fldCharType="separate"/>',
        text_xml(shown),
        '<w:fldChar w:fldCharType="end"/>',
    ]
    return "".join(f"<w:r>{own}{part}</w:r>" for part in parts)


def spacing(before=None, after=None, line=None):
    """Space above and below in points, line height in lines."""
    values = [
        ("before", before and round(before * 20) if before else before),
        ("after", round(after * 20) if after else after),
        ("line", round(line * 240) if line else None),
        ("lineRule", "auto" if line else None),
    ]
    written = "".join(f' w:{name}="{value}"' for name, value in values if value is not None)
    return f"<w:spacing{written}/>" if written else ""


def indent(left=0, first=0, right=0):
    """Inches; a negative first line hangs out to the left."""
    kind = "firstLine" if first >= 0 else "hanging"
    return f'<w:ind w:left="{twips(left)}" w:right="{twips(right)}" w:{kind}="{abs(twips(first))}"/>'


def paragraph(
    content,
    style=None,
    *,
    keep=False,
    whole=False,
    breaks=False,
    tabs="",
    number="",
    space="",
    place="",
    align=None,
    outline=None,
):
    """Word wants the properties of a paragraph in exactly this order."""
    properties = [
        f'<w:pStyle w:val="{style}"/>' if style else "",
        "<w:keepNext/>" if keep else "",
        "<w:keepLines/>" if whole else "",
        "<w:pageBreakBefore/>" if breaks else "",
        number,
        f"<w:tabs>{tabs}</w:tabs>" if tabs else "",
        space,
        place,
        f'<w:jc w:val="{align}"/>' if align else "",
        f'<w:outlineLvl w:val="{outline}"/>' if outline is not None else "",
    ]
    written = "".join(properties)
    return f"<w:p>{f'<w:pPr>{written}</w:pPr>' if written else ''}{content}</w:p>"


def tab(inches, kind="left", leader=None):
    dots = f' w:leader="{leader}"' if leader else ""
    return f'<w:tab w:val="{kind}"{dots} w:pos="{twips(inches)}"/>'


def cell(content, width, borders="", shade="", align="top", span=1):
    parts = [
        f'<w:tcW w:w="{width}" w:type="dxa"/>',
        f'<w:gridSpan w:val="{span}"/>' if span > 1 else "",
        f"<w:tcBorders>{borders}</w:tcBorders>" if borders else "",
        f'<w:shd w:val="clear" w:color="auto" w:fill="{shade}"/>' if shade else "",
        f'<w:vAlign w:val="{align}"/>' if align != "top" else "",
    ]
    return f"<w:tc><w:tcPr>{''.join(parts)}</w:tcPr>{content}</w:tc>"


def row(cells, header=False):
    properties = f"<w:trPr><w:cantSplit/>{'<w:tblHeader/>' if header else ''}</w:trPr>"
    return f"<w:tr>{properties}{''.join(cells)}</w:tr>"


def table(rows, widths, borders="", padding=108):
    """Widths in twips. The last paragraph of a cell ends it, so a cell always holds one."""
    grid = "".join(f'<w:gridCol w:w="{width}"/>' for width in widths)
    sides = "".join(f'<w:{side} w:w="{padding}" w:type="dxa"/>' for side in ("left", "right"))
    properties = (
        f'<w:tblW w:w="{sum(widths)}" w:type="dxa"/>'
        + (f"<w:tblBorders>{borders}</w:tblBorders>" if borders else "")
        + f'<w:tblLayout w:type="fixed"/><w:tblCellMar>{sides}</w:tblCellMar>'
    )
    return f"<w:tbl><w:tblPr>{properties}</w:tblPr><w:tblGrid>{grid}</w:tblGrid>{''.join(rows)}</w:tbl>"


def border(side, size=4, color="auto", space=0):
    return f'<w:{side} w:val="single" w:sz="{size}" w:space="{space}" w:color="{color}"/>'


def letters(xml):
    """All that is written in it, without spaces."""
    return "".join(unescape("".join(re.findall(r"<w:t(?: [^>]*)?>([^<]*)</w:t>", xml))).split())


def marked(text):
    """A text with its markup, where no footnote can stand."""
    return "".join(run(characters, marks) for characters, marks in inline.parse(text or ""))

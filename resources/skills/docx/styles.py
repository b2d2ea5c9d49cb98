"""The styles of a paper. Whoever edits it in Word changes a style once, not every paragraph."""
from word import attribute, indent, spacing, tab

WORD = 'xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"'
GREY = "595959"
FIRST_LINE = 0.5


def styles_xml(page):
    rows = court_styles(page) if page.court else house_styles(page)
    return (
        f'<w:styles {WORD}><w:docDefaults><w:rPrDefault><w:rPr>{face(page)}{size(page.size)}<w:lang w:val="en-US"/>'
        f"</w:rPr></w:rPrDefault><w:pPrDefault/></w:docDefaults>{''.join(rows + common_styles(page))}</w:styles>"
    )


def court_styles(page):
    """Everything in the size of the text: courts measure captions, headings and page numbers as well."""
    body = spacing(0, 0, page.line)
    heading = spacing(6, 12, page.spacing("heading"))
    return [
        style("Normal", "Normal", None, body, face(page) + size(page.size)),
        style("BodyText", "Body Text", "Normal", indent(first=FIRST_LINE)),
        *(
            style(
                f"Heading{level}",
                f"heading {level}",
                "Normal",
                "<w:keepNext/><w:keepLines/>"
                + (spacing(0, 12, page.spacing("heading")) if level == 1 else heading)
                + ('<w:jc w:val="center"/>' if level <= 2 else "")
                + f'<w:outlineLvl w:val="{level - 1}"/>',
                "<w:b/>",
                "BodyText",
            )
            for level in range(1, 7)
        ),
        style("Quote", "Quote", "Normal", spacing(0, page.size, page.spacing("quote")) + indent(1, 0, 1)),
        style("TableText", "Table Text", "Normal", spacing(2, 2, 1)),
        style("Footer", "footer", "Normal", spacing(0, 0, 1) + '<w:jc w:val="center"/>'),
    ]


def house_styles(page):
    body = spacing(0, 8, page.line)
    headings = [(13, "<w:b/>", 16, 6), (12, "<w:b/>", 12, 4), (12, "<w:b/><w:i/>", 10, 4)] + [(12, "<w:i/>", 8, 4)] * 3
    return [
        style("Normal", "Normal", None, body, face(page) + size(page.size)),
        style("BodyText", "Body Text", "Normal", ""),
        style("Title", "Title", "Normal", "<w:keepNext/>" + spacing(0, 2, 1), "<w:b/>" + size(16), "Byline"),
        style("Banner", "Banner", "Normal", spacing(0, 10, 1), "<w:b/><w:caps/>" + letterspacing(0.5) + size(9.5)),
        style("Byline", "Byline", "Normal", spacing(0, 14, 1), f'<w:color w:val="{GREY}"/>' + size(10.5), "BodyText"),
        style("HeaderLine", "Header Line", "Normal", tabs(tab(1)) + spacing(0, 4, 1) + indent(1, -1)),
        *(
            style(
                f"Heading{level}",
                f"heading {level}",
                "Normal",
                f'<w:keepNext/><w:keepLines/>{spacing(before, after, 1)}<w:outlineLvl w:val="{level - 1}"/>',
                marks + size(points),
                "BodyText",
            )
            for level, (points, marks, before, after) in enumerate(headings, 1)
        ),
        style("Quote", "Quote", "Normal", spacing(0, 8, 1) + indent(0.5, 0, 0.5)),
        style("TableText", "Table Text", "Normal", spacing(3, 3, 1), size(10)),
        style("LetterLine", "Letter Line", "Normal", spacing(0, 0, 1)),
        style("Footer", "footer", "Normal", spacing(0, 0, 1), f'<w:color w:val="{GREY}"/>' + size(9)),
        style("Header", "header", "Normal", spacing(0, 0, 1), size(11)),
    ]


def common_styles(page):
    def lines(kind):
        return spacing(0, 0, page.spacing(kind))

    notes = size(page.size if page.court else 10)
    entry = spacing(0, 6, page.spacing("heading"))
    contents = [
        style(f"TOC{level}", f"toc {level}", "Normal", entry + indent(0.3 * level, -0.3, 0.5))
        for level in range(1, 5)
    ]
    return [
        style("TolvoCaption", "Court Caption", "Normal", lines("caption")),
        style("TolvoSignature", "Signature Block", "Normal", lines("signature")),
        style("TolvoCertificateOfService", "Certificate of Service", "Normal", lines("certificateOfService")),
        style("TolvoServiceList", "Service List", "Normal", lines("serviceList")),
        style("CourtFirstPageSpace", "First Page Space", "Normal", ""),
        style("ListBullet", "List Bullet", "Normal", spacing(0, 0 if page.court else 4, page.line)),
        style("ListNumber", "List Number", "Normal", spacing(0, 0 if page.court else 4, page.line)),
        style("FootnoteText", "footnote text", "Normal", spacing(0, 4, page.spacing("footnote")), notes),
        style(
            "FootnoteReference", "footnote reference", None, "", '<w:vertAlign w:val="superscript"/>', kind="character"
        ),
        style("TableofAuthorities", "table of authorities", "Normal", entry + indent(0.3, -0.3, 0.5)),
        *contents,
    ]


def style(name_id, name, based_on, paragraph="", text="", following=None, kind="paragraph"):
    default = ' w:default="1"' if name_id == "Normal" else ""
    parts = [
        f'<w:name w:val="{name}"/>',
        f'<w:basedOn w:val="{based_on}"/>' if based_on else "",
        f'<w:next w:val="{following}"/>' if following else "",
        "<w:qFormat/>",
        f"<w:pPr>{paragraph}</w:pPr>" if paragraph else "",
        f"<w:rPr>{text}</w:rPr>" if text else "",
    ]
    return f'<w:style w:type="{kind}"{default} w:styleId="{name_id}">{"".join(parts)}</w:style>'


def face(page):
    name = attribute(page.font)
    return f'<w:rFonts w:ascii="{name}" w:hAnsi="{name}" w:eastAsia="{name}" w:cs="{name}"/>'


def size(points):
    return f'<w:sz w:val="{round(points * 2)}"/><w:szCs w:val="{round(points * 2)}"/>'


def letterspacing(points):
    return f'<w:spacing w:val="{round(points * 20)}"/>'


def tabs(stops):
    return f"<w:tabs>{stops}</w:tabs>"

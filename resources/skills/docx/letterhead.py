"""Puts a letter on the firm's letterhead, a Word file whose headers and footers carry the firm's identity."""
import re
import zipfile
from xml.etree import ElementTree
from xml.sax.saxutils import escape

from package import DOCUMENT, WORD_TYPE, Package
from page import SpecError, section_xml
from styles import WORD, styles_xml

PLACEHOLDERS = (
    *("[Recipient Name]", "[Month D, YYYY]", "[Matter Name]"),
    *("[Case No. / File No.]", "[Attorney Name]", "[Client Name]"),
)


def read_letterhead(path):
    try:
        with zipfile.ZipFile(path) as archive:
            package = Package({name: archive.read(name) for name in archive.namelist() if not name.endswith("/")})
    except FileNotFoundError:
        raise SpecError(f"letterhead: there is no file {path}. Without a letterhead, leave it out and give `sender`.")
    except (zipfile.BadZipFile, KeyError, ElementTree.ParseError):
        raise SpecError(f"letterhead: {path} is no Word document that can be read.")
    if DOCUMENT not in package.parts:
        raise SpecError(f"letterhead: {path} holds no Word text.")
    return package


def on_letterhead(package, spec, page, body, content):
    """The letterhead keeps its page, headers, footers and typeface; only the text is new."""
    styles = package.part_of("styles", "word/styles.xml")
    own_styles, renamed = own_letter_styles(package.text(styles) or f"<w:styles {WORD}></w:styles>", page)
    package.write(styles, own_styles, "styles", f"{WORD_TYPE}.styles+xml")

    def restyled(xml):
        return re.sub(r'(<w:[pr]Style w:val=")(\w+)"', lambda match: f'{match[1]}{renamed[match[2]]}"', xml)

    start = re.search(r"<w:document[^>]*>", package.text(DOCUMENT))[0]
    section = letterhead_section(package) or section_xml(page, "", False)
    package.write(
        DOCUMENT,
        f"{start}<w:body>{restyled(content)}{section}</w:body></w:document>",
        content_type=f"{WORD_TYPE}.document.main+xml",
    )
    if body.used_notes:
        notes = package.part_of("footnotes", "word/footnotes.xml")
        package.write(notes, restyled(package.text(notes)))
    values = {name: escape(str(value)) for name, value in (spec["letterhead"].get("values") or {}).items()}
    for link in package.links:
        if link[1] in ("header", "footer"):
            name = package.target(link)
            filled = fill_placeholders(package.text(name), values)
            # A paper that is built on its own earlier file stands on no form.
            if (wanted := open_placeholders(filled)) and not spec["letterhead"].get("is_filled"):
                raise SpecError(f"letterhead.values: the letterhead asks for {', '.join(wanted)}.")
            package.write(name, filled)
    return package


def own_letter_styles(template, page):
    """Our styles beside the letterhead's, under names of their own, so that neither changes the other."""
    default = re.search(r'<w:style [^>]*w:default="1"[^>]*>', template)
    base = (
        re.search(r'w:styleId="([^"]+)"', default[0])[1] if default and 'w:type="paragraph"' in default[0] else "Normal"
    )
    ours = re.findall(r"<w:style .*?</w:style>", styles_xml(page))
    # Those of an earlier build, where a paper is built on its own file.
    template = re.sub(r'<w:style [^>]*w:styleId="Tolvo\w+".*?</w:style>', "", template, flags=re.S)
    renamed = {re.search(r'w:styleId="(\w+)"', style)[1]: None for style in ours}
    renamed = {name: base if name == "Normal" else f"Tolvo{name.removeprefix('Tolvo')}" for name in renamed}
    added = []
    for style in ours:
        if 'w:styleId="Normal"' in style:
            continue
        style = re.sub(
            r'(w:styleId|<w:basedOn w:val|<w:next w:val)="(\w+)"',
            lambda match: f'{match[1]}="{renamed[match[2]]}"',
            style,
        )
        added.append(re.sub(r'<w:name w:val="', '<w:name w:val="Tolvo ', style))
    end = template.rindex("</w:styles>")
    return template[:end] + "".join(added) + template[end:], renamed


def letterhead_section(package):
    """The section that names the headers; a model letter may have further ones behind it."""
    sections = re.findall(r"<w:sectPr[ >].*?</w:sectPr>", package.text(DOCUMENT), flags=re.S)
    named = [section for section in sections if "Reference" in section]
    return next(iter(named or sections), "")


def take_margins(page, section):
    width = re.search(r'<w:pgSz [^>]*w:w="(\d+)"', section)
    sides = {side: re.search(rf'<w:pgMar [^>]*w:{side}="(\d+)"', section) for side in page.margins}
    page.margins = {side: int(found[1]) / 1440 if found else page.margins[side] for side, found in sides.items()}
    if width:
        page.width = int(width[1])


def fill_placeholders(xml, values):
    """Word may have cut a placeholder into several pieces of text; the first one takes the value."""
    return re.sub(r"<w:p[ >].*?</w:p>", lambda match: fill_paragraph(match[0], values), xml, flags=re.S)


def fill_paragraph(xml, values):
    piece = re.compile(r"(<w:t(?: [^>]*)?>)([^<]*)(</w:t>)")
    for placeholder, value in values.items():
        # A name that is still open may stand there as its own placeholder.
        while placeholder not in value and placeholder in (text := "".join(match[2] for match in piece.finditer(xml))):
            start = text.index(placeholder)
            end, position, edits = start + len(placeholder), 0, []
            for match in piece.finditer(xml):
                first, last = position, position + len(match[2])
                position = last
                if last <= start or first >= end:
                    continue
                kept = (
                    match[2][: max(0, start - first)]
                    + (value if first <= start else "")
                    + match[2][max(0, end - first) :]
                )
                edits.append((match.span(2), kept))
            for (begin, finish), kept in reversed(edits):
                xml = xml[:begin] + kept + xml[finish:]
    return xml


def open_placeholders(xml):
    texts = (re.findall(r"<w:t(?: [^>]*)?>([^<]*)</w:t>", paragraph) for paragraph in xml.split("</w:p>"))
    lines = ["".join(pieces) for pieces in texts]
    return [name for name in PLACEHOLDERS if any(name in line for line in lines)]

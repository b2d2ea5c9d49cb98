"""Builds a Word document from a specification: make_docx.py SPECIFICATION.json OUTPUT.docx"""
import datetime
import io
import json
import os
import sys
import zipfile
from xml.sax.saxutils import escape

import inline
from blocks import FOOTNOTE, Body, finish, write_blocks, write_title
from letterhead import letterhead_section, on_letterhead, read_letterhead, take_margins
from numbering import numbering_xml
from package import DOCUMENT, OFFICE, WORD_TYPE, Package
from page import SpecError, read_page, run_program, section_xml, twips
from saved_edits import refuse_to_undo, remember
from structure import STRUCTURE, structure_xml
from styles import WORD, styles_xml
from word import field, paragraph, run, tab

PROPERTIES = "docProps/core.xml"
LINKS = f'xmlns:r="{OFFICE}"'
KEYS = {
    *("court_format", "font", "font_size", "line_spacing", "wordLimit", "paper", "orientation"),
    *("title_block", "blocks", "footnotes", "letterhead", "footer_title", "continuation"),
}


def build(spec):
    """The bytes of the document."""
    check_keys(spec)
    page = read_page(spec)
    state_words(spec, page)
    template = read_letterhead(spec["letterhead"]["template"]) if spec.get("letterhead") else None
    if template:
        take_margins(page, letterhead_section(template))
    body = Body(page, spec)
    write_title(body, spec.get("title_block") or {})
    write_blocks(body, spec["blocks"])
    content = finish(body)
    if template:
        write_lists_and_notes(template, body)
        package = on_letterhead(template, spec, page, body, content)
    else:
        package = new_package(spec, page, body, content)
    write_properties(package, spec)
    write_structure(package, structure_xml(spec, page, content, body.records, package.text(DOCUMENT)))
    for cite in body.uncited():
        print(f"The table of authorities names {cite}, which is cited nowhere in the text.", file=sys.stderr)
    return package.save()


def banner(text):
    """Above a paper that has no title block: the header that some drafts must carry."""
    return [{"type": "paragraph", "align": "center", "text": inline.bold(text)}] if text else []


def check_keys(spec):
    if not isinstance(spec, dict) or not isinstance(spec.get("blocks"), list) or not spec["blocks"]:
        raise SpecError('The specification needs "blocks", a list with at least one block.')
    if unknown := sorted(set(spec) - KEYS):
        raise SpecError(f"Unknown: {', '.join(unknown)}. Known: {', '.join(sorted(KEYS))}.")


def state_words(spec, page):
    """Some courts want the signature block to say how long the paper is and how long it may be."""
    statement = (page.court or {}).get("word_statement")
    signature = next(
        (block for block in spec["blocks"] if block.get("type") == "signature" and block.get("kind") == "filer"), None
    )
    if not statement or not signature:
        return
    if "wordLimit" not in spec:
        limits = "; ".join(f"{limit['document']}: {limit['words']:,}" for limit in statement["limits"])
        raise SpecError(
            f"wordLimit: {statement['rule']} wants the word limit and the word count in the signature block. Give the limit that holds for this paper ({limits}), or null when none does."
        )
    if limit := spec["wordLimit"]:
        has_notes = not any(
            row["words"] == limit and "footnote" in row.get("excludes", "").lower() for row in statement["limits"]
        )
        count = count_words(spec, has_notes)
        signature["lines"] = [*signature["lines"], f"Word limit: {limit:,}", f"Words in this filing: {count:,}"]


def count_words(spec, has_notes=True):
    """Caption, signature and certificates are not the paper's words; its footnotes are, unless the court's rule says no."""
    texts = []
    for block in spec["blocks"]:
        if block["type"] in ("caption", "signature", "certificate_of_service"):
            continue
        texts += [block.get("text", ""), block.get("lead", ""), *block.get("items", []), *block.get("headers", [])]
        texts += [text for cells in block.get("rows", []) for text in cells]
    texts = [text for text in texts if isinstance(text, str)]
    notes = {str(name): text for name, text in (spec.get("footnotes") or {}).items()} if has_notes else {}
    used = {name for text in texts for name in FOOTNOTE.findall(text)}
    return sum(len(inline.plain(text).split()) for text in [*texts, *(notes.get(name, "") for name in used)])


def new_package(spec, page, body, content):
    package = Package()
    package.write("word/styles.xml", styles_xml(page), "styles", f"{WORD_TYPE}.styles+xml")
    package.write("word/settings.xml", settings_xml(body), "settings", f"{WORD_TYPE}.settings+xml")
    write_lists_and_notes(package, body)
    footer = package.write("word/footer1.xml", footer_xml(spec, page), "footer", f"{WORD_TYPE}.footer+xml")
    references = f'<w:footerReference w:type="default" r:id="{footer}"/>'
    if continuation := spec.get("continuation"):
        header = package.write("word/header1.xml", continuation_xml(continuation), "header", f"{WORD_TYPE}.header+xml")
        references = f'<w:headerReference w:type="default" r:id="{header}"/>'
    band = first_page_band(page)
    section = section_xml(page, references, bool(continuation))
    package.write(
        DOCUMENT,
        f"<w:document {WORD} {LINKS}><w:body>{band}{content}{section}</w:body></w:document>",
        content_type=f"{WORD_TYPE}.document.main+xml",
    )
    return package


def write_structure(package, structure):
    """
    Word keeps parts of the kind "customXml" for ever, and leaves out what it doesn't know. So whoever takes a sentence out
    there, and sends the file on, sends it without the text as it was built.
    """
    package.write(STRUCTURE, structure)
    package.links.append(("rIdStructure", "tolvoStructure", f"../{STRUCTURE}"))


def write_lists_and_notes(package, body):
    if body.lists:
        name = package.part_of("numbering", "word/numbering.xml")
        package.write(name, numbering_xml(body.lists, package.text(name)), "numbering", f"{WORD_TYPE}.numbering+xml")
    if body.used_notes:
        name = package.part_of("footnotes", "word/footnotes.xml")
        package.write(name, footnotes_xml(body), "footnotes", f"{WORD_TYPE}.footnotes+xml")


def footnotes_xml(body):
    notes = [
        f'<w:footnote w:type="{kind}" w:id="{number}"><w:p><w:r><w:{mark}/></w:r></w:p></w:footnote>'
        for kind, number, mark in (
            ("separator", -1, "separator"),
            ("continuationSeparator", 0, "continuationSeparator"),
        )
    ]
    for number, name in enumerate(body.used_notes, 1):
        mark = '<w:r><w:rPr><w:rStyle w:val="FootnoteReference"/></w:rPr><w:footnoteRef/></w:r>'
        text = paragraph(mark + run(" ") + body.text(body.notes[name]), "FootnoteText")
        notes.append(f'<w:footnote w:id="{number}">{text}</w:footnote>')
    return f"<w:footnotes {WORD}>{''.join(notes)}</w:footnotes>"


def settings_xml(body):
    # Tables of contents and authorities get their page numbers when Word opens the paper.
    updates = (
        '<w:updateFields w:val="true"/>'
        if any(not isinstance(part, str) for part in body.parts) or body.authorities
        else ""
    )
    compat = '<w:compat><w:compatSetting w:name="compatibilityMode" w:uri="http://schemas.microsoft.com/office/word" w:val="15"/></w:compat>'
    separators = '<w:footnotePr><w:footnote w:id="-1"/><w:footnote w:id="0"/></w:footnotePr>' if body.used_notes else ""
    return f'<w:settings {WORD}><w:defaultTabStop w:val="720"/>{updates}{separators}{compat}</w:settings>'


def footer_xml(spec, page):
    title = inline.typeset(spec.get("footer_title") or "")
    if page.court:
        lines = [paragraph(run(title), "Footer")] if title else []
        lines.append(paragraph(field("PAGE", "1"), "Footer"))
    else:
        pages = run("Page ") + field("PAGE", "1") + run(" of ") + field("NUMPAGES", "1")
        title = title or inline.plain((spec.get("title_block") or {}).get("title", ""))
        lines = [paragraph(run(title) + run("\t") + pages, "Footer", tabs=tab(page.text_width / 1440, "right"))]
    return f"<w:ftr {WORD} {LINKS}>{''.join(lines)}</w:ftr>"


def continuation_xml(lines):
    """At the head of a letter's later pages: to whom, when, and which page."""
    content = [paragraph(run(line), "Header") for line in lines]
    content.append(paragraph(run("Page ") + field("PAGE", "2"), "Header"))
    content.append(paragraph("", "Header"))
    return f"<w:hdr {WORD} {LINKS}>{''.join(content)}</w:hdr>"


def first_page_band(page):
    """Where a court wants the first page to begin lower than the others."""
    extra = page.margins.get("firstPageTop", 0) - page.margins["top"]
    if extra <= 0:
        return ""
    height = f'<w:spacing w:before="0" w:after="0" w:line="{twips(extra)}" w:lineRule="exact"/>'
    return paragraph("", "CourtFirstPageSpace", space=height)


def write_properties(package, spec):
    title = inline.plain((spec.get("title_block") or {}).get("title", ""))
    made = datetime.datetime.now(datetime.timezone.utc).strftime("%Y-%m-%dT%H:%M:%SZ")
    schema = "http://schemas.openxmlformats.org/package/2006/metadata/core-properties"
    dates = "".join(
        f'<dcterms:{name} xsi:type="dcterms:W3CDTF">{made}</dcterms:{name}>' for name in ("created", "modified")
    )
    package.write(
        PROPERTIES,
        f'<cp:coreProperties xmlns:cp="{schema}" xmlns:dc="http://purl.org/dc/elements/1.1/"'
        ' xmlns:dcterms="http://purl.org/dc/terms/" xmlns:xsi="http://www.w3.org/2001/XMLSchema-instance">'
        f"<dc:title>{escape(title)}</dc:title>{dates}</cp:coreProperties>",
        content_type="application/vnd.openxmlformats-package.core-properties+xml",
    )


def save(path, data):
    save_all([(path, data)])


def save_all(papers):
    """None is written when one can't be: papers filed together never differ by a failed one. Answers which have changed."""
    for path, data in papers:
        if not path.lower().endswith(".docx"):
            raise SpecError(f"{path}: the output is a .docx file.")
        refuse_to_undo(path, data)
    changed = []
    for path, data in papers:
        kept = present_if_same(path, data)
        write_file(path, kept)
        remember(path, data)
        if kept is data:
            changed.append(path)
    return changed


def present_if_same(path, data):
    """A paper that only gets another date is no new version: whoever has read it need not read it again."""
    try:
        with open(path, "rb") as file:
            present = file.read()
        return present if parts_of(present) == parts_of(data) else data
    except (FileNotFoundError, zipfile.BadZipFile):
        return data


def parts_of(data):
    with zipfile.ZipFile(io.BytesIO(data)) as archive:
        return {name: archive.read(name) for name in archive.namelist() if name != PROPERTIES}


def write_file(path, data):
    """Written beside the file first: a failure leaves the earlier version whole."""
    os.makedirs(os.path.dirname(path) or ".", exist_ok=True)
    with open(path + ".part", "wb") as file:
        file.write(data)
    os.replace(path + ".part", path)


def read_spec(path):
    try:
        with open(path, encoding="utf-8") as file:
            return json.load(file)
    except json.JSONDecodeError as error:
        raise SpecError(f"{path} is no JSON: {error}.")


def main(arguments):
    if len(arguments) != 2:
        raise SpecError(__doc__)
    source, output = arguments
    spec = read_spec(source)
    save(output, build(spec))
    print(f"Wrote {output} ({count_words(spec):,} words).")


if __name__ == "__main__":
    run_program(main)

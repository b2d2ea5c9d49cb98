"""The paper as a list of sections, kept inside the file: from it the application opens the paper for editing."""
import base64
import hashlib
import json
import re

import inline
import letter
from word import letters

STRUCTURE = "customXml/tolvoStructure.xml"
# Sections hold at most one block of each kind, in this order.
RANKS = {
    "caption": (-1, "caption"),
    "paragraph": (0, None),
    "page_break": (0, None),
    "authorities": (1, "citations"),
    "wherefore": (1.5, "wherefore"),
    "bullets": (2, "bullets"),
    "numbered": (3, "numbered"),
    "fields": (4, "fields"),
    "checkboxes": (5, "checkboxes"),
    "table": (6, "table"),
    "quote": (7, "quote"),
    "signature": (8, "signature"),
    "certificate_of_service": (9, "certificateOfService"),
}

# How a numbered list begins, as its block says it and as its section does.
COUNTS = {"start": "numberedStart", "count": "numberedCount"}

# What has a header or footer of its own.
EDGES = ("letterhead", "continuation")


def structure_xml(spec, page, content, records, document):
    """
    Without sections for a paper that holds more than these can: the file then only knows for which court it was built, and
    that it is as it was.
    """
    blocks = [part for block in spec["blocks"] for part in letter.as_paragraphs(block)]
    sections = typeset(to_sections(blocks, 2 if page.court else 1))
    payload = {"v": 1, "body": digest(document), **court_of(page)}
    # The notes of a whole filing reach all its papers, also those without a mark for one.
    if sections is not None and "<w:footnoteReference " not in document:
        payload |= editor_model(spec, page, sections)
        payload |= {"words": digest(letters(content)), "records": records}
    return payload_xml(payload)


def payload_xml(payload):
    text = base64.b64encode(json.dumps(payload, ensure_ascii=False).encode("utf-8")).decode("ascii")
    return f"<tolvoStructure>{text}</tolvoStructure>"


def with_new_words(text, before, after, changes):
    """A paper whose words are changed where they stand still looks as it was built: nobody has set it in Word."""
    payload = read_structure(text)
    if not payload or payload.get("body") != digest(before):
        return text
    # The paper's own words are read from its pages. What stands in the footer is known from here when it is built anew.
    spec = payload.get("spec", {})
    for change in changes:
        if spec.get("footer_title") and "replace" in change:
            spec["footer_title"] = spec["footer_title"].replace(change["find"], change["replace"])
    return payload_xml({**payload, "body": digest(after)})


def editor_model(spec, page, sections):
    kept = {key: value for key, value in spec.items() if key not in ("blocks", "footnotes", *EDGES)}
    if any(spec.get(key) for key in EDGES):
        # The edited paper is built on this file, and so keeps its header and footer.
        kept["stationery"] = {}
    if any(block["type"].startswith("letter_") for block in spec["blocks"]):
        kept["letter"] = True
    if page.court:
        # Whoever sets the paper again needs the rules as they were.
        kept["court_record"] = page.court
    return {"spec": {**kept, "sections": sections}}


def court_of(page):
    if not page.court:
        return {}
    style = {"font": page.font, "fontSizePt": page.size, "lineSpacing": page.line}
    return {"court": {"id": page.court["id"], **style, "rule": page.court.get("rule", "")}}


def read_structure(text):
    found = re.search(r"<tolvoStructure>([^<]+)<", text or "")
    return json.loads(base64.b64decode(found[1])) if found else None


def digest(text):
    """
    Tells later whether somebody has changed the file in Word: with other words, the sections are those of an older text;
    with another look, the file must not be built anew.
    """
    return hashlib.sha256(text.encode("utf-8")).hexdigest()


def typeset(value):
    """With printed quotation marks, as the paper has them: typewriter ones are narrower and break other lines."""
    if isinstance(value, str):
        return inline.typeset(value)
    if isinstance(value, list):
        return [typeset(item) for item in value]
    return {key: typeset(item) for key, item in value.items()} if isinstance(value, dict) else value


def to_sections(blocks, usual_level=2):
    """A heading without a level has the one that it is built with."""
    sections, rank = [], -1

    def begin():
        sections.append({"heading": "", "content": []})

    for block in blocks:
        kind = block["type"]
        if kind == "heading":
            if not sections or rank != -1 or sections[-1]["heading"]:
                begin()
            sections[-1]["heading"] = block["text"]
            if (level := block.get("level", usual_level)) != 2:
                sections[-1]["headingLevel"] = level
            if block.get("align"):
                sections[-1]["headingAlign"] = block["align"]
            rank = 0
            continue
        if kind not in RANKS:
            return None
        own_rank, member = RANKS[kind]
        if not sections or rank > own_rank or (member and member in sections[-1]):
            begin()
        rank = own_rank
        if member:
            sections[-1][member] = value_of(kind, block)
            if kind == "numbered":
                sections[-1] |= {section: block[key] for key, section in COUNTS.items() if block.get(key)}
        else:
            align = f"::{block['align']}:: " if block.get("align") else ""
            sections[-1]["content"].append("<<page-break>>" if kind == "page_break" else align + block["text"])
    return sections


def value_of(kind, block):
    record = {key: value for key, value in block.items() if key != "type"}
    if kind in ("bullets", "numbered", "authorities"):
        return record["items"]
    return record["text"] if kind == "quote" else record


def to_blocks(sections):
    """The blocks of a paper that was kept as sections, and edited as such."""
    blocks = []
    for section in sections:
        if section.get("pageBreak"):
            blocks.append({"type": "page_break"})
        if "caption" in section:
            # Somebody may have emptied the line between the parties: the builder would write its own there.
            blocks.append({"type": "caption", "connector": "", **section["caption"]})
        if section.get("heading"):
            heading = {"type": "heading", "level": section.get("headingLevel", 2), "text": section["heading"]}
            blocks.append({**heading, **({"align": section["headingAlign"]} if "headingAlign" in section else {})})
        for text in section.get("content", []):
            align = re.match(r"::(left|center|right):: ?", text)
            if text == "<<page-break>>":
                blocks.append({"type": "page_break"})
            elif align:
                blocks.append({"type": "paragraph", "align": align[1], "text": text[align.end() :]})
            else:
                blocks.append({"type": "paragraph", "text": text})
        for kind, (rank, member) in RANKS.items():
            if member and rank > 0 and member in section:
                value = section[member]
                if kind in ("bullets", "numbered", "authorities"):
                    value = {"items": value}
                if kind == "numbered":
                    value |= {key: section[name] for key, name in COUNTS.items() if name in section}
                blocks.append({"type": kind, **({"text": value} if kind == "quote" else value)})
    return blocks

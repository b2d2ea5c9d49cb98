"""Reads Office files: archives of parts that name each other."""

import io
import posixpath
import re
import zipfile
from xml.etree import ElementTree

from layout import MARGINS, distinct_lines, sheet_text, symbol
from problem import Problem
from word_numbers import WORD, Numbers

# Far beyond any real document; a small archive may hold much more.
MAX_PART_BYTES = 100 * 1024 * 1024
MAX_UNPACKED_BYTES = 300 * 1024 * 1024


class Archive:
    def __init__(self, path):
        self.zip = zipfile.ZipFile(path)
        self.names = self.zip.namelist()
        self.room = MAX_UNPACKED_BYTES

    def read(self, name):
        with self.zip.open(name) as part:
            content = part.read(min(MAX_PART_BYTES, self.room) + 1)
        self.room -= len(content)
        if len(content) > MAX_PART_BYTES or self.room < 0:
            raise Problem("too_large")
        return content

    def numbered(self, pattern):
        found = [(int(match[1] or 0), name) for name in self.names if (match := re.fullmatch(pattern, name))]
        return [name for _, name in sorted(found)]

    def related(self, part):
        """The parts that a part names: `{id: (kind, name)}`."""
        folder, name = posixpath.split(part)
        listing = f"{folder}/_rels/{name}.rels"
        if listing not in self.names:
            return {}
        found = {}
        for link in ElementTree.fromstring(self.read(listing)):
            target = posixpath.normpath(posixpath.join("/" + folder, link.get("Target", ""))).lstrip("/")
            if target in self.names:
                found[link.get("Id")] = (link.get("Type", "").rpartition("/")[2], target)
        return found

    def related_of_kind(self, part, *kinds):
        return [name for kind, name in self.related(part).values() if kind in kinds]


def local_name(element):
    return element.tag.rpartition("}")[2]


# Text boxes stand twice in a file, the second time for old programs; moved text stands at its old place as well.
LEFT_OUT = {"Fallback", "moveFrom", "pPr", "rPr", "sectPr"}
MARKS = {"tab": "\t", "cr": "\n", "noBreakHyphen": "-", "lastRenderedPageBreak": "\f"}


def word_text(xml, numbers=None):
    """The words of a Word part with a form feed at each page that Word noted. Deleted words are left out."""
    out, cells, hidden, place, is_ticked = [], [], 0, {}, False
    for event, element in ElementTree.iterparse(io.BytesIO(xml), events=("start", "end")):
        name = local_name(element)
        if event == "start":
            hidden += name in LEFT_OUT
            if hidden == 1 and name in ("pStyle", "numId", "ilvl"):
                place[name] = element.get(f"{WORD}val")
            if name == "tc":
                cells.append(len(out))
            continue
        if name in LEFT_OUT:
            hidden -= 1
            if name == "pPr" and numbers and not hidden:
                number = numbers.next(place.get("pStyle"), place.get("numId"), place.get("ilvl"))
                out.append(f"{number} " if number else "")
                place = {}
        elif hidden:
            pass
        elif name == "t":
            out.append(element.text or "")
        elif name == "br":
            out.append("\f" if "page" in element.attrib.values() else "\n")
        elif name in MARKS:
            out.append(MARKS[name])
        elif name == "sym":
            out.append(symbol(int(element.get(f"{WORD}char", "F000"), 16)))
        elif name in ("default", "checked"):
            is_ticked = element.get(f"{WORD}val") not in ("0", "false", "off")
        elif name == "checkBox":
            out.append("☒" if is_ticked else "☐")
            is_ticked = False
        elif name == "tc":
            start = cells.pop()
            out[start:] = ["".join(out[start:]).rstrip(), "\t"]
        elif name in ("p", "tr"):
            out.append("\n")
        element.clear()
    # A break that somebody set and the one that Word noted when it drew the page are the same.
    return re.sub(r"\f\s*\f", "\f", "".join(out))


def open_docx(path, unpacked):
    archive = Archive(path)
    body = archive.numbered(r"word/document(\d*)\.xml")[0]
    numbering, styles = [
        archive.read(name) if (name := f"word/{part}.xml") in archive.names else None for part in ("numbering", "styles")
    ]
    xml = archive.read(body)
    try:
        text = word_text(xml, Numbers(numbering, styles) if numbering else None)
    except (ValueError, ElementTree.ParseError):
        # Sound words are worth more than their numbers.
        text = word_text(xml)
    pages = text.split("\f")
    for part in ("footnotes", "endnotes", "comments"):
        notes = word_text(archive.read(f"word/{part}.xml")).strip() if f"word/{part}.xml" in archive.names else ""
        if notes:
            pages.append(f"{part.capitalize()}\n{notes}")
    # Somebody put scans into a Word file.
    is_scan = sum(len(page.strip()) for page in pages) <= 100
    names = archive.numbered(r"word/media/image(\d+)\.(?:png|jpe?g|tiff?|gif|bmp)") if is_scan else []
    margins = [word_text(archive.read(name)) for name in archive.numbered(r"word/(?:head|foot)er(\d*)\.xml")]
    margins = distinct_lines(margins, pages)
    if margins:
        pages.append(f"{MARGINS}\n{margins}")
    return {"pages": pages, "pictures": [unpacked.add(name, archive.read(name)) for name in names]}


def open_pptx(path, _):
    archive = Archive(path)
    show = "ppt/presentation.xml"
    related = archive.related(show)
    order = [value for entry in ElementTree.fromstring(archive.read(show)).iter() if local_name(entry) == "sldId"
             for name, value in entry.attrib.items() if name.endswith("}id")]
    pages = []
    for slide in [related[link][1] for link in order if link in related]:
        texts = [paragraphs(archive.read(part)) for part in [slide, *archive.related_of_kind(slide, "diagramData")]]
        notes = [paragraphs(archive.read(part), {"sldNum"}) for part in archive.related_of_kind(slide, "notesSlide")]
        remarks = [paragraphs(archive.read(part), only="text") for part in archive.related_of_kind(slide, "comments")]
        for title, found in (("Notes:", notes), ("Comments:", remarks)):
            if any(text.strip() for text in found):
                texts += [title, *found]
        pages.append("\n".join(texts))
    return {"pages": pages}


def paragraphs(xml, without=frozenset(), only="p"):
    root = ElementTree.fromstring(xml)
    for shape in [shape for shape in root.iter() if local_name(shape) == "sp"]:
        if any(local_name(part) == "ph" and part.get("type") in without for part in shape.iter()):
            shape.clear()
    lines = [element for element in root.iter() if local_name(element) == only]
    if only != "p":
        return "\n".join(line.text or "" for line in lines)
    return "\n".join(
        "".join("\n" if local_name(part) == "br" else part.text or "" for part in line.iter() if local_name(part) in ("t", "br"))
        for line in lines
    )


def open_xlsx(path, _):
    import warnings

    import openpyxl

    warnings.simplefilter("ignore")
    archive = Archive(path)
    # A form that Excel keeps for very large workbooks.
    if "xl/workbook.bin" in archive.names:
        raise Problem("no_reader")
    if sum(part.file_size for part in archive.zip.infolist()) > MAX_UNPACKED_BYTES:
        raise Problem("too_large")
    notes = cell_notes(archive)
    # As a stream: by its path it would be refused for a name that is not a workbook's.
    book = openpyxl.load_workbook(open(path, "rb"), read_only=True, data_only=True)
    pages = []
    for sheet in book.worksheets:
        # Some programs note a size that the sheet doesn't have.
        sheet.reset_dimensions()
        pages.append(sheet_text(sheet.title, sheet.iter_rows(values_only=True), notes.get(sheet.title, ())))
    return {"pages": pages}


def cell_notes(archive):
    """What people wrote beside cells, by the name of the sheet. The library leaves it out when it reads row by row."""
    book = "xl/workbook.xml"
    if book not in archive.names:
        return {}
    related, notes = archive.related(book), {}
    for sheet in ElementTree.fromstring(archive.read(book)).iter():
        link = next((value for name, value in sheet.attrib.items() if name.endswith("}id")), None)
        if local_name(sheet) != "sheet" or link not in related:
            continue
        found = {}
        # Newer programs keep a talk beside a cell, and a copy of it for older ones.
        for part in archive.related_of_kind(related[link][1], "comments", "threadedComment"):
            is_talk, talk = "threaded" in part.lower(), {}
            for note in ElementTree.fromstring(archive.read(part)).iter():
                if note.get("ref") and local_name(note) in ("comment", "threadedComment"):
                    words = "".join(piece.text or "" for piece in note.iter() if local_name(piece) in ("t", "text"))
                    talk.setdefault(note.get("ref"), []).append(words)
            found = {**found, **talk} if is_talk else {**talk, **found}
        notes[sheet.get("name")] = [(place, " / ".join(words)) for place, words in found.items()]
    return notes

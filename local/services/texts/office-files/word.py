"""Reads Word files. Those that Word saved before 2007 are read by `old_word`."""

import io
import re
from xml.etree import ElementTree

from hidden_in_word import UNSEEN, Looks, Styles
from margins_and_signs import MARGINS, distinct_lines, symbol
from office_archive import Archive, local_name
from word_numbers import WORD, Numbers

# Text boxes stand twice in a file, the second time for old programs; moved text stands at its old place as well.
LEFT_OUT = {"Fallback", "del", "moveFrom", "pPr", "rPr", "sectPr"}
MARKS = {"tab": "\t", "ptab": "\t", "cr": "\n", "noBreakHyphen": "-", "lastRenderedPageBreak": "\f"}


def word_text(xml, unseen, styles, numbers=None):
    """
    The words of a Word part with a form feed at each page that Word noted. What a tracked change deletes is left out;
    what is only struck through stays, as in print: it may be evidence, and is looked for. Words that no reader sees
    go to `unseen`: among the others they would speak to whoever reads the text, and nobody would know.
    """
    out, cells, hidden, place, is_ticked = [], [], 0, {}, False
    looks = Looks(xml, styles)
    # What a text box says stands behind the paragraph that holds it, and doesn't cut that in two.
    box_starts, boxes = [], [[]]
    for event, element in ElementTree.iterparse(io.BytesIO(xml), events=("start", "end")):
        name = local_name(element)
        if event == "start":
            looks.start(element)
            hidden += name in LEFT_OUT
            if hidden == 1 and name in ("pStyle", "numId", "ilvl"):
                place[name] = element.get(f"{WORD}val")
            if name == "tc":
                cells.append(len(out))
            if name == "txbxContent" and not hidden:
                box_starts.append(len(out))
                boxes.append([])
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
            text = re.sub(r"[\r\n\t]", " ", element.text or "")
            (unseen if looks.hides_words() else out).append(text)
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
        elif name == "txbxContent":
            start = box_starts.pop()
            boxes.pop()
            boxes[-1] += out[start:]
            del out[start:]
        elif name == "p":
            if unseen and unseen[-1] != "\n":
                unseen.append("\n")
            out += ["\n", *boxes[-1]]
            boxes[-1].clear()
        elif name == "tr":
            out.append("\n")
        looks.end(element)
        element.clear()
    # A break that somebody set and the one that Word noted when it drew the page are the same.
    return re.sub(r"\f\s*\f", "\f", "".join(out))


def open_docx(path, unpacked):
    archive = Archive(path)
    body = archive.numbered(r"word/document(\d*)\.xml")[0]
    numbering, styles = [
        archive.read(name) if (name := f"word/{part}.xml") in archive.names else None for part in ("numbering", "styles")
    ]
    xml, looks, unseen = archive.read(body), Styles(styles), []
    try:
        text = word_text(xml, unseen, looks, Numbers(numbering, styles) if numbering else None)
    except (ValueError, ElementTree.ParseError):
        # Sound words are worth more than their numbers.
        unseen.clear()
        text = word_text(xml, unseen, looks)
    pages = text.split("\f")
    for part in ("footnotes", "endnotes", "comments"):
        name = f"word/{part}.xml"
        notes = word_text(archive.read(name), unseen, looks).strip() if name in archive.names else ""
        if notes:
            pages.append(f"{part.capitalize()}\n{notes}")
    # Somebody put scans into a Word file.
    is_scan = sum(len(page.strip()) for page in pages) <= 100
    names = archive.numbered(r"word/media/image(\d+)\.(?:png|jpe?g|tiff?|gif|bmp)") if is_scan else []
    names_of_margins = archive.numbered(r"word/(?:head|foot)er(\d*)\.xml")
    margins = [word_text(archive.read(name), unseen, looks) for name in names_of_margins]
    margins = distinct_lines(margins, pages)
    if margins:
        pages.append(f"{MARGINS}\n{margins}")
    if unseen_words := "".join(unseen).strip():
        pages.append(f"{UNSEEN}\n{unseen_words}")
    return {"pages": pages, "pictures": [unpacked.add(name, archive.read(name)) for name in names]}

"""
Changes words of a Word file where they stand, and nothing else in it: change_words.py CHANGES.json FILE.docx [NEW.docx]

CHANGES.json is a list. Each change names words of one paragraph as they are printed, and what becomes of them:
{"find": "January 6, 2027", "replace": "January 7, 2027"}, with "all": true wherever they stand;
{"find": "within ten days", "add_below": ["A new paragraph, set like the one with these words."]};
{"find": "the seller's first option", "remove_paragraph": true}.
"""
import io
import re
import zipfile
from html import unescape
from itertools import islice
from xml.sax.saxutils import escape

from package import DOCUMENT
from page import SpecError, run_program
from saved_edits import LINE_CHARS
from structure import STRUCTURE, with_new_words
from make_docx import read_spec, write_file

PARTS = re.compile(r"word/(?:document|footnotes|endnotes|header\d*|footer\d*)\.xml")
TAG = re.compile(r"""<!--.*?-->|<(/?)([\w:.-]+)((?:[^>"']|"[^"]*"|'[^']*')*?)(/?)>""", re.DOTALL)
SIGNS = {"w:tab": "\t", "w:ptab": "\t", "w:br": "\n", "w:cr": "\n", "w:noBreakHyphen": "-"}
# A form's answer and the words of a link are their own, and a table of contents is more than one line of it. Other
# fields lose their instruction with their words: Word would compute the old ones again.
WRITTEN_INTO = re.compile(r"\s*(?:FORMTEXT|HYPERLINK|TOC|TOA|INDEX)\b")
ALIKE = str.maketrans({"“": '"', "”": '"', "‘": "'", "’": "'", "\u00a0": " ", "\u2011": "-"})
ACTIONS = ("replace", "add_below", "remove_paragraph")


class Piece:
    """A text or a sign, by its place in the part, with the fields around it."""

    def __init__(self, place, words, is_text, fields):
        self.start, self.end = place
        self.words, self.is_text, self.fields = words, is_text, list(fields)

    @property
    def computed(self):
        return [field for field in self.fields if not WRITTEN_INTO.match(field.instruction)]


class Paragraph:
    def __init__(self, start, is_twin):
        self.start, self.end, self.head, self.pieces = start, None, "", []
        # A text box stands twice in its part, the second time for old programs. Whoever reads it sees it once.
        self.is_twin = is_twin

    @property
    def text(self):
        return "".join(piece.words for piece in self.pieces)


class Field:
    def __init__(self):
        self.marks, self.instruction = [], ""


def read_paragraphs(xml):
    """All paragraphs of a part, also those in cells and text boxes."""
    found, open_paragraphs, fields, starts = [], [], [], []
    for tag in TAG.finditer(xml):
        closes, name, attributes, is_empty = tag.groups()
        if name is None:
            continue
        if not closes:
            if name == "w:p":
                found.append(Paragraph(tag.start(), any(start[2] == "mc:Fallback" for start in starts)))
                open_paragraphs.append(found[-1])
            elif name == "w:fldSimple" and not is_empty:
                fields.append(Field())
                fields[-1].marks.append((tag.start(), tag.end()))
                fields[-1].instruction = unescape(attributes)[attributes.find('w:instr="') + 9 :]
            if not is_empty:
                starts.append(tag)
                continue
        # An element has ended. Programs write one without content in either way.
        start = starts.pop() if closes and starts else tag
        whole = (start.start(), tag.end())
        content = "" if is_empty else xml[start.end() : tag.start()]
        paragraph = open_paragraphs[-1] if open_paragraphs else None
        if name == "w:fldSimple" and closes and fields:
            fields.pop().marks.append((tag.start(), tag.end()))
        elif paragraph is None:
            continue
        elif name == "w:p":
            paragraph.end = tag.end()
            open_paragraphs.pop()
        elif name == "w:pPr" and not paragraph.pieces:
            paragraph.head = xml[whole[0] : whole[1]]
        elif name == "w:t" and closes:
            paragraph.pieces.append(Piece(whole, unescape(content), True, fields))
        elif name == "w:instrText" and fields:
            fields[-1].marks.append(whole)
            fields[-1].instruction += unescape(content)
        elif name == "w:fldChar":
            kind = re.search(r'w:fldCharType="(\w+)"', start[3])
            if kind and kind[1] == "begin":
                fields.append(Field())
            if fields:
                fields[-1].marks.append(whole)
            if kind and kind[1] == "end" and fields:
                fields.pop()
        elif name in SIGNS and not (starts and starts[-1][2] in ("w:tabs", "w:pPr")):
            paragraph.pieces.append(Piece(whole, SIGNS[name], False, fields))
    return found


def read_parts(texts):
    return {name: read_paragraphs(xml) for name, xml in texts.items()}


def find_words(parts, change):
    """Where they stand: (part, paragraph, place in its text)."""
    wanted = change["find"].translate(ALIKE)
    # What becomes of a whole paragraph happens once, however often the words stand in it.
    most = None if "replace" in change else 1
    return [
        (name, paragraph, match.start())
        for name, paragraphs in parts.items()
        for paragraph in paragraphs
        for match in islice(re.finditer(re.escape(wanted), paragraph.text.translate(ALIKE)), most)
    ]


def replace_words(paragraph, at, old, new):
    """Letters that stay keep their look, and new ones take that of the letters beside them."""
    head = 0
    while head < min(len(old), len(new)) and old[head] == new[head]:
        head += 1
    tail = 0
    while tail < min(len(old), len(new)) - head and old[-1 - tail] == new[-1 - tail]:
        tail += 1
    start, end, added = at + head, at + len(old) - tail, new[head : len(new) - tail]
    touched, place = [], 0
    for piece in paragraph.pieces:
        low, high = max(0, start - place), min(len(piece.words), end - place)
        if low < high or (start == end and low <= high and piece.is_text):
            touched.append((piece, piece.words[:low], piece.words[high:]))
        place += len(piece.words)
    if start == end:
        # What is only added stands outside of a field that Word computes.
        touched = sorted(touched, key=lambda each: bool(each[0].computed))[:1]
    target = next((piece for piece, _, _ in touched if piece.is_text), None)
    if target is None and added:
        raise SpecError("Nothing was written: name more of the words around the tab or line end.")
    edits = []
    for piece, before, after in touched:
        text = before + (added if piece is target else "") + after
        edits.append((piece.start, piece.end, text_xml(text)))
        # Word would put the old words back.
        edits += [(*mark, "") for field in piece.computed for mark in field.marks]
    return edits


def text_xml(text):
    pieces = re.split(r"([\t\n])", text)
    signs = {"\t": "<w:tab/>", "\n": "<w:br/>"}
    return "".join(signs.get(piece) or f'<w:t xml:space="preserve">{escape(piece)}</w:t>' for piece in pieces if piece)


def new_paragraph(xml, model, text):
    """Set like its model, and counted behind it. Neither a page nor a section begins with it."""
    head = re.sub(r"<w:sectPr\b.*?</w:sectPr>|<w:pageBreakBefore\b[^>]*/>", "", model.head, flags=re.DOTALL)
    looks = re.findall(r"<w:r(?: [^>]*)?>(<w:rPr>(?:(?!</w:rPr>).)*</w:rPr>)?<w:t\b", xml[model.start : model.end], re.DOTALL)
    return f"<w:p>{head}<w:r>{looks[0] if looks else ''}{text_xml(text)}</w:r></w:p>"


def edits_for(xml, change, paragraph, at):
    if "replace" in change:
        old = paragraph.text[at : at + len(change["find"])]
        return replace_words(paragraph, at, old, change["replace"])
    if "add_below" in change:
        added = "".join(new_paragraph(xml, paragraph, text) for text in change["add_below"])
        return [(paragraph.end, paragraph.end, added)]
    whole = xml[paragraph.start : paragraph.end]
    if whole.count('w:fldCharType="begin"') != whole.count('w:fldCharType="end"'):
        raise SpecError("Nothing was written: a table of contents or another field begins or ends in this paragraph.")
    # A section or text box ends with its last paragraph, and a cell has at least one.
    is_needed = "<w:sectPr" in paragraph.head or xml.startswith(("</w:tc>", "</w:txbxContent>"), paragraph.end)
    return [(paragraph.start, paragraph.end, f"<w:p>{paragraph.head}</w:p>" if is_needed else "")]


def apply(xml, edits):
    for start, end, text in sorted(set(edits), reverse=True):
        xml = xml[:start] + text + xml[end:]
    return xml


def check(change):
    if not isinstance(change, dict) or not change.get("find") or sum(action in change for action in ACTIONS) != 1:
        raise SpecError(f'Each change has "find" and one of {", ".join(ACTIONS)}: {str(change)[:LINE_CHARS]}')


def change_file(data, changes):
    with zipfile.ZipFile(io.BytesIO(data)) as archive:
        files = [(info, archive.read(info)) for info in archive.infolist()]
    texts = {info.filename: content.decode("utf-8") for info, content in files if PARTS.fullmatch(info.filename)}
    for change in changes:
        check(change)
        places = find_words(read_parts(texts), change)
        if not places:
            raise SpecError(f"Nothing was written: “{change['find']}” stands in no paragraph. Read the paper again.")
        shown = [paragraph for _, paragraph, _ in places if not paragraph.is_twin] or [places[0][1]]
        if len(shown) > 1 and not change.get("all"):
            lines = "\n".join(f"- {paragraph.text[:LINE_CHARS]}" for paragraph in shown)
            raise SpecError(
                f"Nothing was written: “{change['find']}” stands in {len(shown)} places. Name more words around the one"
                f' you mean, or add "all": true:\n{lines}'
            )
        # From the end, so that those before it are found again.
        for number in reversed(range(len(places))):
            name, paragraph, at = find_words(read_parts(texts), change)[number]
            texts[name] = apply(texts[name], edits_for(texts[name], change, paragraph, at))
    old = {info.filename: content.decode("utf-8") for info, content in files if info.filename in (DOCUMENT, STRUCTURE)}
    if len(old) == 2:
        texts[STRUCTURE] = with_new_words(old[STRUCTURE], old[DOCUMENT], texts[DOCUMENT], changes)
    buffer = io.BytesIO()
    with zipfile.ZipFile(buffer, "w") as archive:
        for info, content in files:
            new = texts.get(info.filename)
            archive.writestr(info, content if new is None else new.encode("utf-8"))
    return buffer.getvalue()


def main(arguments):
    if len(arguments) not in (2, 3):
        raise SpecError(__doc__)
    source, path, *others = arguments
    changes = read_spec(source)
    with open(path, "rb") as file:
        data = file.read()
    output = others[0] if others else path
    write_file(output, change_file(data, changes if isinstance(changes, list) else [changes]))
    print(f"Wrote {output}. Everything else in it is as it was.")


if __name__ == "__main__":
    run_program(main)

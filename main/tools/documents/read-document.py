"""Writes the text of a PDF, Word or Excel file as one JSON object. Arguments: path, first page, page count."""
import json
import os
import sys
import warnings
import zipfile

warnings.simplefilter("ignore")

# Enough for one call of the tool; a request for 5,000 pages must not fill the memory.
PDF_CHARS = 120_000
TEXT_CHARS = 2_000_000
SHEET_LINES = 2000
LOCKED = "it is locked with a password. Ask the user for a copy that opens without one"
NOTES = {"footnotes": "Footnotes", "endnotes": "Endnotes", "comments": "Comments"}


class Told(Exception):
    """Its words are ours. Those of other errors may be the file's, and would reach the assistant as the host's."""


def pdf(path, report, first, count):
    import fitz

    fitz.TOOLS.mupdf_display_errors(False)
    document = fitz.open(path)
    if document.needs_pass:
        raise Told(LOCKED)
    report["totalPages"] = document.page_count
    # Nobody types the one sign that a typesetter puts for "fi".
    flags = fitz.TEXTFLAGS_TEXT & ~fitz.TEXT_PRESERVE_LIGATURES
    pages, used = [], 0
    for number in range(first, min(first + count, document.page_count + 1)):
        if used > PDF_CHARS:
            break
        page = document[number - 1]
        apart = unseen_apart(page)
        text = f"{apart[0]}\n\n{UNSEEN_ON_PAGE}\n{apart[1]}" if apart else page.get_text(flags=flags).strip()
        if apart is False:
            text = f"{NOT_LOOKED_THROUGH}\n\n{text}"
        pages.append(f"[p.{number}]\n{text}")
        used += len(text)
    report["text"] = "\n\n".join(pages)


def word_numbers(path):
    """Sound words are worth more than their numbers, so whatever is wrong with these is passed over."""
    with zipfile.ZipFile(path) as archive:
        parts = [f"word/{name}.xml" for name in ("numbering", "styles")]
        if parts[0] not in archive.namelist():
            return None
        try:
            return Numbers(*(archive.read(part) if part in archive.namelist() else None for part in parts))
        except (ValueError, SyntaxError):
            return None


def word(path, report):
    import docx
    from docx.oxml.ns import qn
    from lxml import etree

    breaks = {qn("w:tab"): "\t", qn("w:br"): "\n", qn("w:cr"): "\n", qn("w:noBreakHyphen"): "-"}
    # What was struck out is no longer text, and a drawing repeats its words for older programs.
    hidden = {qn("w:del"), qn("w:moveFrom"), "{http://schemas.openxmlformats.org/markup-compatibility/2006}Fallback"}

    numbers = word_numbers(path)
    unseen, unseen_words = set(), []

    def look_at(part, xml):
        looks = Looks(xml, styles)
        for event, element in etree.iterwalk(part, events=("start", "end")):
            if event == "start":
                looks.start(element)
            else:
                if element.tag == qn("w:t") and looks.hides_words():
                    unseen.add(element)
                looks.end(element)
        return part

    def text_of(element):
        if element in unseen:
            unseen_words.append(element.text or "")
            return ""
        if element.tag == qn("w:t"):
            return element.text or ""
        if element.tag == qn("w:p") and numbers and (number := numbers.of(element)):
            return f"{number} " + "".join(map(text_of, element))
        if element.tag in hidden or element.tag == qn("w:pPr"):
            return ""
        if element.tag == qn("w:tbl"):
            return "\n".join(map(row_text, element.iterfind(qn("w:tr"))))
        if element.tag == qn("w:txbxContent"):
            return "\n".join(blocks(element)) + "\n"
        return breaks.get(element.tag, "") + "".join(map(text_of, element))

    def row_text(row):
        cells = row.iterfind(qn("w:tc"))
        return "\t".join("\n".join(blocks(cell)) for cell in cells)

    def blocks(parent):
        for element in parent:
            if element.tag in (qn("w:p"), qn("w:tbl")):
                yield text_of(element)
            elif element.tag not in hidden:
                yield from blocks(element)

    def note_text(note):
        author = note.get(qn("w:author"))
        return (f"{author}: " if author else "") + "\n".join(blocks(note)).strip()

    document = docx.Document(path)
    parts = [link for link in document.part.rels.values() if not link.is_external]
    links = [(link.reltype.rsplit("/", 1)[-1], link.target_part) for link in parts]
    styles = Styles(next((part.blob for kind, part in links if kind == "styles"), None))
    texts = ["\n".join(blocks(look_at(document.element, document.part.blob).body))]
    for kind, part in links:
        title = NOTES.get(kind)
        notes = map(note_text, look_at(docx.oxml.parse_xml(part.blob), part.blob)) if title else []
        if written := [note for note in notes if note]:
            texts.append("\n".join([title, *written]))
    if unseen_words:
        texts.append(f"{UNSEEN}\n{' '.join(unseen_words)}")
    report["text"] = "\n\n".join(texts)


def sheets(path, report):
    from openpyxl.cell.text import Text
    from openpyxl.reader import excel
    from openpyxl.xml.constants import SHARED_STRINGS
    from openpyxl.xml.functions import iterparse

    class Texts:
        """The workbook's table of texts, read only as far as its first rows need it."""

        def __init__(self, source):
            self.nodes, self.known = iterparse(source), []

        def __getitem__(self, index):
            while len(self.known) <= index:
                _, node = next(self.nodes)
                if node.tag.endswith("}si"):
                    self.known.append(Text.from_tree(node).content.replace("x005F_", ""))
                    node.clear()
            return self.known[index]

    def read_strings(reader):
        part = reader.package.find(SHARED_STRINGS)
        if part is not None:
            reader.shared_strings = Texts(reader.archive.open(part.PartName[1:]))

    show_formulas_without_values()
    mark_words()
    excel.ExcelReader.read_strings = read_strings
    # The size that a sheet states may be wrong, and looking for it where it is missing reads the whole sheet.
    excel.ReadOnlyWorksheet._get_size = lambda sheet: None
    book, lines, used = excel.load_workbook(path, read_only=True, data_only=True), [], 0
    start = take_unseen_apart(book, sheet_line)
    for sheet in book.worksheets:
        unseen = start(sheet)
        lines += unseen.titled(f"# {sheet.title}")
        for row in sheet.iter_rows(values_only=True):
            if len(lines) >= SHEET_LINES or used > TEXT_CHARS:
                report["isCut"] = True
                break
            lines.append(sheet_line(row))
            used += len(lines[-1])
        lines += unseen.told()
        if "isCut" in report:
            break
    report["text"] = "\n".join(lines)


def sheet_line(row):
    return "\t".join("" if value is None else str(value) for value in row)


def is_locked(path):
    """Office puts a file with a password into the container of its older formats."""
    with open(path, "rb") as file:
        content = file.read()
    return content.startswith(b"\xd0\xcf\x11\xe0") and "EncryptedPackage".encode("utf-16-le") in content


def main():
    path, first, count = sys.argv[1], int(sys.argv[2]), int(sys.argv[3])
    report = {"totalPages": None, "text": ""}
    try:
        extension = os.path.splitext(path)[1].lower()
        if extension in (".docx", ".xlsx") and is_locked(path):
            raise Told(LOCKED)
        if extension == ".pdf":
            pdf(path, report, first, count)
        elif extension == ".docx":
            word(path, report)
        elif extension == ".xlsx":
            sheets(path, report)
        else:
            with open(path, encoding="utf-8", errors="replace") as file:
                report["text"] = file.read(TEXT_CHARS + 1)
        if len(report["text"]) > TEXT_CHARS:
            report["text"] = report["text"][:TEXT_CHARS]
            report["isCut"] = True
    except (Told, ImportError) as error:
        report["error"] = str(error)
    except Exception as error:
        report["error"] = type(error).__name__
    sys.stdout.buffer.write(json.dumps(report, ensure_ascii=False).encode("utf-8", "replace"))


main()

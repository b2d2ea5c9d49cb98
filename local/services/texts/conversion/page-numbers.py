"""Makes the tables of contents and authorities of a Word paper ready to be printed by another office program.

`page-numbers.py mark PAPER TARGET` writes a copy and prints "ready", or "unnumbered" when only Word would fill in the
page numbers: the printed form of the copy then tells where headings and authorities stand. It prints nothing for a
paper without such tables. `page-numbers.py fill PAPER PRINTED TARGET` writes a copy with the numbers of that form.
"""

import re
import sys
import zipfile

BODY, NOTES, STYLES = "word/document.xml", "word/footnotes.xml", "word/styles.xml"
LINE_STYLE = re.compile(r'<w:name w:val="(?:toc \d|table of authorities)"/>.*?</w:style>', re.S | re.I)
REFERENCE = re.compile(
    r'<w:r><w:fldChar w:fldCharType="begin"/></w:r><w:r><w:instrText[^>]*> PAGEREF (\w+)[^<]*</w:instrText></w:r>'
    r'<w:r><w:fldChar w:fldCharType="separate"/></w:r><w:r></w:r><w:r><w:fldChar w:fldCharType="end"/></w:r>'
)
HIDDEN = r"<w:r><w:rPr><w:vanish/></w:rPr>"
AUTHORITY = re.compile(
    rf'{HIDDEN}<w:fldChar w:fldCharType="begin"/></w:r>{HIDDEN}<w:instrText[^>]*> TA \\l "(.*?)" \\s .*?</w:instrText>'
)
TABLE = re.compile(r'> TOA .*?<w:fldChar w:fldCharType="end"/></w:r></w:p>', re.S)
ENTRY = re.compile(r"(?:<w:p>|> TOA ).*?</w:p>", re.S)
# From so many pages on the table says only that the authority stands everywhere.
EVERYWHERE = 5


def copy_with(paper, target, texts):
    with zipfile.ZipFile(paper) as source, zipfile.ZipFile(target, "w", zipfile.ZIP_DEFLATED) as copy:
        for part in source.infolist():
            content = source.read(part)
            if part.filename in texts:
                content = texts[part.filename].encode()
            elif part.filename == STYLES:
                content = with_room_for_numbers(content.decode()).encode()
            copy.writestr(part, content)


def with_room_for_numbers(styles):
    """Word sets a number to the right of the words' own margin; other programs leave it out there."""
    return LINE_STYLE.sub(lambda style: re.sub(r'w:(right|end)="\d+"', r'w:\1="0"', style[0]), styles)


def mark(texts):
    count = iter(range(1, sys.maxsize))

    def with_place(field):
        number = next(count)
        name = f'<w:bookmarkStart w:id="{900000 + number}" w:name="authority{number}"/>'
        return f'{name}<w:bookmarkEnd w:id="{900000 + number}"/>{field[0]}'

    return {name: AUTHORITY.sub(with_place, text) for name, text in texts.items()}


def fill(texts, printed):
    import pypdf  # only a paper with such tables needs it

    paper = pypdf.PdfReader(printed)
    places = {
        name.lstrip("/"): paper.get_destination_page_number(place) + 1 for name, place in paper.named_destinations.items()
    }
    pages = {}
    for number, field in enumerate((field for text in texts.values() for field in AUTHORITY.finditer(text)), 1):
        if page := places.get(f"authority{number}"):
            pages.setdefault(field[1], set()).add(page)

    def with_pages(entry):
        words = "".join(re.findall(r"<w:t[^>]*>([^<]*)</w:t>", entry[0]))
        found = sorted(pages.get(words, ()))
        if not found or "<w:tab/>" in entry[0]:
            return entry[0]
        said = "passim" if len(found) >= EVERYWHERE else ", ".join(map(str, found))
        return entry[0].replace("</w:p>", f"<w:r><w:tab/></w:r><w:r><w:t>{said}</w:t></w:r></w:p>")

    body = TABLE.sub(lambda table: ENTRY.sub(with_pages, table[0]), texts[BODY])
    # As plain text: office programs leave out what a field shows there. An underline goes by its code in a printed name.
    numbered = REFERENCE.sub(lambda field: f"<w:r><w:t>{places[field[1].replace('_', '5F')]}</w:t></w:r>", body)
    return {**texts, BODY: numbered}


task, paper, *files = sys.argv[1:]
if not zipfile.is_zipfile(paper):
    sys.exit()  # An older form of file under this name has no such tables, and is printed as it is.
with zipfile.ZipFile(paper) as source:
    # Not every program calls the paper's body so; only our own leave the page numbers to Word.
    texts = {name: source.read(name).decode() for name in (BODY, NOTES) if name in source.namelist()}
body = texts.get(BODY, "")
if task == "fill":
    copy_with(paper, files[1], fill(texts, files[0]))
elif "> TOC " in body or "> TOA " in body:
    copy_with(paper, files[0], mark(texts))
    lacks_numbers = REFERENCE.search(body) or any("<w:tab/>" not in table for table in TABLE.findall(body))
    print("unnumbered" if lacks_numbers else "ready")

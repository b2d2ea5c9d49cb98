"""Assembles pages of the record into one indexed, stamped PDF: assemble_packet.py MANIFEST.json OUTPUT.pdf"""
import io
import json
import os
import re
import shutil
import subprocess
import sys
import tempfile
import unicodedata

import fitz
from PIL import Image, ImageOps, ImageSequence

LETTER = fitz.paper_rect("letter")
MARGIN = 72
SERIF, BOLD = "tiro", "tibo"
GREY = (0.35, 0.35, 0.35)
# The name by which the application knows that these are the record's own pages.
PRODUCER = "Tolvo evidence-packet"
LIGHT = 200  # of 255; a scan's paper is never quite white
SPECKS = 4  # dark points that dust leaves, fewer than any letter or digit has
PLAINER = dict(zip("‘’“”–—ŁłĐđıŒœ€", ["'", "'", '"', '"', "-", "-", "L", "l", "D", "d", "i", "OE", "oe", "EUR "]))
UNANSWERED = ("", "/Off")
HIDDEN = 2 | 32  # the flags of a field that nobody sees on a screen
COMMENTS_TOLD = 10
COMMENT_CHARS = 120
PICTURES = (".png", ".jpg", ".jpeg", ".tif", ".tiff", ".bmp", ".webp")
# Under any name the library would also open a PostScript file, which is a program that reads and deletes files.
FORMATS = "BMP GIF JPEG JPEG2000 PNG PPM TIFF WEBP".split()


class ManifestError(Exception):
    """What is wrong with a manifest, in words that say how to mend it."""


def read_pages(text, count):
    """'1-3, 7' as page numbers from 0; everything when nothing is said."""
    if text in (None, "", "all"):
        return list(range(count))
    pages = []
    for part in str(text).replace("–", "-").split(","):
        first, _, last = part.strip().partition("-")
        if not first.strip().isdigit() or (last and not last.strip().isdigit()):
            raise ManifestError(f"pages: {text!r} is not of the form 1-3, 7.")
        numbers = range(int(first), int(last or first) + 1)
        if not numbers or numbers[0] < 1 or numbers[-1] > count:
            raise ManifestError(f"pages: {part.strip()} is outside the file, which has {count} pages.")
        pages += [number - 1 for number in numbers]
    return pages


def open_source(path):
    """A PDF, or a picture as pages of their own."""
    if not os.path.isfile(path):
        raise ManifestError(
            f"{path} is not on this computer. Fetch it with materializeDocuments, or give the exhibit an insert."
        )
    if is_telephone_photo(path):
        return telephone_photo(path)
    if path.lower().endswith(PICTURES):
        return picture_pages(path)
    if not path.lower().endswith(".pdf"):
        raise ManifestError(f"{path} is neither a PDF nor a picture. Only the record's own pages go into a packet.")
    source = fitz.open(path)
    if source.needs_pass:
        raise ManifestError(f"{path} is locked with a password. Ask for a copy that opens without one.")
    return source


def is_telephone_photo(path):
    """They come in a form of their own, now and then under the name of another."""
    with open(path, "rb") as file:
        return file.read(12)[4:] in (b"ftypheic", b"ftypheix", b"ftyphevc", b"ftypmif1", b"ftypmsf1", b"ftypavif")


def telephone_photo(path):
    with tempfile.TemporaryDirectory() as folder:
        copy = os.path.join(folder, "photo.jpg")
        for command in (["heif-convert", "-q", "92", path, copy], ["sips", "-s", "format", "jpeg", path, "--out", copy]):
            if shutil.which(command[0]) and subprocess.run(command, capture_output=True).returncode == 0:
                return picture_pages(copy)
    raise ManifestError(f"{path} is a telephone's photo that can't be opened here. Ask for a JPEG or a PDF of it.")


def picture_pages(path):
    """A scan may hold several pages; a wide one gets a wide page."""
    document = fitz.open()
    with Image.open(path, formats=FORMATS) as picture:
        # Telephones hide further pictures in a photo: a map of its light, or a smaller copy.
        for frame in ImageSequence.Iterator(picture) if picture.format == "TIFF" else [picture]:
            buffer = io.BytesIO()
            ImageOps.exif_transpose(frame).convert("RGB").save(buffer, "JPEG", quality=90)
            width, height = (
                (LETTER.height, LETTER.width) if frame.width > frame.height else (LETTER.width, LETTER.height)
            )
            page = document.new_page(width=width, height=height)
            page.insert_image(fitz.Rect(36, 36, width - 36, height - 36), stream=buffer.getvalue())
    return document


def write_centred(page, lines, top):
    """Lines of (text, font, size), one below the other, broken where they are too wide."""
    for text, font, size in lines:
        for line in wrapped(text, font, size, page.rect.width - 2 * MARGIN):
            width = fitz.get_text_length(line, fontname=font, fontsize=size)
            page.insert_text(((page.rect.width - width) / 2, top), line, fontname=font, fontsize=size)
            top += size * 1.35
        top += size * 0.5


def wrapped(text, font, size, width):
    lines, line = [], ""
    for word in printable(text).split():
        longer = f"{line} {word}".strip()
        if line and fitz.get_text_length(longer, fontname=font, fontsize=size) > width:
            lines.append(line)
            line = word
        else:
            line = longer
    return [*lines, line]


def printable(text):
    """The built-in typefaces know the Latin letters only: others lose their accents."""
    whole = unicodedata.normalize("NFC", str(text))
    return "".join(character if ord(character) < 256 else latin(character) for character in whole)


def latin(character):
    known = unicodedata.normalize("NFKD", PLAINER.get(character, character)).encode("latin-1", "ignore")
    return known.decode("latin-1") or "?"


def take_page(packet, source, number):
    """The page as it looks in its file. Copying leaves form fields behind, so their answers become plain marks."""
    for field, kind, _ in source[number].annot_xrefs():
        if kind != fitz.PDF_ANNOT_WIDGET:
            continue
        if is_drawn(source, field):
            source.xref_set_key(field, "Subtype", "/Stamp")
            # It leads to the form's other fields, and these to pages that were not asked for.
            source.xref_set_key(field, "Parent", "null")
        elif not is_hidden(source, field) and answer(source, field) not in UNANSWERED:
            raise ManifestError(
                f"{source.name}, page {number + 1}: the answers in this form are stored, but not drawn. Ask for a copy that was printed to PDF."
            )
    packet.insert_pdf(source, from_page=number, to_page=number)


def take_pages(document, part):
    """What an exhibit names of its file, turned as it says; answers the pages' places in the document."""
    turn = int(part.get("turn") or 0)
    if turn % 90:
        raise ManifestError(f"turn: {turn} is not 90, 180 or 270.")
    first = document.page_count
    with open_source(part["file"]) as source:
        for number in read_pages(part.get("pages"), source.page_count):
            take_page(document, source, number)
            page = document[-1]
            page.set_rotation((page.rotation + turn) % 360)
    return range(first, document.page_count)


def is_drawn(source, field):
    """A field has one picture, or one for each of its states."""
    kind, picture = source.xref_get_key(field, "AP/N")
    state = source.xref_get_key(field, "AS")[1]
    has_one = kind == "xref" and source.xref_is_stream(int(picture.split()[0]))
    return has_one or source.xref_get_key(field, f"AP/N{state}")[0] != "null"


def is_hidden(source, field):
    kind, flags = source.xref_get_key(field, "F")
    return kind == "int" and int(flags) & HIDDEN != 0


def answer(source, field):
    """What is ticked says so itself; what is typed may be kept with the fields of the same name."""
    values = (source.xref_get_key(field, key) for key in ("AS", "V", "Parent/V"))
    # A digital signature is a record of its own, and most of them show nothing on the page.
    return next((value for kind, value in values if kind not in ("null", "xref", "dict")), "")


def slip_sheet(packet, exhibit):
    page = packet.new_page(width=LETTER.width, height=LETTER.height)
    lines = [(exhibit["label"], BOLD, 30)]
    if exhibit.get("title"):
        lines.append((exhibit["title"], SERIF, 15))
    if exhibit.get("insert"):
        lines.append((f"To be inserted: {exhibit['insert']}", SERIF, 12))
    write_centred(page, lines, LETTER.height * 0.42)


def assemble(manifest):
    """The packet, where each exhibit begins in it, from page 1, and which of its pages are the record's own."""
    packet, starts, record = fitz.open(), [], []
    for exhibit in manifest["exhibits"]:
        if unknown := sorted(set(exhibit) - {"label", "title", "file", "pages", "turn", "insert"}):
            raise ManifestError(f"Unknown in an exhibit: {', '.join(unknown)}.")
        if not exhibit.get("label") or not (exhibit.get("file") or exhibit.get("insert")):
            raise ManifestError(
                'Each exhibit needs a "label", and a "file" with its pages or an "insert" that says what is to be added.'
            )
        first = packet.page_count
        if manifest.get("slip_sheets", True) or exhibit.get("insert"):
            slip_sheet(packet, exhibit)
        if exhibit.get("file"):
            record += take_pages(packet, exhibit)
        starts.append(first + 1)
    return packet, starts, record


def index_pages(manifest, starts):
    """Title and index; how many pages they take shifts every number in them."""
    exhibits = list(zip(manifest["exhibits"], starts))
    taken = 1
    while True:
        index = fitz.open()
        page, top = new_index_page(index, manifest)
        links = []
        for exhibit, start in exhibits:
            lines = wrapped(
                f"{exhibit['label']}. {exhibit.get('title') or exhibit.get('insert') or ''}".strip(" ."), SERIF, 12, 400
            )
            if top + len(lines) * 16 > LETTER.height - MARGIN:
                page, top = new_index_page(index, None)
            number = str(start + taken)
            for line in lines:
                page.insert_text((MARGIN, top), line, fontname=SERIF, fontsize=12)
                top += 16
            width = fitz.get_text_length(number, fontname=SERIF, fontsize=12)
            page.insert_text((LETTER.width - MARGIN - width, top - 16), number, fontname=SERIF, fontsize=12)
            draw_leader(page, lines[-1], width, top - 16)
            links.append(
                (page.number, fitz.Rect(MARGIN, top - 16 * len(lines) - 12, LETTER.width - MARGIN, top - 12), start)
            )
            top += 8
        if index.page_count == taken:
            return index, links
        taken = index.page_count


def new_index_page(index, manifest):
    page = index.new_page(width=LETTER.width, height=LETTER.height)
    if not manifest:
        return page, MARGIN + 12
    heading = [(line, BOLD, 12) for line in manifest.get("caption", [])] + [(manifest["title"], BOLD, 16)]
    write_centred(page, heading, MARGIN + 12)
    top = (
        MARGIN
        + 40
        + sum(
            len(wrapped(text, font, size, LETTER.width - 2 * MARGIN)) * size * 1.35 + size * 0.5
            for text, font, size in heading
        )
    )
    return page, top


def draw_leader(page, text, number_width, top):
    left = MARGIN + fitz.get_text_length(text, fontname=SERIF, fontsize=12) + 6
    right = LETTER.width - MARGIN - number_width - 6
    if right > left:
        page.draw_line((left, top), (right, top), color=GREY, width=0.5, dashes="[1 3] 0")


def stamp(packet, record, stamps):
    """A number on each page of the record, readable however the page is turned."""
    prefix, number, digits = stamps.get("prefix", ""), int(stamps.get("start", 1)), int(stamps.get("digits", 6))
    for page in (packet[place] for place in record):
        text = printable(f"{prefix}{number:0{digits}d}")
        page.wrap_contents()
        box = free_place(page, fitz.get_text_length(text, fontname="helv", fontsize=9) + 6)
        page.draw_rect(box * page.derotation_matrix, color=None, fill=(1, 1, 1))
        start = fitz.Point(box.x0 + 3, box.y1 - 4) * page.derotation_matrix
        page.insert_text(start, text, fontname="helv", fontsize=9, rotate=page.rotation)
        number += 1
    return f"{prefix}{int(stamps.get('start', 1)):0{digits}d}", f"{prefix}{number - 1:0{digits}d}"


def free_place(page, width):
    """At the lower right, or else where it hides no words and no number that the page has already."""
    _, _, right, bottom = page.rect
    columns = (right - width - 21, (right - width) / 2, 21)
    boxes = [fitz.Rect(left, top, left + width, top + 13) for top in (bottom - 23, 10) for left in columns]
    for box in boxes:
        if sorted(page.get_pixmap(clip=box, colorspace=fitz.csGRAY, alpha=False).samples)[SPECKS] > LIGHT:
            return box
    return boxes[0]


def build(manifest):
    if not manifest.get("title") or not manifest.get("exhibits"):
        raise ManifestError('The manifest needs a "title" and "exhibits".')
    packet, starts, record = assemble(manifest)
    stamped = stamp(packet, record, manifest["bates"]) if manifest.get("bates") else None
    index, links = index_pages(manifest, starts)
    before = index.page_count
    packet.insert_pdf(index, start_at=0)
    for number, place, start in links:
        packet[number].insert_link({"kind": fitz.LINK_GOTO, "from": place, "page": start + before - 1})
    outline = [[1, "Index", 1]]
    outline += [[1, exhibit["label"], start + before] for exhibit, start in zip(manifest["exhibits"], starts)]
    packet.set_toc(outline)
    packet.set_metadata({"title": manifest["title"], "producer": PRODUCER})
    return packet, stamped


def save(document, output):
    """Written beside the file first: a failure leaves the earlier version whole."""
    os.makedirs(os.path.dirname(output) or ".", exist_ok=True)
    document.save(output + ".part", garbage=3, deflate=True)
    os.replace(output + ".part", output)


def tell_comments(document):
    """On the page a colleague's "our weak point" is a small sign at most; whoever gets the file reads it."""
    comments = [
        f"- page {page.number + 1}: {' '.join(note.info['content'].split())[:COMMENT_CHARS]}"
        for page in document
        for note in page.annots()
        # Its words stand on the page.
        if note.type[0] != fitz.PDF_ANNOT_FREE_TEXT and note.info["content"].strip()
    ]
    if comments:
        print("Comments in the sources go along. Name them in your reply; a copy that was printed to PDF has none:")
        print("\n".join(comments[:COMMENTS_TOLD]))


def tell_other_pages(exhibits):
    """A transcript begins to count behind its cover: page 47 of the file may be another than page 47 of the deposition."""
    for exhibit in exhibits:
        named = re.search(r"\bpages? (\d+(?:(?:, | and | to | ?[-–] ?|, and )\d+)*)", exhibit.get("title") or "")
        if not named or not str(exhibit.get("file", "")).lower().endswith(".pdf"):
            continue
        with fitz.open(exhibit["file"]) as source:
            taken = [printed_number(source[number]) for number in read_pages(exhibit.get("pages"), source.page_count)]
        wanted = [int(number) for number in re.findall(r"\d+", named[1])]
        if None not in taken and (wanted[0], wanted[-1]) != (taken[0], taken[-1]):
            numbers = ", ".join(map(str, taken[:10]))
            print(
                f'{exhibit["label"]} is called "{named[0]}", and its pages bear the numbers {numbers}. Take the pages that are meant: "pages" counts those of the file.'
            )


def printed_number(page):
    """It stands alone on the first line or the last."""
    lines = {}
    for _, _, _, bottom, word, *_ in page.get_text("words"):
        lines.setdefault(round(bottom / 4), []).append(word)
    edges = [lines[place] for place in (min(lines), max(lines))] if lines else []
    return next((int(words[0]) for words in edges if len(words) == 1 and words[0].isdecimal()), None)


def main(arguments):
    if len(arguments) != 2 or not arguments[1].lower().endswith(".pdf"):
        raise ManifestError(__doc__)
    with open(arguments[0], encoding="utf-8") as file:
        manifest = json.load(file)
    packet, stamped = build(manifest)
    output = arguments[1]
    save(packet, output)
    numbers = f", stamped {stamped[0]} to {stamped[1]}" if stamped else ""
    print(f"Wrote {output}: {len(manifest['exhibits'])} exhibits, {packet.page_count} pages{numbers}.")
    tell_other_pages(manifest["exhibits"])
    tell_comments(packet)


if __name__ == "__main__":
    try:
        main(sys.argv[1:])
    except (ManifestError, json.JSONDecodeError, OSError, RuntimeError) as error:
        sys.exit(str(error))

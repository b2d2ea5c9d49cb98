"""Reads slides that PowerPoint saved before 2007: records in records, each saved state with a list of what it changed."""

import struct

from problem import Problem

LOCKED_TOKEN = 0xF3D1C4DF
SAVED, PLACES = 0x0FF5, 0x1772
LIST, ENTRY, SLIDE_FACTS, NOTES_LIST = 0x0FF0, 0x03F3, 0x03EF, 2
TEXT_BEGINS, TEXT_ELSEWHERE, WIDE_TEXT, NARROW_TEXT = 0x0F9F, 0x0F9E, 0x0FA0, 0x0FA8


def open_ppt(path, _):
    import olefile

    with olefile.OleFileIO(path) as container:
        if container.exists("EncryptedPackage"):
            raise Problem("password_locked")
        if not container.exists("PowerPoint Document"):
            raise Problem("no_reader")
        file = container.openstream("PowerPoint Document").read()
        token, last_saved = struct.unpack_from("<2I", container.openstream("Current User").read(), 12)
    if token == LOCKED_TOKEN:
        raise Problem("password_locked")
    places, document = find_places(file, last_saved)
    slides, notes = [], {}
    for kind, instance, start, end in records(file, places[document]):
        if kind == LIST and instance == 0:
            slides = read_list(file, start, end)
        elif kind == LIST and instance == NOTES_LIST:
            notes = {slide_id: places.get(place) for place, slide_id, _ in read_list(file, start, end)}
    pages = []
    for place, _, outline in slides:
        texts, notes_id = read_shapes(file, places[place], outline)
        spoken = read_shapes(file, notes[notes_id], [])[0] if notes.get(notes_id) else []
        pages.append("\n".join(texts + (["Notes:", *spoken] if spoken else [])))
    return {"pages": pages}


def records(file, start, end=None):
    """The records in a stretch of the file; without an end those inside the record that begins there."""
    if end is None:
        start, end = start + 8, start + 8 + struct.unpack_from("<I", file, start + 4)[0]
    while start + 8 <= min(end, len(file)):
        head, kind, size = struct.unpack_from("<HHI", file, start)
        yield kind, head >> 4, start + 8, start + 8 + size
        start += 8 + size


def find_places(file, saved):
    """Where the current state of each part lies, and which part is the document. Earlier states stay in the file."""
    places, document, seen = {}, None, set()
    while saved and saved not in seen:
        seen.add(saved)
        before, listing, part = struct.unpack_from("<3I", file, saved + 16)
        document = part if document is None else document
        end = listing + 8 + struct.unpack_from("<I", file, listing + 4)[0]
        at = listing + 8
        while at + 4 <= end:
            (head,) = struct.unpack_from("<I", file, at)
            first, count = head & 0xFFFFF, head >> 20
            for index, place in enumerate(struct.unpack_from(f"<{count}I", file, at + 4)):
                places.setdefault(first + index, place)
            at += 4 + 4 * count
        saved = before
    return places, document


def read_list(file, start, end):
    """The slides in their order, with the titles and texts that stand in their outline."""
    slides = []
    for kind, _, at, until in records(file, start, end):
        if kind == ENTRY:
            place, _, _, slide_id = struct.unpack_from("<4I", file, at)
            slides.append((place, slide_id, []))
        elif slides and kind == TEXT_BEGINS:
            slides[-1][2].append("")
        elif slides and slides[-1][2] and kind in (WIDE_TEXT, NARROW_TEXT):
            slides[-1][2][-1] = words(file[at:until], kind)
    return slides


def read_shapes(file, place, outline):
    """The texts of a slide's shapes, and the number of its notes."""
    texts, notes_id, left = [], None, dict(enumerate(outline))
    waiting = [records(file, place)]
    while waiting:
        record = next(waiting[-1], None)
        if record is None:
            waiting.pop()
            continue
        kind, _, start, end = record
        if kind == SLIDE_FACTS:
            (notes_id,) = struct.unpack_from("<I", file, start + 16)
        elif kind == TEXT_ELSEWHERE:
            texts.append(left.pop(struct.unpack_from("<I", file, start)[0], ""))
        elif kind in (WIDE_TEXT, NARROW_TEXT):
            texts.append(words(file[start:end], kind))
        elif file[start - 8] & 15 == 15 and len(waiting) < 50:
            waiting.append(records(file, start, end))
    return [text for text in [*texts, *left.values()] if text.strip()], notes_id


def words(content, kind):
    text = content.decode("utf-16-le" if kind == WIDE_TEXT else "latin-1", "replace")
    return text.replace("\r", "\n").replace("\x0b", "\n")

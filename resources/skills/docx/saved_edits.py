"""People change a paper after it was built. Building it again from an older build file must not undo that."""
import io
import json
import os
import re
import sys
import zipfile
from difflib import SequenceMatcher, get_close_matches
from xml.sax.saxutils import unescape

from package import DOCUMENT
from page import OVER_EDITS, SpecError, workspace
from structure import STRUCTURE, digest, read_structure

# The builder counts anew each time.
COUNTED = re.compile(r"Word limit: |Words in this filing: ")
# Word writes these tables anew, with the pages.
MADE_BY_WORD = re.compile(r'<w:pStyle w:val="(?:Tolvo)?(?:TOC\d|TableofAuthorities)"')
LINES_TOLD = 12
LINE_CHARS = 300


def refuse_to_undo(path, data):
    if OVER_EDITS in sys.argv or not os.path.exists(path):
        return
    with open(path, "rb") as file:
        present = file.read()
    if is_set_in_word(path, present):
        raise SpecError(
            f"Nothing was written: somebody has set {path} in Word, and built anew it would lose that. Change its words"
            ' where they stand: write [{"find": "words of one paragraph", "replace": "its new words"}] to'
            " .tolvo/build/changes.json and run python3 .tolvo/skills/docx/change_words.py .tolvo/build/changes.json"
            f' "{path}". Without arguments it tells how to add and remove paragraphs.'
            f" Add {OVER_EDITS} only where the attorney has asked for a new layout."
        )
    if not os.path.exists(record_of(path)):
        return
    with open(record_of(path), encoding="utf-8") as file:
        built = json.load(file)
    saved = lines_of(present)
    if undone := find_undone(built, saved, lines_of(data)):
        told = "\n".join(f"- {line[:LINE_CHARS]}" for line in undone[:LINES_TOLD])
        more = f"\nand {len(undone) - LINES_TOLD} more" if len(undone) > LINES_TOLD else ""
        raise SpecError(
            f"Nothing was written: somebody has changed {path} since it was built, and the build file doesn't know of it:"
            f"\n{told}{more}\nRead the paper as it stands, bring all of this into the build file, and run this again."
            f" Add {OVER_EDITS} only where the attorney has asked for these very changes to be taken back."
        )


def is_set_in_word(path, data):
    """Whether the look of the file is somebody's work: that of another program, or changed since it was built here."""
    try:
        with zipfile.ZipFile(io.BytesIO(data)) as archive:
            names = archive.namelist()
            model = read_structure(archive.read(STRUCTURE).decode("utf-8")) if STRUCTURE in names else None
            document = archive.read(DOCUMENT).decode("utf-8-sig")
    except (zipfile.BadZipFile, KeyError, ValueError):
        return False
    # Word leaves it out. Earlier versions of the builder knew only the words.
    return model is None or ("body" in model and model["body"] != digest(document))


def remember(path, data):
    """What people change is told later by what was built. Only a matter's workspace has build files to keep it beside."""
    if os.path.isdir(build_folder()):
        os.makedirs(os.path.dirname(record_of(path)), exist_ok=True)
        with open(record_of(path), "w", encoding="utf-8") as file:
            json.dump(lines_of(data), file, ensure_ascii=False)


def build_folder():
    return os.path.join(workspace(), ".tolvo", "build")


def record_of(path):
    inside = os.path.relpath(os.path.abspath(path), os.path.abspath(workspace()))
    return os.path.join(build_folder(), "as-built", f"{inside.replace('..', '_')}.json")


def lines_of(data):
    try:
        with zipfile.ZipFile(io.BytesIO(data)) as archive:
            xml = archive.read(DOCUMENT).decode("utf-8-sig")
    except (zipfile.BadZipFile, KeyError):
        return []
    texts = (
        unescape("".join(re.findall(r"<w:t(?: [^>]*)?>([^<]*)</w:t>", part.replace("<w:tab/>", "<w:t> </w:t>"))))
        # The editor has an address in one paragraph, the builder a paragraph for each of its lines.
        for part in re.split(r"</w:p>|<w:br/>", xml)
        if not MADE_BY_WORD.search(part)
    )
    lines = (" ".join(text.split()) for text in texts)
    return [line for line in lines if line and not COUNTED.match(line)]


def find_undone(built, saved, new):
    """A line that the new text words differently from both is a revision of it, and nobody's change is lost."""
    undone = []
    for kind, start, end, first, last in SequenceMatcher(None, built, saved, autojunk=False).get_opcodes():
        if kind == "equal":
            continue
        before, after = built[start:end], saved[first:last]
        for line in after:
            if line in new:
                continue
            old, made = nearest(line, before), nearest(line, new)
            if made is None and old is None:
                undone.append(f"added: {line}")
            elif made is not None and old is not None and likeness(made, old) > likeness(made, line):
                undone.append(f"changed to: {line}")
        gone = [line for line in before if line in new and line not in saved and nearest(line, after) is None]
        undone += [f"removed: {line}" for line in gone]
    return undone


def nearest(line, lines):
    return next(iter(get_close_matches(line, lines, 1, 0.6)), None)


def likeness(one, other):
    return SequenceMatcher(None, one, other, autojunk=False).ratio()

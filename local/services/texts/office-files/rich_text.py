"""Reads papers in the rich text format: groups in braces, each a text, a setting or a part of its own."""

import re

from hidden_in_word import UNSEEN, WHITE, hides
from margins_and_signs import MARGINS, with_parts

TOKEN = re.compile(rb"\\([a-zA-Z]{1,32})(-?\d{1,10})? ?|\\'([0-9a-fA-F]{2})|\\([^a-zA-Z])|([{}])|([^\\{}\r\n]+)|[\r\n]+", re.S)
SIGNS = {
    "par": "\n", "sect": "\f", "page": "\f", "line": "\n", "cell": "\t", "nestcell": "\t", "row": "\n", "nestrow": "\n",
    "tab": "\t", "emdash": "—", "endash": "–", "bullet": "•", "lquote": "‘", "rquote": "’", "ldblquote": "“",
    "rdblquote": "”", "emspace": " ", "enspace": " ", "~": " ", "_": "-", "\\": "\\", "{": "{", "}": "}", "\n": "\n",
    "\r": "\n",
}  # fmt: skip
# Groups that are no words of the paper; those that say themselves that they may be passed over are as well.
SETTINGS = set("fonttbl colortbl stylesheet info pict object objdata fldinst filetbl listtable revtbl xe tc".split())
READ_ANYWAY = {"shptxt", "footnote", "annotation", "fldrslt"}
EDGES = set("header headerl headerr headerf footer footerl footerr footerf".split())
PARTS = {**{name: MARGINS for name in EDGES}, "footnote": "Footnotes", "annotation": "Comments"}
CHARSETS = {128: "cp932", 129: "cp949", 134: "cp936", 136: "cp950", 161: "cp1253", 162: "cp1254", 177: "cp1255",
            178: "cp1256", 186: "cp1257", 204: "cp1251", 238: "cp1250"}  # fmt: skip
MAX_PROPERTIES = 20_000
MAX_BASES = 20
MARKS = {"\n", "\t", "\f"}


class Grounds:
    """What lies behind the words: colours of letters, paragraphs, cells and boxes, whichever is nearest."""

    def __init__(self, content):
        table = re.search(rb"\\colortbl([^{}]*)", content)
        parts = [re.findall(rb"\\(?:red|green|blue)(\d+)", entry) for entry in (table[1] if table else b"").split(b";")]
        self.colours = ["%02X%02X%02X" % tuple(map(int, part)) if len(part) == 3 else "" for part in parts]
        # Some programs leave a paragraph's colour to its style, or to the one that this is based on.
        self.styles = {int(number): look for number, look in re.findall(rb"\{\\s(\d+)([^{}]*);\}", content)}
        self.content, self.cells, self.next, self.at = content, [], None, 0
        # Tables in tables tell their colours behind their words.
        self.has_inner = bool(re.search(rb"\\nesttableprops[^{}]{0,9999}\\cl(?:cbpat|shdng)[1-9]", content))
        self.is_behind = b"\\pict" in content or content.count(b"\\shpinst") > content.count(b"\\shptxt")

    def colour(self, number):
        return self.colours[number] if number is not None and 0 <= number < len(self.colours) else ""

    def is_shaded(self, number):
        """Nothing where a setting leaves the ground as it is."""
        colour = self.colour(number)
        return not WHITE.fullmatch(colour) if colour else None

    def changed(self, look, name, number):
        """How words look behind a setting, of which some also tell the cells of a row before their words come."""
        if name in RESET:
            return {key: value for key, value in look.items() if key not in RESET[name]}
        if name in SHADINGS:
            return {**look, SHADINGS[name]: True} if number else look
        if name in ("highlight", "chcbpat", "cbpat"):
            return {**look, name: self.is_shaded(number)}
        if name in ("v", "cf", "fs", "s", "intbl", "itap"):
            return {**look, name: 1 if number is None else number}
        if name == "trowd":
            self.cells, self.next, self.at = [], None, 0
        elif name == "clcbpat":
            self.next = self.is_shaded(number)
        elif name == "clshdng" and number:
            self.next = True
        elif name == "cellx":
            self.cells.append(self.next)
            self.next = None
        elif name == "cell":
            self.at += 1
        elif name == "row":
            self.at = 0
        return look

    def of_style(self, number):
        for _ in range(MAX_BASES):
            said = dict(re.findall(rb"\\(cbpat|sbasedon)(\d+)", self.styles.get(number, b"")))
            if b"cbpat" in said or b"sbasedon" not in said:
                return self.is_shaded(int(said.get(b"cbpat", -1)))
            number = int(said[b"sbasedon"])
        return None

    def of_box(self, end):
        """Of the one whose words begin there."""
        # Its properties stand before them.
        look = self.content[max(0, end - MAX_PROPERTIES) : end].rpartition(b"\\shpinst")[2]
        said = dict(re.findall(rb"\\sn (\w+)\}\s*\{\\sv (-?\d+)", look))
        if said.get(b"fFilled") == b"0":
            return self.is_behind
        return said.get(b"fillType", b"0") != b"0" or int(said.get(b"fillColor", 0xFFFFFF)) & 0xF0F0F0 != 0xF0F0F0

    def behind(self, look):
        cell = self.cells[self.at] if look.get("intbl") and self.at < len(self.cells) else None
        if look.get("itap", 0) > 1 and self.has_inner:
            cell = True
        own = [look.get(name) for name in ("highlight", "chcbpat", "cbpat")]
        found = (*own, self.of_style(look.get("s")), cell, look.get("box"))
        return next((ground for ground in found if ground is not None), False)


RESET = {"plain": {"v", "cf", "fs", "highlight", "chcbpat"}, "pard": {"cbpat", "s", "intbl", "itap"}}
# Patterns, by the colour that they are laid over.
SHADINGS = {"chshdng": "chcbpat", "shading": "cbpat"}


def read_rtf(content):
    """The paper's own text, and that of its other parts by their titles."""
    content = without_raw_bytes(content)
    parts, unseen, grounds = {"": []}, [], Grounds(content)
    state = {"part": "", "is_silent": False, "is_deleted": False, "skip": 1, "encoding": "cp1252", "is_font": False}
    state["look"] = {}
    outer, fonts, font, usual, to_skip, is_optional = [], {}, 0, "cp1252", 0, False

    def say(text):
        if state["is_silent"] or state["is_deleted"]:
            return
        look = state["look"]
        if text in MARKS:
            unseen.append(text)
        elif {"v", "cf", "fs"} & look.keys():
            said = {"vanish": str(look.get("v", 0)), "sz": str(look.get("fs", "")), "color": grounds.colour(look.get("cf"))}
            if hides(said) and hides({**said, "ground": grounds.behind(look)}):
                unseen.append(text)
                return
        parts.setdefault(state["part"], []).append(text)

    waiting = bytearray()
    for match in TOKEN.finditer(content):
        word, value, code, sign, brace, plain = match.groups()
        # Some letters take two codes.
        if code and to_skip == 0:
            waiting.append(int(code, 16))
            continue
        if waiting:
            say(waiting.decode(state["encoding"], "replace"))
            waiting.clear()
        if code:
            to_skip -= 1
        elif brace == b"{":
            outer.append(dict(state))
            to_skip = 0
        elif brace == b"}":
            state = outer.pop() if outer else state
            to_skip = 0
        elif plain:
            text = plain[to_skip:]
            to_skip = max(0, to_skip - len(plain))
            say(text.decode(state["encoding"], "replace"))
        elif sign == b"*":
            is_optional = True
            continue
        elif sign:
            say(SIGNS.get(sign.decode("latin-1"), ""))
        elif word:
            name, number = word.decode(), int(value) if value else None
            if not state["is_silent"]:
                state["look"] = grounds.changed(state["look"], name, number)
            if name in PARTS:
                state.update(part=PARTS[name], is_silent=False)
                say("\n")
            elif name in SETTINGS or (is_optional and name not in READ_ANYWAY):
                state.update(is_silent=True, is_font=name == "fonttbl")
            elif name in READ_ANYWAY:
                state["is_silent"] = False
                if name == "shptxt":
                    state["look"] = {"box": grounds.of_box(match.start())}
            elif name in SIGNS:
                say(SIGNS[name])
            elif name == "u" and number is not None:
                # Letters outside the first plane come as two halves.
                say(chr(number % 0x10000))
                to_skip = state["skip"]
            elif name == "uc":
                state["skip"] = number or 0
            elif name == "deleted":
                state["is_deleted"] = number != 0
            elif name == "plain":
                state["is_deleted"] = False
            elif name == "ansicpg" and number:
                usual = state["encoding"] = encoding_of(number)
            elif name == "f" and state["is_font"]:
                font = number
            elif name == "fcharset" and number in CHARSETS:
                fonts[font] = CHARSETS[number]
            elif name == "f":
                state["encoding"] = fonts.get(number, usual)
        is_optional = False
    parts[UNSEEN] = unseen
    joined = {title: "".join(text) for title, text in parts.items()}
    return {title: text.encode("utf-16-le", "surrogatepass").decode("utf-16-le", "replace") for title, text in joined.items()}


def without_raw_bytes(content):
    """Pictures may stand there as they are, with braces in them by chance."""
    parts, at = [], 0
    for raw in re.finditer(rb"\\bin(\d{1,10}) ?", content):
        if raw.start() >= at:
            parts.append(content[at : raw.start()])
            at = raw.end() + int(raw[1])
    return b"".join([*parts, content[at:]])


def encoding_of(page):
    try:
        "".encode(f"cp{page}")
        return f"cp{page}"
    except LookupError:
        return "cp1252"


def open_rtf(path, _):
    with open(path, "rb") as file:
        parts = read_rtf(file.read())
    return with_parts(parts)

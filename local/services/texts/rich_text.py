"""Reads papers in the rich text format: groups in braces, each a text, a setting or a part of its own."""

import re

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


def read_rtf(content):
    """The paper's own text, and that of its other parts by their titles."""
    parts = {"": []}
    state = {"part": "", "is_silent": False, "is_deleted": False, "skip": 1, "encoding": "cp1252", "is_font": False}
    outer, fonts, font, usual, to_skip, is_optional = [], {}, 0, "cp1252", 0, False

    def say(text):
        if not state["is_silent"] and not state["is_deleted"]:
            parts.setdefault(state["part"], []).append(text)

    waiting = bytearray()
    for word, value, code, sign, brace, plain in (match.groups() for match in TOKEN.finditer(without_raw_bytes(content))):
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
            if name in PARTS:
                state.update(part=PARTS[name], is_silent=False)
                say("\n")
            elif name in SETTINGS or (is_optional and name not in READ_ANYWAY):
                state.update(is_silent=True, is_font=name == "fonttbl")
            elif name in READ_ANYWAY:
                state["is_silent"] = False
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

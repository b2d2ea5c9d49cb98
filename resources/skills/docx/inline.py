"""Reads the small markup of a text: **bold**, *italic*, __underline__, ~~struck~~, and [^1] for a footnote."""
import re

MARKS = ("bold", "italic", "underline", "strikethrough")
ESCAPABLE = "\\*_~"


def parse(text):
    """The text as (characters, marks) pairs, neighbours with the same marks merged."""
    runs, buffer, on = [], [], dict.fromkeys(MARKS, False)

    def flush():
        if buffer:
            marks = tuple(mark for mark in MARKS if on[mark])
            characters = "".join(buffer)
            buffer.clear()
            if runs and runs[-1][1] == marks:
                runs[-1] = (runs[-1][0] + characters, marks)
            else:
                runs.append((characters, marks))

    def toggle(mark, marker, at, length):
        """A marker counts only when it can close what is open, or when something later closes it."""
        if on[mark] and can_close(text, at, length):
            flush()
            on[mark] = False
            return True
        if not on[mark] and can_open(text, at, length) and closes_later(text, at + length, marker):
            flush()
            on[mark] = True
            return True
        return False

    at = 0
    while at < len(text):
        character = text[at]
        if character == "\\" and text[at + 1 : at + 2] and text[at + 1] in ESCAPABLE:
            buffer.append(text[at + 1])
            at += 2
            continue
        if character not in "*_~":
            buffer.append(character)
            at += 1
            continue
        length = run_length(text, at)
        if character == "*":
            left, opens = length, []
            if can_close(text, at, length):
                flush()
                if on["bold"] and left >= 2:
                    on["bold"], left = False, left - 2
                if on["italic"] and left >= 1:
                    on["italic"], left = False, left - 1
            if left and can_open(text, at, length):
                after = at + length
                if not on["bold"] and left >= 2 and closes_later(text, after, "**"):
                    opens.append("bold")
                    left -= 2
                if not on["italic"] and left >= 1 and closes_later(text, after, "*"):
                    opens.append("italic")
                    left -= 1
            buffer.append("*" * left)
            if opens:
                flush()
                on.update(dict.fromkeys(opens, True))
        elif (
            character == "_"
            and length == 4
            and on["underline"]
            and can_close(text, at, 2)
            and can_open(text, at + 2, 2)
        ):
            pass  # One underlined piece ends and the next begins: the line goes on.
        elif length != 2 or not toggle(*(("underline", "__") if character == "_" else ("strikethrough", "~~")), at, 2):
            buffer.append(character * length)
        at += length
    flush()
    return runs


# Where documents lie in the workspace: a reader knows no such place.
OWN_FOLDER = re.compile(r"(?<![^\s\[;,])(?:sources|Generated Documents)/(?=[^\s\])])")
# "§" and "¶" end no line without their number. What stands in brackets is looked for as it was typed.
BEHIND_SIGN = re.compile(r"(?<=[§¶]) (?=\w)(?![^\[\]]*\])")


def typeset(text):
    """Sets spaces and quotation marks as printers do, but leaves the marks of a record citation in brackets."""
    text = BEHIND_SIGN.sub("\u00a0", text)
    pieces = re.split(r'(\[[^\[\]]*: "[^\]]*\])', text)
    return "".join(OWN_FOLDER.sub("", piece) if number % 2 else curl(piece) for number, piece in enumerate(pieces))


def curl(text):
    opening = r"(?:(?<=^)|(?<=[\s(\[{—–/“‘]))([*_~]*)"
    text = re.sub(opening + r'"(?=\S)', r"\1“", text)
    text = re.sub(r"(?<!\d)\"|(?<=\d)\"(?=[\s.,;:)\]]|$)", "”", text) if "“" in text else text
    text = re.sub(opening + r"'(?=\d0s|[Tt]is\b)", r"\1’", text)
    text = re.sub(opening + r"'(?=\S)", r"\1‘", text)
    return re.sub(r"(?<!\d)'|(?<=\d)'(?=s\b)", "’", text)


def bold(text):
    """All of it in bold, also where it is marked so already or ends with a blank."""
    words = text.replace("**", "").strip()
    return f"**{words}**" if words else ""


def plain(text):
    """The text as it reads, without markup and footnote marks."""
    return re.sub(r"\[\^[^\]]+\]", "", "".join(characters for characters, _ in parse(text or "")))


def run_length(text, at):
    end = at
    while end < len(text) and text[end] == text[at]:
        end += 1
    return end - at


def can_open(text, at, length):
    before, after = text[at - 1 : at] if at else "", text[at + length : at + length + 1]
    return bool(after) and not after.isspace() and not before.isalnum()


def can_close(text, at, length):
    before, after = text[at - 1 : at] if at else "", text[at + length : at + length + 1]
    return bool(before) and not before.isspace() and not after.isalnum()


def closes_later(text, start, marker):
    at = start
    while at < len(text):
        if text[at] == "\\" and text[at + 1 : at + 2] and text[at + 1] in ESCAPABLE:
            at += 2
        elif text[at] != marker[0]:
            at += 1
        else:
            length = run_length(text, at)
            usable = {"*": length % 2 == 1, "**": length >= 2, "~~": length == 2, "__": length in (2, 4)}[marker]
            if at > start and usable and can_close(text, at, length if marker[0] == "*" else 2):
                return True
            at += length
    return False

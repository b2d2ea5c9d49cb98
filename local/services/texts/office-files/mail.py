"""Reads e-mails and web pages: which headers are shown, and which words of their markup can be seen."""

import base64
import datetime
import re
import typing

from hidden_in_page import UNSEEN_IN_PAGE, Markup, PageLooks
from problem import Problem

SIGNS = {"none": "", "disc": "• ", "circle": "• ", "square": "• "}
STYLES = {"decimal": "1", "lower-alpha": "a", "lower-latin": "a", "upper-alpha": "A", "upper-latin": "A", "lower-roman": "i", "upper-roman": "I"}
SHOWN_HEADERS = ["From", "To", "Cc", "Date", "Subject"]
# Programs write them only into the plain form of a message.
ADDRESS = re.compile(r"<?(?:https?|mailto|tel):[^\s<>]+>?|\[cid:[^\]\s]*\]", re.I)
PICTURE = re.compile(r"\[(?:image: )?([^\[\]]*)\]")


class Text(typing.NamedTuple):
    """Of a message or page. `pictures`: what stands for those where they can't be shown."""

    seen: str
    unseen: str = ""
    pictures: tuple = ()


class PlainText(Markup):
    BLOCKS = {"p", "div", "tr", "li", "h1", "h2", "h3", "h4", "table", "blockquote"}
    HIDDEN = {"style", "script", "head", "title"}

    def __init__(self, markup):
        super().__init__()
        self.out, self.hidden, self.lists, self.mark = [], 0, [], ""
        self.looks, self.unseen, self.pictures = PageLooks(markup), [], []
        self.feed(markup)
        self.close()

    def handle_starttag(self, tag, attrs):
        self.looks.start(tag, attrs)
        # A head may end without saying so.
        self.hidden = 0 if tag == "body" else self.hidden + (tag in self.HIDDEN)
        if tag in ("ol", "ul"):
            self.lists.append(MarkedList(tag, dict(attrs)))
        elif tag == "li":
            self.mark = (self.lists or [MarkedList("ul", {})])[-1].next_mark(dict(attrs))
        elif tag == "img":
            self.pictures.append(dict(attrs).get("alt") or "")
        if tag == "br":
            self.out.append("\n")
        elif tag in self.BLOCKS:
            self.begin_line()
        elif tag in ("td", "th"):
            self.out.append(" ")

    def handle_endtag(self, tag):
        self.looks.end(tag)
        self.hidden -= tag in self.HIDDEN and self.hidden > 0
        if tag in ("li", "ol", "ul"):
            self.mark = ""
        if tag in ("ol", "ul") and self.lists:
            self.lists.pop()
        if tag in self.BLOCKS:
            self.begin_line()

    def begin_line(self):
        if self.out[-1:] != ["\n"]:
            self.out.append("\n")

    def handle_data(self, data):
        if self.hidden:
            return
        if data.strip() and self.looks.hides_words():
            self.unseen.append(" ".join(data.split()))
            return
        if self.mark and data.strip():
            # Not before a paragraph begins in the item: its sign would stand alone on a line.
            self.out.append(self.mark)
            self.mark, data = "", data.lstrip()
        self.out.append(re.sub(r"\s+", " ", data))


class MarkedList:
    """The signs that a browser puts before the items: people write of "your third condition"."""

    def __init__(self, tag, attrs):
        self.kind = list_style(attrs) or ("disc" if tag == "ul" else attrs.get("type"))
        self.next = whole_number(attrs.get("start"), 1)

    def next_mark(self, attrs):
        number = whole_number(attrs.get("value"), self.next)
        self.next = number + 1
        if self.kind in SIGNS:
            return SIGNS[self.kind]
        if self.kind in ("a", "A") and 0 < number <= 26:
            return f"{chr(ord(self.kind) + number - 1)}. "
        if self.kind in ("i", "I") and 0 < number < 40:
            roman = "x" * (number // 10) + ["", "i", "ii", "iii", "iv", "v", "vi", "vii", "viii", "ix"][number % 10]
            return f"{roman if self.kind == 'i' else roman.upper()}. "
        return f"{number}. "


def list_style(attrs):
    """Gmail and Outlook on the web write the kind of a list as a style, perhaps beside its place."""
    written = re.search(r"list-style(?:-type)?\s*:([^;]*)", (attrs.get("style") or "").lower())
    words = re.findall(r"[\w-]+", written[1]) if written else []
    return next((STYLES.get(word, word) for word in words if word in STYLES or word in SIGNS), None)


def whole_number(written, otherwise):
    return int(written) if re.fullmatch(r"-?\d{1,9}", written or "", re.A) else otherwise


def words_of(markup):
    page = PlainText(markup)
    return Text(re.sub(r" *\n *", "\n", "".join(page.out)), "\n".join(page.unseen), tuple(page.pictures))


def as_shown(forms):
    """
    Programs show the page where a message has two forms. The plain one, which comes first and says better who answered
    whom, is read only where it says the same, for it could say anything.
    """
    if len(forms) < 2:
        return forms[0] if forms else []
    plain, page = forms[0], forms[-1]
    seen = letters_of("\n".join(text.seen for text in page))
    pictures = {"", *(letters_of(name) for text in page for name in text.pictures)}
    words = "\n".join(text.seen for text in plain)
    words = PICTURE.sub(lambda part: "" if letters_of(part[1]) in pictures else part[0], words)
    if letters_of(words) == seen:
        return plain + [Text("", text.unseen) for text in page]
    return page + [Text("", "\n".join(line for line in words.splitlines() if letters_of(line) not in seen))]


def letters_of(text):
    return re.sub(r"[\W_]+", "", ADDRESS.sub("", text)).casefold()


def has_words(texts):
    return any(text.seen.strip() for text in texts)


def with_unseen(pages, texts, kind):
    """What nobody sees may well be evidence, and stays readable."""
    found = [line.strip() for text in texts for line in text.unseen.splitlines()]
    lines = dict.fromkeys(line for line in found if re.search(r"\w", line))
    return {"pages": pages, "unseen": ["\n".join([UNSEEN_IN_PAGE.format(kind), *lines])] if lines else []}


def message(headers, texts, attachments):
    """The headers a line each, an empty line, then the words."""
    names = ", ".join(attachment["name"] for attachment in attachments)
    lines = [f"{name}: {' '.join(value.split())}" for name, value in [*headers, ("Attachments", names)] if value]
    body = "\n".join(text.seen for text in texts if text.seen)
    return {**with_unseen(["\n".join(lines) + "\n\n" + body.strip()], texts, "message"), "attachments": attachments}


def open_eml(path, unpacked):
    import email

    with open(path, "rb") as file:
        mail = email.message_from_binary_file(file, policy=lenient_policy())
    if not mail.keys():
        raise Problem("unreadable")
    attachments = []
    for part in attached_to(mail):
        is_mail = part.get_content_type() == "message/rfc822"
        name = part.get_filename() or ("Attached message.eml" if is_mail else "")
        if name:
            content = bytes_of_mail(part) if is_mail else part.get_payload(decode=True) or b""
            attachments.append({"name": name, "path": unpacked.add(name, content)})
    return message([(name, str(mail.get(name, ""))) for name in SHOWN_HEADERS], shown_texts(mail), attachments)


def lenient_policy():
    """Programs write headers that no standard allows. They are read all the same, and attached messages kept as they are."""
    import email.policy

    class Lenient(email.policy.EmailPolicy):
        def header_source_parse(self, lines):
            name, value = super().header_source_parse(lines)
            return name, decoded(value.encode("utf-8", "surrogateescape"), "utf-8", "cp1252")

        def header_fetch_parse(self, name, value):
            try:
                return super().header_fetch_parse(name, value)
            except ValueError:
                # A person's name with a line end in it. As plain words it does no harm.
                return super().header_fetch_parse("Subject", value)

    return Lenient(refold_source="none", utf8=True)


def bytes_of_mail(part):
    attached = part.get_content()
    is_base64 = str(part.get("Content-Transfer-Encoding", "")).strip().lower() == "base64"
    # Some programs only say so, and write it as it is.
    if attached.keys() or not is_base64:
        return attached.as_bytes()
    letters = re.sub(rb"[^A-Za-z\d+/]", b"", attached.as_bytes())
    return base64.b64decode(letters[: len(letters) - (len(letters) % 4 == 1)] + b"==")


def shown_texts(part):
    """Telephones part a message where a picture stands in it, and what follows is a text of its own."""
    kind = part.get_content_type()
    if part.get_content_maintype() == "multipart" and not part.is_multipart():
        # Its head doesn't say where the parts begin.
        return [Text(content_of(part))]
    if kind == "multipart/alternative":
        forms = sorted(part.iter_parts(), key=lambda form: form.get_content_type() != "text/plain")
        # Some programs leave the plain form of a message empty.
        return as_shown([texts for texts in map(shown_texts, forms) if has_words(texts)])
    if part.get_content_maintype() == "multipart":
        return [text for inner in part.iter_parts() for text in shown_texts(inner)]
    if part.get_filename() or part.get_content_disposition() == "attachment" or kind not in ("text/plain", "text/html"):
        return []
    text = content_of(part)
    return [words_of(text) if kind == "text/html" else Text(text)]


def attached_to(part):
    if part.get_content_maintype() == "multipart":
        for inner in part.iter_parts():
            yield from attached_to(inner)
    elif part.get_filename() or part.get_content_type() == "message/rfc822":
        yield part


def content_of(part):
    content = part.get_payload(decode=True) or b""
    named = part.get_content_charset("us-ascii")
    if named in ("us-ascii", "iso-8859-1"):
        # Named by habit, whatever the text is written in.
        return decoded(content, "utf-8", "cp1252")
    try:
        return content.decode(named, "replace")
    except LookupError:
        # A character set that nobody knows.
        return content.decode("utf-8", "replace")


def decoded(content, *encodings):
    """In the first of these that it can be written in."""
    for encoding in encodings:
        try:
            return content.decode(encoding)
        except (LookupError, UnicodeDecodeError):
            pass
    return content.decode("latin-1")


def decoded_page(content):
    """By what it says of itself, which may be out of date."""
    found = re.search(rb"charset\s*=\s*[\"']?([\w-]+)", content[:4000], re.I)
    named = found[1].decode().lower() if found else "cp1252"
    # Written in this one, every text is also sound in the other.
    encodings = sorted(["utf-8-sig", named], key=lambda name: not name.startswith("iso-2022"))
    return decoded(content, *encodings, "cp1252")


def open_html(path, _):
    with open(path, "rb") as file:
        text = words_of(decoded_page(file.read()))
    return with_unseen([text.seen], [text], "page")


def open_msg(path, unpacked):
    import olefile

    with olefile.OleFileIO(path) as container:
        return read_msg(container, [], unpacked)


def read_msg(mail, folder, unpacked):
    """A message in the container, or one that is attached to it, in a folder of its own."""
    sender = f"{msg_text(mail, folder, '0C1A')} <{msg_text(mail, folder, '5D01') or msg_text(mail, folder, '0C1F')}>"
    headers = [
        ("From", re.sub(r" ?<(?:/o=.*)?>$", "", sender, flags=re.I)),
        ("To", msg_text(mail, folder, "0E04")),
        ("Cc", msg_text(mail, folder, "0E03")),
        ("Date", msg_date(mail, folder)),
        ("Subject", msg_text(mail, folder, "0037")),
    ]
    markup = decoded_page(msg_bytes(mail, folder, "1013", "0102"))
    forms = [Text(msg_text(mail, folder, "1000"))], [words_of(markup)]
    texts = as_shown([form for form in forms if has_words(form)])
    attachments = []
    depth = len(folder)
    inside = {entry[depth] for entry in mail.listdir() if entry[:depth] == folder and entry[depth].startswith("__attach")}
    for place in sorted(inside):
        part = [*folder, place]
        name = msg_text(mail, part, "3707") or msg_text(mail, part, "3704") or msg_text(mail, part, "3001")
        inner = [*part, "__substg1.0_3701000D"]
        if mail.exists([*inner, "__properties_version1.0"]):
            attachments.append({"name": name or "Attached message", **read_msg(mail, inner, unpacked)})
        elif name and (content := msg_bytes(mail, part, "3701", "0102")):
            attachments.append({"name": name, "path": unpacked.add(name, content)})
    return message(headers, texts, attachments)


def msg_bytes(mail, folder, tag, kind):
    name = [*folder, f"__substg1.0_{tag}{kind}"]
    return mail.openstream(name).read() if mail.exists(name) else b""


def msg_text(mail, folder, tag):
    wide = msg_bytes(mail, folder, tag, "001F").decode("utf-16-le", "replace")
    return (wide or msg_bytes(mail, folder, tag, "001E").decode("cp1252", "replace")).strip("\0")


def msg_date(mail, folder):
    """The time it was sent: a number among the properties, which have 16 bytes each after a head."""
    properties = mail.openstream([*folder, "__properties_version1.0"]).read()[24 if folder else 32 :]
    for start in range(0, len(properties) - 15, 16):
        if properties[start : start + 4] == b"\x40\x00\x39\x00":
            ticks = int.from_bytes(properties[start + 8 : start + 16], "little")
            sent = datetime.datetime(1601, 1, 1) + datetime.timedelta(microseconds=ticks // 10)
            return sent.strftime("%a, %d %b %Y %H:%M:%S +0000")
    return ""

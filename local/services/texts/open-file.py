"""Reads one office file or e-mail: `open-file.py KIND FILE FOLDER`.

Prints `{"pages": [text], "pictures": [path], "attachments": [{"name", "path"}]}`, or `{"problem": code}` when the
file can't be read. What lies inside the file as a file of its own is unpacked into FOLDER, under names made here.
"""

import datetime
import html.parser
import io
import json
import os
import re
import sys
import zipfile
from xml.etree import ElementTree

# Far beyond any real document; a small archive may hold much more.
MAX_PART_BYTES = 100 * 1024 * 1024
MAX_UNPACKED_BYTES = 300 * 1024 * 1024
SHOWN_HEADERS = ["From", "To", "Cc", "Date", "Subject"]


class Problem(Exception):
    pass


class Unpacked:
    """The files inside the file."""

    def __init__(self, folder):
        self.folder = folder
        self.count = 0
        self.room = MAX_UNPACKED_BYTES

    def add(self, name, content):
        self.room -= len(content)
        if self.room < 0:
            raise Problem("too_large")
        self.count += 1
        extension = re.sub(r"[^a-z0-9]", "", os.path.splitext(name)[1].lower())[:8]
        path = os.path.join(self.folder, f"part-{self.count}.{extension or 'bin'}")
        with open(path, "wb") as file:
            file.write(content)
        return path


class Archive:
    """An Office file: a ZIP archive of XML parts."""

    def __init__(self, path):
        if is_locked(path):
            raise Problem("password_locked")
        self.zip = zipfile.ZipFile(path)
        self.names = self.zip.namelist()
        self.room = MAX_UNPACKED_BYTES

    def read(self, name):
        with self.zip.open(name) as part:
            content = part.read(min(MAX_PART_BYTES, self.room) + 1)
        self.room -= len(content)
        if len(content) > MAX_PART_BYTES or self.room < 0:
            raise Problem("too_large")
        return content

    def numbered(self, pattern):
        found = [(int(match[1]), name) for name in self.names if (match := re.fullmatch(pattern, name))]
        return [name for _, name in sorted(found)]


def is_locked(path):
    """An Office file with a password is an older kind of container that holds the encrypted one."""
    with open(path, "rb") as file:
        if file.read(4) != b"\xd0\xcf\x11\xe0":
            return False
    import olefile

    with olefile.OleFileIO(path) as container:
        return container.exists("EncryptedPackage")


def local_name(element):
    return element.tag.rpartition("}")[2]


# Text boxes stand twice in a file, the second time for old programs; moved text stands at its old place as well.
LEFT_OUT = {"Fallback", "moveFrom", "pPr", "rPr", "sectPr"}
MARKS = {"tab": "\t", "cr": "\n", "noBreakHyphen": "-", "lastRenderedPageBreak": "\f"}


def word_text(xml):
    """The words of a Word part with a form feed at each page that Word noted. Deleted words are left out."""
    out, cells, hidden = [], [], 0
    for event, element in ElementTree.iterparse(io.BytesIO(xml), events=("start", "end")):
        name = local_name(element)
        if event == "start":
            hidden += name in LEFT_OUT
            if name == "tc":
                cells.append(len(out))
            continue
        if name in LEFT_OUT:
            hidden -= 1
        elif hidden:
            pass
        elif name == "t":
            out.append(element.text or "")
        elif name == "br":
            out.append("\f" if "page" in element.attrib.values() else "\n")
        elif name in MARKS:
            out.append(MARKS[name])
        elif name == "tc":
            start = cells.pop()
            out[start:] = ["".join(out[start:]).rstrip(), "\t"]
        elif name in ("p", "tr"):
            out.append("\n")
        element.clear()
    # A break that somebody set and the one that Word noted when it drew the page are the same.
    return re.sub(r"\f\s*\f", "\f", "".join(out))


def open_docx(path, unpacked):
    archive = Archive(path)
    pages = word_text(archive.read("word/document.xml")).split("\f")
    for part in ("footnotes", "endnotes", "comments"):
        notes = word_text(archive.read(f"word/{part}.xml")).strip() if f"word/{part}.xml" in archive.names else ""
        if notes:
            pages.append(f"{part.capitalize()}\n{notes}")
    if sum(len(page.strip()) for page in pages) > 100:
        return {"pages": pages}
    # Somebody put scans into a Word file.
    names = archive.numbered(r"word/media/image(\d+)\.(?:png|jpe?g|tiff?|gif|bmp)")
    return {"pages": pages, "pictures": [unpacked.add(name, archive.read(name)) for name in names]}


def open_pptx(path, _):
    archive = Archive(path)
    pages = []
    for name in archive.numbered(r"ppt/slides/slide(\d+)\.xml"):
        paragraphs = [element for element in ElementTree.fromstring(archive.read(name)).iter() if local_name(element) == "p"]
        lines = ["".join(part.text or "" for part in line.iter() if local_name(part) == "t") for line in paragraphs]
        pages.append("\n".join(lines))
    return {"pages": pages}


def open_xlsx(path, _):
    import warnings

    import openpyxl

    warnings.simplefilter("ignore")
    archive = Archive(path)
    if sum(part.file_size for part in archive.zip.infolist()) > MAX_UNPACKED_BYTES:
        raise Problem("too_large")
    # As a stream: by its path it would be refused for a name that is not a workbook's.
    book = openpyxl.load_workbook(open(path, "rb"), read_only=True, data_only=True)
    pages = []
    for sheet in book.worksheets:
        # Some programs note a size that the sheet doesn't have.
        sheet.reset_dimensions()
        lines = [sheet.title]
        for row in sheet.iter_rows(values_only=True):
            line = ",".join(csv_cell(cell) for cell in row).rstrip(",")
            if line or lines[-1]:
                lines.append(line)
        pages.append("\n".join(lines))
    return {"pages": pages}


def csv_cell(value):
    if value is None:
        return ""
    if isinstance(value, datetime.datetime):
        text = value.date().isoformat() if value.time() == datetime.time() else value.isoformat(" ", "minutes")
    else:
        text = str(value)
    return '"' + text.replace('"', '""') + '"' if re.search(r'[",\n]', text) else text


class PlainText(html.parser.HTMLParser):
    BLOCKS = {"p", "div", "tr", "li", "h1", "h2", "h3", "h4", "table", "blockquote"}
    HIDDEN = {"style", "script", "head", "title"}

    def __init__(self):
        super().__init__()
        self.out, self.hidden = [], 0

    def handle_starttag(self, tag, attrs):
        self.hidden += tag in self.HIDDEN
        if tag == "br":
            self.out.append("\n")
        elif tag in self.BLOCKS:
            self.begin_line()
        elif tag in ("td", "th"):
            self.out.append(" ")

    def handle_endtag(self, tag):
        self.hidden -= tag in self.HIDDEN and self.hidden > 0
        if tag in self.BLOCKS:
            self.begin_line()

    def begin_line(self):
        if self.out[-1:] != ["\n"]:
            self.out.append("\n")

    def handle_data(self, data):
        if not self.hidden:
            self.out.append(re.sub(r"\s+", " ", data))


def plain_text(markup):
    parser = PlainText()
    parser.feed(markup)
    parser.close()
    return re.sub(r" *\n *", "\n", "".join(parser.out))


def message(headers, body, attachments):
    """The headers a line each, an empty line, then the words."""
    names = ", ".join(attachment["name"] for attachment in attachments)
    lines = [f"{name}: {' '.join(value.split())}" for name, value in [*headers, ("Attachments", names)] if value]
    return {"pages": ["\n".join(lines) + "\n\n" + body.strip()], "attachments": attachments}


def open_eml(path, unpacked):
    import email
    import email.policy

    with open(path, "rb") as file:
        mail = email.message_from_binary_file(file, policy=email.policy.default)
    if not mail.keys():
        raise Problem("unreadable")
    # Some programs leave the plain form of a message empty.
    bodies = [mail.get_body((kind,)) for kind in ("plain", "html")]
    body = next((body for body in bodies if body and content_of(body).strip()), None)
    text = content_of(body) if body else ""
    if body and body.get_content_subtype() == "html":
        text = plain_text(text)
    attachments = []
    for part in attached_to(mail, body):
        is_mail = part.get_content_type() == "message/rfc822"
        name = part.get_filename() or ("Attached message.eml" if is_mail else "")
        if name:
            content = part.get_content().as_bytes() if is_mail else part.get_payload(decode=True) or b""
            attachments.append({"name": name, "path": unpacked.add(name, content)})
    return message([(name, str(mail.get(name, ""))) for name in SHOWN_HEADERS], text, attachments)


def attached_to(part, body):
    if part is body:
        return
    if part.is_multipart() and part.get_content_maintype() == "multipart":
        for inner in part.iter_parts():
            yield from attached_to(inner, body)
    elif part.get_filename() or part.get_content_type() == "message/rfc822":
        yield part


def content_of(part):
    try:
        return part.get_content()
    except LookupError:
        # A character set that nobody knows.
        return (part.get_payload(decode=True) or b"").decode("utf-8", "replace")


def open_msg(path, unpacked):
    import olefile

    with olefile.OleFileIO(path) as mail:
        sender = f"{msg_text(mail, '0C1A')} <{msg_text(mail, '5D01') or msg_text(mail, '0C1F')}>"
        headers = [
            ("From", re.sub(r" <(?:/o=.*)?>$", "", sender, flags=re.I)),
            ("To", msg_text(mail, "0E04")),
            ("Cc", msg_text(mail, "0E03")),
            ("Date", msg_date(mail)),
            ("Subject", msg_text(mail, "0037")),
        ]
        body = msg_text(mail, "1000") or plain_text(msg_bytes(mail, "1013", "0102").decode("utf-8", "replace"))
        attachments = []
        for folder in sorted({entry[0] for entry in mail.listdir() if entry[0].startswith("__attach")}):
            name = msg_text(mail, "3707", folder) or msg_text(mail, "3704", folder)
            content = msg_bytes(mail, "3701", "0102", folder)
            if name and content:
                attachments.append({"name": name, "path": unpacked.add(name, content)})
        return message(headers, body, attachments)


def msg_bytes(mail, tag, kind, folder=""):
    name = [*([folder] if folder else []), f"__substg1.0_{tag}{kind}"]
    return mail.openstream(name).read() if mail.exists(name) else b""


def msg_text(mail, tag, folder=""):
    wide = msg_bytes(mail, tag, "001F", folder).decode("utf-16-le", "replace")
    return (wide or msg_bytes(mail, tag, "001E", folder).decode("cp1252", "replace")).strip("\0")


def msg_date(mail):
    """The time it was sent: a number among the properties, which have 16 bytes each after a head of 32."""
    properties = mail.openstream("__properties_version1.0").read()[32:]
    for start in range(0, len(properties) - 15, 16):
        if properties[start : start + 4] == b"\x40\x00\x39\x00":
            ticks = int.from_bytes(properties[start + 8 : start + 16], "little")
            sent = datetime.datetime(1601, 1, 1) + datetime.timedelta(microseconds=ticks // 10)
            return sent.strftime("%a, %d %b %Y %H:%M:%S +0000")
    return ""


READERS = {"docx": open_docx, "pptx": open_pptx, "xlsx": open_xlsx, "eml": open_eml, "msg": open_msg}


def main():
    kind, path, folder = sys.argv[1:]
    try:
        result = READERS[kind](path, Unpacked(folder))
    except Problem as problem:
        result = {"problem": str(problem)}
    except MemoryError:
        result = {"problem": "too_large"}
    except Exception as error:  # Whatever a parser stumbles over, the file is what is wrong.
        print(repr(error), file=sys.stderr)
        result = {"problem": "unreadable"}
    json.dump(result, sys.stdout)


main()

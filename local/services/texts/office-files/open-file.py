"""Reads one office file or e-mail: `open-file.py KIND FILE FOLDER`.

Prints `{"pages": [text], "pictures": [path], "attachments": [{"name", "path"}]}`, or `{"problem": code}` when the
file can't be read. What lies inside the file as a file of its own is unpacked into FOLDER, under names made here.
"""

import json
import os
import re
import sys

sys.dont_write_bytecode = True
# Behind everything else, so that nothing here stands in the way of a library.
own_folder = os.path.dirname(os.path.abspath(__file__))
sys.path += [own_folder, os.path.join(own_folder, "../../../../shared/documents")]

from excel import open_xls, open_xlsx
from mail import open_eml, open_html, open_msg
from office_archive import MAX_UNPACKED_BYTES
from old_slides import open_ppt
from old_word import open_doc
from problem import Problem
from rich_text import open_rtf
from slides import open_pptx
from word import open_docx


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


def reader_of_container(path):
    """Old programs put all their kinds of files into the same container, whatever the name says."""
    import olefile

    with olefile.OleFileIO(path) as container:
        # A newer file with a password lies in one as well.
        if container.exists("EncryptedPackage"):
            raise Problem("password_locked")
        for stream, reader in CONTAINED.items():
            if container.exists(stream):
                return reader
    raise Problem("unsupported_type")


READERS = {"docx": open_docx, "pptx": open_pptx, "xlsx": open_xlsx, "eml": open_eml, "html": open_html, "rtf": open_rtf}
CONTAINED = {
    "__properties_version1.0": open_msg,
    "WordDocument": open_doc,
    "Workbook": open_xls,
    "Book": open_xls,
    "PowerPoint Document": open_ppt,
}


def main():
    kind, path, folder = sys.argv[1:]
    try:
        with open(path, "rb") as file:
            is_container = file.read(4) == b"\xd0\xcf\x11\xe0"
        read = reader_of_container(path) if is_container else READERS.get(kind)
        if read is None:
            raise Problem("unreadable")
        result = read(path, Unpacked(folder))
    except Problem as problem:
        result = {"problem": str(problem)}
    except MemoryError:
        result = {"problem": "too_large"}
    except ImportError as error:  # The machine lacks something, and the file may be sound.
        print(error, file=sys.stderr)
        result = {"problem": "no_reader"}
    except Exception as error:  # Whatever a parser stumbles over, the file is what is wrong.
        print(repr(error), file=sys.stderr)
        result = {"problem": "unreadable"}
    json.dump(result, sys.stdout)


main()

"""The archives that Office files are: parts that name each other."""

import posixpath
import re
import zipfile
from xml.etree import ElementTree

from problem import Problem

# Far beyond any real document; a small archive may hold much more.
MAX_PART_BYTES = 100 * 1024 * 1024
MAX_UNPACKED_BYTES = 300 * 1024 * 1024


class Archive:
    def __init__(self, path):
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
        found = [(int(match[1] or 0), name) for name in self.names if (match := re.fullmatch(pattern, name))]
        return [name for _, name in sorted(found)]

    def related(self, part):
        """The parts that a part names: `{id: (kind, name)}`."""
        folder, name = posixpath.split(part)
        listing = f"{folder}/_rels/{name}.rels"
        if listing not in self.names:
            return {}
        found = {}
        for link in ElementTree.fromstring(self.read(listing)):
            target = posixpath.normpath(posixpath.join("/" + folder, link.get("Target", ""))).lstrip("/")
            if target in self.names:
                found[link.get("Id")] = (link.get("Type", "").rpartition("/")[2], target)
        return found

    def related_of_kind(self, part, *kinds):
        return [name for kind, name in self.related(part).values() if kind in kinds]


def local_name(element):
    return element.tag.rpartition("}")[2]

"""The parts of a Word file and how they belong together. A file is new, or stands on a firm's letterhead."""
import io
import posixpath
import re
import zipfile
from xml.etree import ElementTree

OFFICE = "http://schemas.openxmlformats.org/officeDocument/2006/relationships"
PACKAGE = "http://schemas.openxmlformats.org/package/2006"
WORD_TYPE = "application/vnd.openxmlformats-officedocument.wordprocessingml"
HEAD = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n'
DOCUMENT = "word/document.xml"
# One such character, as copied from a PDF, and Word refuses the whole file.
NOT_XML = re.compile("[^\\t\\n\\r\\u0020-\\ud7ff\\ue000-\\ufffd\\U00010000-\\U0010ffff]")
# What a letterhead brings along. The model letter in its body, with its pictures and comments, stays behind.
KEPT_LINKS = ("styles", "settings", "fontTable", "theme", "numbering", "footnotes", "endnotes", "header", "footer")


class Package:
    def __init__(self, parts=None):
        self.parts = parts or {}
        self.defaults = {"rels": "application/vnd.openxmlformats-package.relationships+xml", "xml": "application/xml"}
        self.overrides = {}
        self.links = []  # of the document: (id, kind, target)
        if parts:
            self.read_types()
            self.links = [link for link in self.read_links() if link[1] in KEPT_LINKS]

    def text(self, name):
        data = self.parts.get(name)
        return data.decode("utf-8-sig") if data is not None else None

    def write(self, name, xml, kind=None, content_type=None):
        """Puts a part in place, known to the document under `kind`."""
        xml = NOT_XML.sub("", xml)
        self.parts[name] = (HEAD + xml if not xml.startswith("<?xml") else xml).encode("utf-8")
        if content_type:
            self.overrides[f"/{name}"] = content_type
        if kind and not any(self.target(link) == name for link in self.links):
            taken = {link[0] for link in self.links}
            number = next(number for number in range(1, 10_000) if f"rIdTolvo{number}" not in taken)
            self.links.append((f"rIdTolvo{number}", kind, posixpath.relpath(name, "word")))
        return next((link[0] for link in self.links if self.target(link) == name), None)

    def part_of(self, kind, default):
        """Where the document's part of that kind lies; a letterhead may have its own name for it."""
        return next((self.target(link) for link in self.links if link[1] == kind), default)

    def save(self):
        self.write_links()
        parts = self.reachable()
        self.write_types(parts)
        buffer = io.BytesIO()
        with zipfile.ZipFile(buffer, "w", zipfile.ZIP_DEFLATED) as archive:
            for name in ["[Content_Types].xml", "_rels/.rels", *sorted(parts)]:
                archive.writestr(zipfile.ZipInfo(name), self.parts[name], zipfile.ZIP_DEFLATED)
        return buffer.getvalue()

    @staticmethod
    def target(link):
        return posixpath.normpath(posixpath.join("word", link[2])).lstrip("/")

    def read_types(self):
        for entry in ElementTree.fromstring(self.parts["[Content_Types].xml"]):
            if entry.tag.endswith("Default"):
                self.defaults[entry.get("Extension")] = entry.get("ContentType")
            else:
                self.overrides[entry.get("PartName")] = entry.get("ContentType")

    def read_links(self):
        entries = ElementTree.fromstring(self.parts["word/_rels/document.xml.rels"])
        return [(entry.get("Id"), entry.get("Type").split("/")[-1], entry.get("Target")) for entry in entries]

    def write_links(self):
        links = "".join(
            f'<Relationship Id="{name}" Type="{OFFICE}/{kind}" Target="{target}"/>' for name, kind, target in self.links
        )
        self.write(
            "word/_rels/document.xml.rels", f'<Relationships xmlns="{PACKAGE}/relationships">{links}</Relationships>'
        )
        core = f"{PACKAGE}/relationships/metadata/core-properties"
        self.write(
            "_rels/.rels",
            f'<Relationships xmlns="{PACKAGE}/relationships">'
            f'<Relationship Id="rId1" Type="{OFFICE}/officeDocument" Target="{DOCUMENT}"/>'
            f'<Relationship Id="rId2" Type="{core}" Target="docProps/core.xml"/></Relationships>',
        )

    def write_types(self, parts):
        overrides = {name: kind for name, kind in self.overrides.items() if name.lstrip("/") in parts}
        types = [f'<Default Extension="{ending}" ContentType="{kind}"/>' for ending, kind in self.defaults.items()]
        types += [f'<Override PartName="{name}" ContentType="{kind}"/>' for name, kind in overrides.items()]
        self.write("[Content_Types].xml", f'<Types xmlns="{PACKAGE}/content-types">{"".join(types)}</Types>')

    def reachable(self):
        """Every part that another one leads to."""
        found, queue = set(), [DOCUMENT, "docProps/core.xml"]
        while queue:
            name = queue.pop()
            if name in found or name not in self.parts:
                continue
            found.add(name)
            folder, file = posixpath.split(name)
            links = f"{folder}/_rels/{file}.rels"
            if links in self.parts:
                found.add(links)
                for entry in ElementTree.fromstring(self.parts[links]):
                    if entry.get("TargetMode") != "External":
                        queue.append(posixpath.normpath(posixpath.join("/", folder, entry.get("Target"))).lstrip("/"))
        return found

"""Reads a form that only Adobe's programs can draw: `read-form.py FILE` prints its words and what was filled in.

Such a PDF has a single page, which asks the reader to wait; the form itself lies beside it.
"""

import sys
from xml.etree import ElementTree

import pypdf


def local_name(element):
    return element.tag.rpartition("}")[2]


def words(element):
    return " ".join(" ".join(element.itertext()).split()) if element is not None else ""


def child(element, name):
    return next((part for part in element if local_name(part) == name), None)


def form_lines(root):
    filled = {}
    for data in (part for part in root.iter() if local_name(part) == "data"):
        for entry in data.iter():
            if len(entry) == 0 or local_name(entry[0]) == "body":
                filled.setdefault(local_name(entry), []).append(words(entry))
    template = next((part for part in root.iter() if local_name(part) == "template"), ())
    for part in template.iter():
        if local_name(part) not in ("draw", "field") or part.get("presence") in ("hidden", "invisible"):
            continue
        caption, value = child(part, "caption"), words(child(part, "value"))
        entries = filled.get(part.get("name"), [])
        yield " ".join(filter(None, [words(caption), entries.pop(0) if entries else value]))


form = pypdf.PdfReader(sys.argv[1]).trailer["/Root"]["/AcroForm"]["/XFA"].get_object()
parts = [form] if hasattr(form, "get_data") else [part.get_object() for part in form[1::2]]
root = ElementTree.fromstring(b"".join(part.get_data() for part in parts))
print("\n".join(filter(None, form_lines(root))))

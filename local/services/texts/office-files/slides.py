"""Reads presentations. Those that PowerPoint saved before 2007 are read by `old_slides`."""

from xml.etree import ElementTree

from office_archive import Archive, local_name


def open_pptx(path, _):
    archive = Archive(path)
    show = "ppt/presentation.xml"
    related = archive.related(show)
    order = [value for entry in ElementTree.fromstring(archive.read(show)).iter() if local_name(entry) == "sldId"
             for name, value in entry.attrib.items() if name.endswith("}id")]
    pages = []
    for slide in [related[link][1] for link in order if link in related]:
        texts = [paragraphs(archive.read(part)) for part in [slide, *archive.related_of_kind(slide, "diagramData")]]
        notes = [paragraphs(archive.read(part), {"sldNum"}) for part in archive.related_of_kind(slide, "notesSlide")]
        remarks = [paragraphs(archive.read(part), only="text") for part in archive.related_of_kind(slide, "comments")]
        for title, found in (("Notes:", notes), ("Comments:", remarks)):
            if any(text.strip() for text in found):
                texts += [title, *found]
        pages.append("\n".join(texts))
    return {"pages": pages}


def paragraphs(xml, without=frozenset(), only="p"):
    root = ElementTree.fromstring(xml)
    for shape in [shape for shape in root.iter() if local_name(shape) == "sp"]:
        if any(local_name(part) == "ph" and part.get("type") in without for part in shape.iter()):
            shape.clear()
    lines = [element for element in root.iter() if local_name(element) == only]
    if only != "p":
        return "\n".join(line.text or "" for line in lines)
    return "\n".join(
        "".join("\n" if local_name(part) == "br" else part.text or "" for part in line.iter() if local_name(part) in ("t", "br"))
        for line in lines
    )

"""Builds the papers of one filing, all with the same caption: make_filing.py SPECIFICATION.json"""
import copy
import os
import sys

sys.path.insert(0, os.path.join(os.path.dirname(os.path.abspath(__file__)), "..", "docx"))
from make_docx import banner, build, count_words, read_spec, save_all  # noqa: E402
from page import SpecError, run_program  # noqa: E402

SHARED = ("court_format", "font", "font_size", "paper")
OWN = ("line_spacing", "wordLimit", "footnotes")
PARTS = ("file", "title", "blocks", "wherefore", "certificates", "signature", "certificate_of_service")


def to_document(filing, paper):
    """One paper as a specification for the Word builder, its parts in the order in which courts expect them."""
    if unknown := sorted(set(paper) - {*PARTS, *OWN}):
        raise SpecError(f"{paper.get('file', 'A paper')}: unknown {', '.join(unknown)}.")
    if absent := [key for key in ("file", "title", "blocks") if not paper.get(key)]:
        raise SpecError(f"{paper.get('file', 'A paper')} has no {' and no '.join(absent)}.")
    blocks = [
        *banner(filing.get("banner")),
        *counsel(filing.get("counsel")),
        {"type": "caption", **filing["caption"]},
        {"type": "heading", "level": 1, "text": paper["title"]},
        *paper["blocks"],
    ]
    if "wherefore" in paper:
        blocks.append({"type": "wherefore", **paper["wherefore"]})
    for certificate in paper.get("certificates", []):
        texts = certificate["text"] if isinstance(certificate["text"], list) else [certificate["text"]]
        blocks.append({"type": "heading", "text": certificate["label"]})
        blocks += [{"type": "paragraph", "text": text} for text in texts]
    for kind in ("signature", "certificate_of_service"):
        # A paper may have one of its own, or none: false.
        if block := paper.get(kind, filing.get(kind)):
            blocks.append({"type": kind, **block})
    align_signatures(blocks)
    settings = {key: filing[key] for key in SHARED if key in filing} | {key: paper[key] for key in OWN if key in paper}
    if notes := {**filing.get("footnotes", {}), **paper.get("footnotes", {})}:
        settings["footnotes"] = notes
    if filing.get("footerTitle"):
        settings["footer_title"] = paper["title"]
    return copy.deepcopy({**settings, "blocks": blocks})


def counsel(lines):
    """In some courts the first page begins with whoever files the paper."""
    return [{"type": "paragraph", "align": "left", "text": "\n".join(lines)}] if lines else []


def align_signatures(blocks):
    """Whoever signs a paper at its margin signs its certificate there too."""
    places = {block["type"]: block for block in blocks if block["type"] in ("signature", "certificate_of_service")}
    certificate = places.get("certificate_of_service", {})
    if "indentIn" in places.get("signature", {}) and "signature" in certificate:
        certificate["signature"] = {"indentIn": places["signature"]["indentIn"], **certificate["signature"]}


def main(arguments):
    if len(arguments) != 1:
        raise SpecError(__doc__)
    filing = read_spec(arguments[0])
    if unknown := sorted(set(filing) - {*SHARED, "banner", "counsel", "footnotes", "footerTitle", "caption", "signature", "certificate_of_service", "papers"}):
        raise SpecError(f"Unknown: {', '.join(unknown)}.")
    if not filing.get("caption") or not filing.get("papers"):
        raise SpecError('The filing needs a "caption", which its papers share, and "papers".')
    built = [
        (paper["file"], build(document), document)
        for paper in filing["papers"]
        for document in [to_document(filing, paper)]
    ]
    changed = save_all([(file, data) for file, data, _ in built])
    for file, _, document in built:
        # Whatever is said to be written is shown to the attorney, who would look for what is new in it.
        said = f"Wrote {file}" if file in changed else f"Unchanged: {os.path.basename(file)}"
        print(f"{said} ({count_words(document):,} words).")


if __name__ == "__main__":
    run_program(main)

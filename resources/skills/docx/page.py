"""The page a paper is set on: the firm's house style, or what the court's rules ask for."""
import json
import os
import re
import sys
from dataclasses import dataclass, field

PAPERS = {"letter": (12240, 15840), "legal": (12240, 20160), "a4": (11906, 16838)}
SINGLE_SPACED = ("heading", "quote", "footnote", "caption", "signature", "certificateOfService", "serviceList")

# Told to a builder that may take back what people have changed in a paper.
OVER_EDITS = "--over-edits"


class SpecError(Exception):
    """What is wrong with a specification, in words that say how to mend it."""


@dataclass
class Page:
    font: str = "Times New Roman"
    size: float = 12
    line: float = 1.15
    margins: dict = field(default_factory=lambda: {"top": 1, "right": 1, "bottom": 1, "left": 1})
    paper: str = "letter"
    landscape: bool = False
    single_spaced: tuple = SINGLE_SPACED
    quote_words: int = 0  # shorter quotations are spaced like the text
    court: dict = None  # the court's record; None for a paper that no court sees
    width: int = None  # in twips, where a letterhead has a paper of its own

    def spacing(self, kind=None):
        """How many lines a line of this kind takes."""
        return 1 if kind in self.single_spaced else self.line

    @property
    def twips(self):
        width, height = PAPERS[self.paper]
        return (height, width) if self.landscape else (width, height)

    @property
    def text_width(self):
        return (self.width or self.twips[0]) - twips(self.margins["left"]) - twips(self.margins["right"])


def twips(inches):
    return round(inches * 1440)


def section_xml(page, references, first_page_differs):
    width, height = page.twips
    turned = ' w:orient="landscape"' if page.landscape else ""
    margins = " ".join(f'w:{side}="{twips(page.margins[side])}"' for side in ("top", "right", "bottom", "left"))
    return (
        f'<w:sectPr>{references}<w:pgSz w:w="{width}" w:h="{height}"{turned}/>'
        f'<w:pgMar {margins} w:header="720" w:footer="720" w:gutter="0"/>{"<w:titlePg/>" * first_page_differs}</w:sectPr>'
    )


def workspace():
    """Scripts run with the workspace as their home, whatever folder they are started in."""
    return os.environ.get("HOME") or os.getcwd()


def read_page(spec):
    paper = str(spec.get("paper", "letter")).lower()
    if paper not in PAPERS:
        raise SpecError(f"paper: {paper} is none of {', '.join(PAPERS)}.")
    court_format = spec.get("court_format")
    if not court_format:
        return Page(paper=paper, landscape=spec.get("orientation") == "landscape")
    record = read_court(court_format, spec)
    margins = record.get("margins") or {"top": 1, "right": 1, "bottom": 1, "left": 1}
    return Page(
        font=record["font"],
        size=record["font_size"],
        line=spec.get("line_spacing", record["line_spacing"]),
        margins=margins,
        paper=paper,
        single_spaced=tuple(record.get("single_spaced", SINGLE_SPACED)),
        quote_words=record.get("quote_words", 0),
        court=record,
    )


def read_court(court_format, spec):
    if court_format == "custom":
        if "font" not in spec or "font_size" not in spec:
            raise SpecError('court_format "custom" needs "font" and "font_size" from courtFormat\'s render.')
        return {"id": "custom", "font": spec["font"], "font_size": spec["font_size"], "line_spacing": 2, "rule": ""}
    if not re.fullmatch(r"[a-z0-9-]+", str(court_format)):
        raise SpecError(f"court_format: {court_format} is no court id. Resolve the court with courtFormat first.")
    path = os.path.join(workspace(), ".tolvo", "court-formats", f"{court_format}.json")
    try:
        with open(path, encoding="utf-8") as file:
            return json.load(file)
    except FileNotFoundError:
        raise SpecError(f"court_format: {court_format} has not been resolved. Call courtFormat with that court first.")


def run_program(main):
    """What is wrong with a specification is told without the script's own lines."""
    try:
        main([argument for argument in sys.argv[1:] if argument != OVER_EDITS])
    except (SpecError, OSError) as error:
        sys.exit(str(error))

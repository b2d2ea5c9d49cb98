"""The lists of a paper: each has its own count, and Word renumbers it when it is edited."""
import re

from styles import WORD
from word import indent, tab

# Above whatever a letterhead may have defined for itself.
FIRST_ID = 9000

FORMS = {
    "bullets": ("bullet", "•", indent(0.5, -0.25)),
    "court-bullets": ("bullet", "•", indent(1, -0.5)),
    "numbers": ("decimal", "%1.", indent(0.5, -0.3)),
    # Runs through the whole paper, the number in the first line and the text back to the margin.
    "paragraphs": ("decimal", "%1.", f"<w:tabs>{tab(1)}</w:tabs>{indent(0, 0.5)}"),
    "relief": ("lowerLetter", "(%1)", indent(1, -0.5)),
    "relief-numbers": ("decimal", "%1.", indent(1, -0.5)),
    "service": ("bullet", "•", indent(0.5, -0.25)),
}


def reference(place):
    return f'<w:numPr><w:ilvl w:val="0"/><w:numId w:val="{FIRST_ID + place}"/></w:numPr>'


def definitions(forms):
    """What each list looks like, and the lists themselves; Word wants them in this order. "numbers:5" begins at 5."""
    kinds, lists = [], []
    for place, form in enumerate(forms, 1):
        number = FIRST_ID + place
        name, _, start = form.partition(":")
        style, text, where = FORMS[name]
        level = (
            f'<w:lvl w:ilvl="0"><w:start w:val="{start or 1}"/><w:numFmt w:val="{style}"/><w:lvlText w:val="{text}"/>'
            f'<w:lvlJc w:val="left"/><w:pPr>{where}</w:pPr></w:lvl>'
        )
        kinds.append(
            f'<w:abstractNum w:abstractNumId="{number}"><w:multiLevelType w:val="singleLevel"/>{level}</w:abstractNum>'
        )
        lists.append(f'<w:num w:numId="{number}"><w:abstractNumId w:val="{number}"/></w:num>')
    return "".join(kinds), "".join(lists)


def numbering_xml(forms, existing=None):
    kinds, lists = definitions(forms)
    # Those of an earlier build, where a paper is built on its own file.
    existing = re.sub(r'<w:(abstractNum|num) w:\1Id="9\d{3}".*?</w:\1>', "", existing or "", flags=re.S)
    if not existing:
        return f"<w:numbering {WORD}>{kinds}{lists}</w:numbering>"
    at = existing.find("<w:num ")
    end = existing.rfind("</w:numbering>")
    at = end if at < 0 else at
    return existing[:at] + kinds + existing[at:end] + lists + existing[end:]

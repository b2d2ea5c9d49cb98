"""
Tells the words of a Word file that no reader sees: among the others they would speak to whoever reads the text, and
nobody would know.
"""

import re
from xml.etree import ElementTree

# Below it no letter can be read.
MIN_HALF_POINTS = 5
OFF = ("0", "false", "off", "none")
WHITE = re.compile("#?(?:(?:F[0-9A-F]){3}|FFF|white|window|bg1|lt1)", re.I)
UNSEEN = "Hidden words, which nobody sees who opens this file in Word"
FILLS = {"gradFill", "blipFill", "pattFill", "grpFill"}
DRAWN = {"shape", "rect", "roundrect", "oval"}
MAX_BASES = 20
BEHIND_TEXT = re.compile(rb'<wp:anchor\b[^>]*behindDoc="1"[^>]*>.{0,500}?<wp:extent cx="(\d+)" cy="(\d+)"', re.S)
INCH = 914400
# A coloured bar behind a title is no higher than that.
LINE = INCH / 8


def value_of(element, name="val"):
    """Whatever namespace the attribute stands in."""
    return next((value for key, value in element.items() if key.rpartition("}")[2] == name), "")


def is_shaded(element):
    """What a mark says of the ground; nothing where it leaves that as it is."""
    if name_of(element) == "highlight":
        colour = value_of(element)
    elif value_of(element) not in ("clear", "nil", ""):
        return True
    else:
        colour = value_of(element, "fill")
    return None if colour.lower() in ("", "auto", "none") else not WHITE.fullmatch(colour)


def hides(look):
    """`ground`: whether there is a colour behind the letters. The rest is said as Word files do."""
    size = look.get("sz", "")
    is_tiny = size.isdigit() and int(size) < MIN_HALF_POINTS
    is_white = not look.get("ground") and re.fullmatch("(?:F[0-9A-F]){3}", look.get("color", ""), re.I)
    return look.get("vanish", "off") not in OFF or is_tiny or bool(is_white)


def name_of(element):
    return element.tag.rpartition("}")[2] if isinstance(element.tag, str) else ""


class Styles:
    """What the styles of a file say of letters and of the ground behind them."""

    def __init__(self, xml):
        """`xml`: the part that holds them, if there is one. Words are worth more than their looks."""
        self.styles, self.known = {}, {}
        try:
            self.styles = {value_of(style, "styleId"): style for style in ElementTree.fromstring(xml)} if xml else {}
        except ElementTree.ParseError:
            pass

    def said_by(self, element):
        """What one property says, be it of a run, a paragraph or a style."""
        name = name_of(element)
        if name in ("pStyle", "rStyle"):
            return self.look_of(value_of(element))
        if name in ("vanish", "sz", "color"):
            return {name: value_of(element)}
        shade = is_shaded(element) if name in ("highlight", "shd") else None
        return {} if shade is None else {"ground": shade}

    def look_of(self, style_id):
        if style_id not in self.known:
            self.known[style_id] = {}
            parts = [part for style in reversed(self.with_bases(style_id)) for part in style]
            for element in [element for part in parts if name_of(part) in ("pPr", "rPr") for element in part]:
                self.known[style_id].update(self.said_by(element))
        return self.known[style_id]

    def shades(self, style_id):
        """A table's style may give some of its cells a colour, such as those of the first row."""
        marks = [mark for style in self.with_bases(style_id) for mark in style.iter() if name_of(mark) == "shd"]
        return any(map(is_shaded, marks)) or None

    def with_bases(self, style_id):
        styles = []
        while style_id in self.styles and len(styles) < MAX_BASES:
            styles.append(self.styles[style_id])
            style_id = next((value_of(part) for part in styles[-1] if name_of(part) == "basedOn"), None)
        return styles


class Looks:
    """
    Goes through a part with its reader, element by element. White letters are read well on a coloured cell, box or
    picture; where it isn't sure what lies behind them, they are seen.
    """

    def __init__(self, xml, styles):
        """`xml`: the whole part."""
        self.styles = styles
        has_backdrop = any(int(width) > INCH and int(height) > LINE for width, height in BEHIND_TEXT.findall(xml))
        has_bare_shape = xml.count(b"</wps:wsp>") > xml.count(b"</wps:txbx>")
        self.behind_clear_boxes = has_backdrop or has_bare_shape or b"<pic:pic" in xml
        self.path, self.grounds, self.looks, self.boxes = ["", "", ""], [has_backdrop], [{}], [None]

    def start(self, element):
        name, (above, holder, parent) = name_of(element), self.path[-3:]
        self.path.append(name)
        if name in ("tbl", "tc"):
            self.grounds.append(self.grounds[-1])
        elif name == "txbxContent":
            self.grounds.append(self.behind_clear_boxes if self.boxes[-1] is None else self.boxes[-1])
        elif name == "p":
            self.looks.append({"ground": self.grounds[-1]})
        elif name == "r":
            self.looks.append({**self.looks[-1]})
        elif name == "wsp" or (name in DRAWN and "vml" in element.tag):
            is_bare = name == "wsp" or value_of(element, "filled")[:1] in ("f", "0")
            self.boxes.append(None if is_bare else not WHITE.fullmatch(value_of(element, "fillcolor") or "white"))
        elif name == "background":
            self.grounds[0] = not WHITE.fullmatch(value_of(element, "color"))
        elif (holder, parent) in (("p", "pPr"), ("r", "rPr")):
            self.looks[-1].update(self.styles.said_by(element))
        elif parent in ("tblPr", "tblPrEx", "tcPr"):
            shade = is_shaded(element) if name == "shd" else None
            if name == "tblStyle":
                shade = self.styles.shades(value_of(element))
            self.grounds[-1] = self.grounds[-1] if shade is None else shade
        elif (parent == "spPr" and name in FILLS) or (name == "fill" and "vml" in element.tag):
            self.boxes[-1] = True
        elif (parent == "spPr" and name == "noFill") or (name == "fillRef" and value_of(element, "idx") == "0"):
            self.boxes[-1] = self.behind_clear_boxes if self.boxes[-1] is None else self.boxes[-1]
        elif name.endswith("Clr") and (parent == "fillRef" or (holder, parent) == ("spPr", "solidFill")):
            if self.boxes[-1] is None:
                self.boxes[-1] = not WHITE.fullmatch(value_of(element, "lastClr") or value_of(element))
        elif name in ("lumMod", "shade") and (above, holder) == ("spPr", "solidFill"):
            self.boxes[-1] = True

    def end(self, element):
        name = self.path.pop()
        if name in ("tbl", "tc", "txbxContent"):
            self.grounds.pop()
        elif name in ("p", "r"):
            self.looks.pop()
        elif name == "wsp" or (name in DRAWN and "vml" in element.tag):
            self.boxes.pop()

    def hides_words(self):
        """Those of the run that it has come to."""
        return hides(self.looks[-1])

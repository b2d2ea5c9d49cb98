"""
Tells the words of an e-mail or a web page that no reader sees: among the others they would speak to whoever reads the
text, and nobody would know.
"""

import html.parser
import re

from hidden_in_excel import BLACK, WHITE, blends

UNSEEN_IN_PAGE = "Hidden words, which nobody sees who opens this {}"
# Below it no letter can be read.
MIN_PIXELS = 10 / 3
USUAL_PIXELS, SCREEN = 16, 1280
BLUE = (0, 0, 238)
FAINT = 0.1
# Browsers nest no deeper.
MAX_DEPTH = 512
# So far beside a page nothing is seen; less may only centre a wide box.
OFF_PAGE = -1000
EMPTY = {"area", "base", "br", "col", "embed", "hr", "img", "input", "link", "meta", "source", "track", "wbr"}
# What ends by itself where the next begins, unless one of the others was begun in it.
CELLS = ({"td", "th"}, {"table"})
ENDED_BY = {"li": ({"li"}, {"ul", "ol"}), "td": CELLS, "th": CELLS, "tr": ({"tr"}, {"table"})}
PARAGRAPH = ({"p"}, {"table", "td", "th", "button"})
TABLE = {"table", "thead", "tbody", "tfoot", "tr", "td", "th"}
ENDS_PARAGRAPH = set("p div ul ol dl table blockquote h1 h2 h3 h4 h5 h6 hr pre section article header footer form".split())
WIDTH = re.compile(r"\(\s*(min|max)-(?:device-)?width\s*:\s*(\d{1,6})(?:\.\d*)?px\s*\)")
SIMPLE = re.compile(r"(?:\*|[\w-]+)?(?:[.#][\w-]+)*")
# Colours and pictures that aren't named where they are used.
UNTOLD = re.compile(r"(?:url|gradient|var|color|color-mix|lab|lch)\(")
# What is set back where the settings are written as one.
PARTS = {"background": ("background-color", "background-image"), "font": ("font-size",)}
COLOUR = re.compile(r"#[0-9a-f]+|(?:rgb|hsl)a?\([^()]*\)|[a-z]+")
LENGTH = re.compile(r"(-?\d*\.?\d+)([a-z%]*)")
PIXELS = {"px": 1, "": 1, "pt": 4 / 3, "pc": 16, "rem": USUAL_PIXELS, "mm": 3.8, "cm": 38, "in": 96}
# The size among the other settings of a font.
FONT_SIZE = re.compile(r"(?:^|\s)(\d*\.?\d+(?:px|pt|r?em|%)|0)(?=[/\s])")


def colour_of(written):
    """Its red, green and blue, if they can be told, and how much of 1 it covers."""
    from PIL import ImageColor

    if written == "transparent":
        return BLACK, 0
    numbers = re.findall(r"\d*\.?\d+%?", written) if "(" in written else []
    if numbers:
        written = f"{written[:3]}({','.join(numbers[:3])})"
    elif re.fullmatch("[0-9a-f]{6}", written):
        written = f"#{written}"
    try:
        *colour, cover = (*ImageColor.getrgb(written), 255)[:4]
    except ValueError:
        return None, 1
    part = numbers[3] if len(numbers) == 4 else f"{cover / 2.55}%"
    return colour, float(part.strip("%")) / (100 if part.endswith("%") else 1)


def pixels(written, around=None):
    """`around`: the size of the letters around, of which others are parts."""
    length = LENGTH.fullmatch(written or "")
    if not length or (length[2] == "%" and around is None):
        return None
    size = USUAL_PIXELS if around is None else around
    return float(length[1]) * PIXELS.get(length[2], {"em": size, "%": size / 100}.get(length[2], USUAL_PIXELS / 2))


def settings_of(style):
    """The name and value of each, and whether it is said to be important."""
    for setting in re.sub(r"/\*.*?(?:\*/|\Z)", "", style.lower(), flags=re.S).split(";"):
        name, _, value = setting.partition(":")
        value, mark, _ = value.partition("!")
        yield name.strip(), value.strip(), bool(mark)


def is_for_screens(media):
    """Whether styles hold on the screen of a computer."""
    for query in media.split(","):
        words = set(re.findall(r"[\w-]+", WIDTH.sub("", query)))
        fits = (int(width) <= SCREEN if least == "min" else int(width) >= SCREEN for least, width in WIDTH.findall(query))
        if words <= {"only", "screen", "all", "and"} and all(fits):
            return True
    return False


class Markup(html.parser.HTMLParser):
    def parse_marked_section(self, i, report=1):
        """As browsers do: the conditions of Outlook may be left open, and would take the words up to the next."""
        return self.parse_bogus_comment(i, 0)


class Sheets(Markup):
    """The styles that a page gives its elements by their kinds, names and classes; which need more are passed over."""

    def __init__(self, markup):
        super().__init__()
        self.is_style, self.rules, self.count = False, {}, 0
        self.feed(markup)
        self.close()

    def handle_starttag(self, tag, attrs):
        self.is_style = tag == "style" and is_for_screens((dict(attrs).get("media") or "").lower())

    def handle_endtag(self, tag):
        self.is_style = False

    def handle_data(self, data):
        if not self.is_style:
            return
        text = re.sub(r"/\*.*?(?:\*/|\Z)|<!--|-->", "", data.lower(), flags=re.S)
        # Of each brace that is open, whether what stands in it holds.
        holds, selectors = [True], ""
        parts = re.split("([{}])", text)
        for words, brace in zip(parts[::2], parts[1::2]):
            if brace == "{":
                selectors = words.rpartition(";")[2].strip()
                is_block = selectors.startswith("@")
                is_on = selectors.startswith("@media") and is_for_screens(selectors[6:])
                holds.append(holds[-1] and (is_on or not is_block))
            else:
                if holds[-1] and selectors:
                    self.add(selectors, list(settings_of(words)))
                holds, selectors = holds[:-1] or [True], ""

    def add(self, selectors, settings):
        for selector in selectors.split(","):
            steps = re.findall(r">|[^\s>]+", selector)
            if steps and steps[-1] != ">" and all(step == ">" or SIMPLE.fullmatch(step) for step in steps):
                self.count += 1
                names = [name for step in steps for name in names_in(step)]
                weight = [sum(name[0] == sign for name in names) for sign in "#."], len(names), self.count
                wanted = [step if step == ">" else set(names_in(step)) for step in steps]
                self.rules.setdefault(names_in(steps[-1])[-1], []).append((weight, wanted, settings))

    def settings_for(self, path):
        """`path`: the names of the element and, before it, of those around it."""
        found = [rule for name in path[-1] for rule in self.rules.get(name, ()) if is_meant(rule[1], path)]
        return [setting for _, _, settings in sorted(found, key=lambda rule: rule[0]) for setting in settings]


def names_in(step):
    return re.findall(r"[.#]?[\w-]+", step) or ["*"]


def is_meant(steps, path):
    at, is_next = len(path) - 1, True
    for names in reversed(steps):
        if names == ">":
            is_next = True
            continue
        while at >= 0 and not names <= path[at] and not is_next:
            at -= 1
        if at < 0 or not names <= path[at]:
            return False
        at, is_next = at - 1, False
    return True


class PageLooks:
    """Goes through a page with its reader, tag by tag. Where it isn't sure what lies behind letters, they are seen."""

    def __init__(self, markup):
        self.sheets, self.has_pictures = Sheets(markup), bool(re.search(r"<img|<svg|<video|url\(", markup, re.I))
        self.tags, self.path, self.places = [], [], {}
        look = {"size": USUAL_PIXELS, "colour": BLACK, "ground": WHITE, "is_out": False, "visibility": "visible"}
        self.looks = [{**look, "place": 0}]

    def start(self, tag, attrs):
        if tag in ENDS_PARAGRAPH:
            self.leave(*PARAGRAPH)
        if tag in ENDED_BY:
            self.leave(*ENDED_BY[tag])
        if tag in EMPTY:
            return
        own = {name: (value or "").strip().lower() for name, value in attrs}
        names = frozenset([tag, "*", f"#{own.get('id')}", *(f".{name}" for name in own.get("class", "").split())])
        self.tags.append(tag)
        self.path.append(names)
        # Most elements stand where others like them do, and a saved page may have thousands of rules.
        place = self.looks[-1]["place"], names
        if place not in self.places:
            self.places[place] = len(self.places) + 1, self.sheets.settings_for(self.path[-MAX_DEPTH:])
        number, settings = self.places[place]
        settings = [*settings, *settings_of(own.get("style", ""))]
        said = {"display": "none"} if "hidden" in own else {}
        for name, value, _ in sorted(settings, key=lambda setting: setting[2]):
            for part in PARTS.get(name, ()):
                said.pop(part, None)
            said[name] = value
        self.looks.append({**self.look(tag, own, said), "place": number})

    def end(self, tag):
        self.leave({tag}, {"table"} if tag in TABLE else {"table", "td", "th"})

    def leave(self, tags, bounds):
        for back, tag in enumerate(reversed(self.tags[-MAX_DEPTH:]), 1):
            if tag in tags:
                del self.tags[-back:], self.path[-back:], self.looks[-back:]
            if tag in tags or tag in bounds:
                return

    def look(self, tag, own, said):
        look = {**self.looks[-1]}
        written = said.get("color") or own.get("color") or own.get("text" if tag == "body" else "")
        colour, cover = colour_of(written) if written else (BLUE if tag == "a" and "href" in own else None, 1)
        if colour or UNTOLD.search(written or ""):
            look["colour"] = colour if cover >= FAINT else False
        look["ground"] = self.ground(look["ground"], own, said)
        in_font = FONT_SIZE.search(said.get("font", ""))
        size = said.get("font-size") or (in_font[1] if in_font else "medium" if tag == "font" and "size" in own else "")
        if size and size not in ("inherit", "smaller", "larger"):
            found = pixels(size, look["size"])
            look["size"] = USUAL_PIXELS if found is None else found
        look["visibility"] = said.get("visibility", look["visibility"])
        look["is_out"] = look["is_out"] or is_out(tag, said)
        return look

    def ground(self, ground, own, said):
        written = " ".join(said.get(name, "") for name in ("background", "background-color", "background-image"))
        if own.get("background") or UNTOLD.search(written):
            return None
        if self.has_pictures and said.get("position") in ("absolute", "fixed"):
            ground = None
        for colour, cover in map(colour_of, [own.get("bgcolor", ""), *COLOUR.findall(written)]):
            if colour and cover == 1:
                ground = colour
            elif colour and ground:
                ground = [cover * one + (1 - cover) * other for one, other in zip(colour, ground)]
        return ground

    def hides_words(self):
        """Those that it has come to."""
        look = self.looks[-1]
        is_pale = look["colour"] is False or (look["colour"] and blends(look["colour"], look["ground"]))
        return look["is_out"] or look["visibility"] in ("hidden", "collapse") or look["size"] < MIN_PIXELS or is_pale


def is_out(tag, said):
    """Whether an element isn't drawn, with whatever stands in it."""

    def is_at_most(most, *names):
        return any((found := pixels(said.get(name))) is not None and found <= most for name in names)

    is_moved = said.get("position") in ("absolute", "fixed") and is_at_most(OFF_PAGE, "left", "top", "right", "bottom")
    is_tight = said.get("overflow") in ("hidden", "clip") and is_at_most(1, "height", "max-height", "width", "max-width")
    # Cells grow with their words.
    is_shut = is_tight and tag not in TABLE
    is_aside = is_at_most(OFF_PAGE, "text-indent", "margin-left", "margin-top")
    is_clear = re.fullmatch(r"0*\.?0\d*%?|\d%", said.get("opacity", ""))
    return said.get("display") == "none" or is_moved or is_shut or is_aside or bool(is_clear)

"""
Tells the words of a PDF that no reader sees: among the others they would speak to whoever reads the text, and nobody
would know. What was recognised on a scan is invisible too, and counts, for its words lie on the picture of themselves.
"""

import re
import sys

UNSEEN_ON_PAGE = "Hidden words, which nobody sees who looks at this page"
NOT_LOOKED_THROUGH = "This page couldn't be looked through for hidden words: some of these may be ones that nobody sees"
MIN_POINTS = 1.5
# A few letters as small as that belong to a drawing.
MIN_TINY_LETTERS = 20
INVISIBLE, HOLES = 3, 7
PALE, FAINT = 0.94, 0.1
# Of 255: what differs less from its surroundings can't be told from them.
CONTRAST = 16
MAX_SIDE = 2000
# Of a drawing with more of them, each word is looked at.
MAX_COVERS = 1000
# The government's printers note beside each page where it stands among their work.
PRINTERS_MARK = re.compile(
    r"VerDate \w{3}<\d+>\d{4} \d\d:\d\d \w{3} \d\d, \d{4}"
    r"\s*Jkt \d+\s*PO \d+\s*Frm \d+\s*Fmt \d+\s*Sfmt \d+\s*[\w:\\.-]+"
    r"|\w+ on \w+ with [A-Z$-]+|(?:E[A-Z]\d\d[A-Z]{2}\d\d\.\d{3}</G[A-Z]{2}>)+"
)


def unseen_apart(page):
    """The words of a page that are seen, and those that aren't; nothing where all are seen, `False` if it can't be told."""
    try:
        return tell_apart(page)
    except Exception as error:  # A page is read even so, and the others are looked through.
        print(repr(error), file=sys.stderr)
        return False


def tell_apart(page):
    page.set_rotation(0)
    drawn, spans = page.get_bboxlog(), page.get_texttrace()
    covers = [(at, box) for at, (kind, box) in enumerate(drawn) if kind in ("fill-path", "fill-shade")]
    suspects = [span for span in spans if is_suspect(span, page.rect, covers)]
    traced = {place_of(chr(code), origin) for span in spans for code, _, origin, _ in span["chars"]}
    # Letters that are no more than a hole for a picture aren't drawn themselves.
    has_holes = len("".join(page.get_text().split())) > sum(is_on(page.rect, *place) for place in traced)
    if not suspects and not has_holes:
        return None
    blocks = [block["lines"] for block in page.get_text("rawdict")["blocks"] if "lines" in block]
    blocks = [[[char for span in line["spans"] for char in span["chars"]] for line in lines] for lines in blocks]
    boxes = {place_of(char["c"], char["origin"]): char["bbox"] for lines in blocks for line in lines for char in line}
    for line in [line for lines in blocks for line in lines] if has_holes else ():
        holes = [char for char in line if place_of(char["c"], char["origin"]) not in traced]
        chars = [(ord(char["c"]), None, char["origin"], None) for char in holes]
        suspects.append({"type": HOLES, "seqno": 0, "chars": chars})
    paper, hidden, tiny = Paper(page, drawn), [], []
    for span in suspects:
        for word in words_of(span):
            found = [boxes[place] for place in word if place in boxes]
            if not found:
                # What lies beside the page, but still on the sheet that it was cut out of, is read with the others.
                hidden += [word] if all(paper.is_beside(place) for place in word) else []
            elif all(max(right - left, low - high) < MIN_POINTS * 1.5 for left, high, right, low in found):
                tiny.append(word)
            elif paper.hides(span, found):
                hidden.append(word)
    if sum(map(len, tiny)) >= MIN_TINY_LETTERS:
        hidden += tiny
    if not hidden:
        return None
    places = {place for word in hidden for place in word}

    def seen(line):
        text = "".join(char["c"] for char in line if place_of(char["c"], char["origin"]) not in places)
        return re.sub(r"\s+", " ", text).strip()

    texts = ["\n".join(filter(None, map(seen, lines))) for lines in blocks]
    return "\n\n".join(filter(None, texts)), " ".join("".join(letter for letter, *_ in word) for word in hidden)


def is_on(rect, letter, x, y):
    return not letter.isspace() and rect.x0 <= x <= rect.x1 and rect.y0 <= y <= rect.y1


def is_suspect(span, rect, covers):
    """Tells cheaply for nearly all pages that nothing is hidden there."""
    text = "".join(chr(code) for code, *_ in span["chars"]).strip()
    left, high, right, low = span["bbox"]
    is_inside = left >= rect.x0 and high >= rect.y0 and right <= rect.x1 and low <= rect.y1
    later = [box for at, box in covers if at > span["seqno"]] if len(covers) <= MAX_COVERS else []
    is_covered = len(covers) > MAX_COVERS or any(
        box[0] <= left and box[1] <= high and box[2] >= right and box[3] >= low for box in later
    )
    is_drawn = span["type"] != INVISIBLE and span["size"] >= MIN_POINTS and span["opacity"] >= FAINT
    is_plain = is_drawn and is_inside and not is_covered and not is_white(span)
    return bool(text) and not is_plain and not PRINTERS_MARK.fullmatch(text)


def is_white(span):
    colour = span["color"] if span["type"] == 0 else (0,)
    return max(colour) < 1 - PALE if len(colour) == 4 else min(colour) > PALE


def place_of(letter, origin):
    return letter, round(origin[0], 1), round(origin[1], 1)


def words_of(span):
    words = [[]]
    for code, _, origin, _ in span["chars"]:
        if chr(code).isspace():
            words.append([])
        else:
            words[-1].append(place_of(chr(code), origin))
    # Lines and dots are drawn in all sizes and colours, and say nothing.
    return [word for word in words if any(letter.isalnum() for letter, *_ in word)]


class Paper:
    """A page as it is seen."""

    def __init__(self, page, drawn):
        import fitz

        self.rect, self.sheet = page.rect, page.mediabox * page.transformation_matrix
        self.zoom = min(1.5, MAX_SIDE / max(self.rect.width, self.rect.height))
        self.picture = page.get_pixmap(matrix=fitz.Matrix(self.zoom, self.zoom), alpha=False)
        # The library works each of them out anew whenever it is asked.
        self.colours, self.stride = self.picture.samples_mv, self.picture.stride
        self.width, self.height, self.drawn = self.picture.width, self.picture.height, drawn
        self.pictures = [each for each in drawn if each[0].startswith("fill-im")]

    def is_beside(self, place):
        point = place[1:]
        return point in self.sheet and point not in self.rect

    def hides(self, span, boxes):
        left, high = min(box[0] for box in boxes), min(box[1] for box in boxes)
        right, low = max(box[2] for box in boxes), max(box[3] for box in boxes)
        middle = (left + right) / 2, (high + low) / 2

        def is_drawn_on(drawn):
            return any(box[0] <= middle[0] <= box[2] and box[1] <= middle[1] <= box[3] for _, box in drawn)

        # Some programs write what they have recognised in black, and lay the scan over it.
        if not is_white(span) and is_drawn_on(self.pictures):
            return False
        at = span["seqno"]
        # White on bare paper stays unseen when something else is written over it.
        if is_white(span) and not is_drawn_on(self.drawn[:at]) and not self.is_outlined(at):
            return True
        # Lines above and below reach into the box of a word.
        is_upright = boxes[0][3] - boxes[0][1] >= boxes[0][2] - boxes[0][0]
        inset = 0.2 * ((low - high) if is_upright else (right - left))
        across, down = (0, inset) if is_upright else (inset, 0)
        return self.is_even(left + across, high + down, right - across, low - down)

    def is_outlined(self, at):
        return any(kind.startswith("stroke") for kind, _ in self.drawn[at + 1 : at + 2])

    def is_even(self, *box):
        """Nothing stands out there."""
        left, high, right, low = (max(0, round(side * self.zoom)) for side in box)
        lines = range(high, min(low, self.height))
        starts = [line * self.stride for line in lines]
        right = min(right, self.width)
        part = b"".join(self.colours[start + left * 3 : start + right * 3] for start in starts)
        return all(max(part[colour::3]) - min(part[colour::3]) < CONTRAST for colour in range(3)) if part else False

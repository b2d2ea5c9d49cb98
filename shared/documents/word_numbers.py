"""
Counts the paragraphs of a Word file as Word does. Their numbers are drawn and stand nowhere in the text, though the text
refers to them: who reads "as section 4.2(b) says" has to find it. The editor of papers counts in the same way.
"""

import re
from xml.etree import ElementTree

WORD = "{http://schemas.openxmlformats.org/wordprocessingml/2006/main}"
ROMAN = [(1000, "m"), (900, "cm"), (500, "d"), (400, "cd"), (100, "c"), (90, "xc"), (50, "l"), (40, "xl"),
         (10, "x"), (9, "ix"), (5, "v"), (4, "iv"), (1, "i")]  # fmt: skip
MAX_DEPTH = 20


def value(element, *path):
    for name in path:
        element = element.find(WORD + name) if element is not None else None
    return element.get(WORD + "val") if element is not None else None


def number_as(count, form):
    """Forms that are written in words or signs stay figures: that is how people refer to them."""
    if form.endswith("Letter"):
        text = chr(97 + (count - 1) % 26) * -(-count // 26)
    elif form.endswith("Roman"):
        text = ""
        for size, sign in ROMAN:
            text += sign * (count // size)
            count %= size
    else:
        return "" if form == "none" else f"{count:02}" if form == "decimalZero" else str(count)
    return text.upper() if form.startswith("upper") else text


class Numbers:
    def __init__(self, numbering, styles):
        """Both are parts of the file, or nothing."""
        root = ElementTree.fromstring(numbering) if numbering else ElementTree.Element("none")
        self.styles = {}
        for style in ElementTree.fromstring(styles).iter(WORD + "style") if styles else ():
            self.styles[style.get(WORD + "styleId")] = style
        self.forms = {form.get(WORD + "abstractNumId"): form for form in root.iter(WORD + "abstractNum")}
        self.lists = {entry.get(WORD + "numId"): entry for entry in root.iter(WORD + "num")}
        self.known, self.counts, self.begun = {}, {}, set()

    def of_style(self, style_id, name):
        for _ in range(MAX_DEPTH):
            style = self.styles.get(style_id)
            if style is None:
                return None
            if found := value(style, "pPr", "numPr", name):
                return found
            style_id = value(style, "basedOn")
        return None

    def levels_of(self, list_id):
        """(name of the form, its levels, the styles that stand for one, where the list begins anew)"""
        if list_id not in self.known:
            entry = self.lists[list_id]
            form_id = value(entry, "abstractNumId")
            link = value(self.forms.get(form_id), "numStyleLink")
            linked = self.lists.get(self.of_style(link, "numId")) if link else None
            form_id = value(linked, "abstractNumId") if linked is not None else form_id
            form = self.forms.get(form_id)
            changes = entry.findall(WORD + "lvlOverride")
            found = [*(form.findall(WORD + "lvl") if form is not None else ())]
            found += [level for change in changes for level in change.findall(WORD + "lvl")]
            levels = {int(level.get(WORD + "ilvl", 0)): level for level in found}
            styles = {value(level, "pStyle"): place for place, level in levels.items()}
            starts = {
                int(change.get(WORD + "ilvl", 0)): int(start)
                for change in changes
                if (start := value(change, "startOverride"))
            }
            self.known[list_id] = form_id, levels, styles, starts
        return self.known[list_id]

    def of(self, paragraph):
        """The same for a whole element; a broken entry counts as none."""
        properties = paragraph.find(WORD + "pPr")
        try:
            place = [value(properties, "numPr", name) for name in ("numId", "ilvl")]
            return self.next(value(properties, "pStyle"), *place)
        except ValueError:
            return ""

    def next(self, style_id, list_id, level):
        """The number before the next paragraph, or nothing; `style_id`, `list_id` and `level` as its properties say."""
        list_id = list_id or self.of_style(style_id, "numId")
        if list_id not in self.lists:
            return ""
        form_id, levels, styles, starts = self.levels_of(list_id)
        at = int(level or styles.get(style_id) or self.of_style(style_id, "ilvl") or 0)
        count = self.counts.setdefault(form_id, {})
        if list_id not in self.begun:
            self.begun.add(list_id)
            for place in starts:
                count.pop(place, None)

        def start(place):
            return starts.get(place, int(value(levels.get(place), "start") or 1))

        count[at] = count.get(at, start(at) - 1) + 1
        for deeper in [place for place in count if place > at]:
            restart = value(levels.get(deeper), "lvlRestart")
            if restart is None or at < int(restart):
                del count[deeper]
        own = levels.get(at)
        if own is None or value(own, "numFmt") == "bullet":
            return ""
        is_legal = own.find(WORD + "isLgl") is not None

        def number(match):
            place = int(match[1]) - 1
            form = "decimal" if is_legal else value(levels.get(place), "numFmt") or "decimal"
            return number_as(count.get(place, start(place)), form)

        return re.sub(r"%([1-9])", number, value(own, "lvlText") or "").strip()

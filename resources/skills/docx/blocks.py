"""Turns the blocks of a specification into the body of a Word document."""
import re

import court
import inline
import letter
from numbering import reference
from page import SpecError, twips
from word import attribute, border, cell, field, indent, letters, paragraph, row, run, spacing, tab, table

RECORDS = ("caption", "authorities", "wherefore", "fields", "checkboxes", "signature", "certificate_of_service")
FIRST_BOOKMARK = 5000  # behind those of the headings
RULE = "A6A6A6"
HEAD_FILL = "F2F2F2"
WORD_TWIPS = 125  # a wide letter of a table's type; a court's is as large as its text
BROAD_FACES = ("Arial", "Verdana", "Bookman Old Style", "Century Schoolbook")
CELL_PADDING = 240
NOTE_MARKS = 100_000  # above the ids of all other bookmarks
# In points, as the editor shows them.
TABLE_BELOW = 8
FORM_ABOVE, FORM_BELOW, FORM_GAP = 6, 10, 4
DATE = re.compile(r"\w+\.? \d{1,2}, \d{4}")
FIGURE = re.compile(r"[\s$€£()\d.,%–−-]*$")
FOOTNOTE = re.compile(r"\[\^([^\]]+)\]")


class Body:
    """The document as it grows, with what its parts share: footnotes, lists and marked places."""

    def __init__(self, page, spec):
        self.page = page
        self.notes = {str(name): text for name, text in (spec.get("footnotes") or {}).items()}
        self.used_notes = []
        self.lists = []  # the form of each list: its number is its place, from 1
        self.counts = {}  # the lists that others go on with, by the names of their counts
        self.headings = []
        self.authorities = [entry for block in spec["blocks"] for entry in authority_entries(block)]
        self.cited = set()
        self.parts = []
        self.breaks = False  # the next paragraph begins a page
        self.records = []  # the letters of each part that is kept as a record of its own

    def text(self, text, properties=""):
        """A text with its markup, its footnotes and the marks from which a table of authorities is made."""
        text = inline.typeset(text or "")
        runs, citations = [], self.citations_in(inline.plain(text))
        position = 0
        for characters, marks in inline.parse(text):
            for number, piece in enumerate(FOOTNOTE.split(characters)):
                if number % 2:
                    runs.append(self.footnote(piece))
                    continue
                while citations and citations[0][0] <= position + len(piece):
                    at, mark = citations.pop(0)
                    cut = max(0, at - position)
                    runs.append(run(piece[:cut], marks, properties) if cut else "")
                    runs.append(mark)
                    piece, position = piece[cut:], position + cut
                if piece:
                    runs.append(run(piece, marks, properties))
                position += len(piece)
        return "".join(runs)

    def footnote(self, name):
        if name not in self.notes:
            raise SpecError(f'footnotes: the text refers to [^{name}], which "footnotes" does not hold.')
        is_new = name not in self.used_notes
        if is_new:
            self.used_notes.append(name)
        number = self.used_notes.index(name) + 1
        begin = '<w:r><w:rPr><w:rStyle w:val="FootnoteReference"/></w:rPr>'
        if not is_new:
            # Word prints a note once, and an empty one for every further mark of the same kind.
            return f'<w:fldSimple w:instr=" NOTEREF _Note{number} \\f \\h ">{begin}<w:t>{number}</w:t></w:r></w:fldSimple>'
        place = f'w:id="{NOTE_MARKS + number}"'
        mark = f'{begin}<w:footnoteReference w:id="{number}"/></w:r>'
        return f'<w:bookmarkStart {place} w:name="_Note{number}"/>{mark}<w:bookmarkEnd {place}/>'

    def citations_in(self, text):
        """Where authorities are cited, in order, each with the hidden field that Word counts."""
        found = []
        for long, short, category in self.authorities:
            entry = inline.plain(long)
            for name in {entry, short} - {""}:
                places = [match.start() for match in re.finditer(re.escape(name), text)]
                found += [(place, citation_mark(entry, category)) for place in places]
                if places:
                    self.cited.add(entry)
        return sorted(found, key=lambda place: place[0])

    def uncited(self):
        """Authorities of the table that Word will drop from it, for no page cites them."""
        entries = [inline.plain(long) for long, _short, _category in self.authorities]
        return [entry for entry in entries if entry not in self.cited]

    def list_number(self, form, count=None):
        """Court papers number their paragraphs through; elsewhere each list begins anew that names no common count."""
        name = form if form == "paragraphs" else count
        if name not in self.counts:
            self.lists.append(form)
            if not name:
                return reference(len(self.lists))
            self.counts[name] = len(self.lists)
        return reference(self.counts[name])

    def add(self, *parts):
        if self.breaks and parts:
            self.breaks = False
            first, *rest = parts
            if isinstance(first, str) and first.startswith("<w:p>"):
                parts = [begin_page(first), *rest]
            else:
                # A table can't begin a page itself.
                self.parts.append(paragraph('<w:r><w:br w:type="page"/></w:r>', "BodyText"))
        self.parts.extend(parts)

    def keep_last(self):
        """No signature stands alone on a page: the paragraph before it goes along."""
        if self.parts and isinstance(self.parts[-1], str) and "<w:keepNext/>" not in self.parts[-1]:
            self.parts[-1] = re.sub(r"(<w:pStyle [^>]*/>)", r"\1<w:keepNext/>", self.parts[-1], count=1)


def bound(body, start, number):
    """
    Hidden bookmarks around a part that is kept as a record. When the rest of the paper was changed in Word, the
    application still knows this part.
    """
    place = f'w:id="{FIRST_BOOKMARK + number}"'
    first = re.match(r"<w:p>(?:<w:pPr>.*?</w:pPr>)?", body.parts[start], re.DOTALL)
    at = first.end() if first else 0
    begin = f'<w:bookmarkStart {place} w:name="_TolvoPart{number}"/>'
    body.parts[start] = body.parts[start][:at] + begin + body.parts[start][at:]
    body.parts[-1] = body.parts[-1].removesuffix("</w:p>") + f"<w:bookmarkEnd {place}/></w:p>"


def citation_mark(entry, category):
    text = attribute(entry.replace('"', "”"))
    parts = (
        '<w:fldChar w:fldCharType="begin"/>',
        f'<w:instrText xml:space="preserve"> TA \\l "{text}" \\s "{text[:60]}" \\c {category} </w:instrText>',
        '<w:fldChar w:fldCharType="end"/>',
    )
    return "".join(f"<w:r><w:rPr><w:vanish/></w:rPr>{part}</w:r>" for part in parts)


def write_blocks(body, blocks):
    for number, block in enumerate(blocks, 1):
        kind = block.get("type")
        if kind not in BLOCKS:
            raise SpecError(f"blocks[{number}]: {kind!r} is no type of block. Types: {', '.join(sorted(BLOCKS))}.")
        start = len(body.parts)
        try:
            BLOCKS[kind](body, block)
        except (KeyError, TypeError, AttributeError, ValueError) as error:
            raise SpecError(f"blocks[{number}] ({kind}): {missing(error)}") from error
        if kind in RECORDS:
            body.records.append(letters("".join(body.parts[start:])))
            if len(body.parts) > start:
                bound(body, start, len(body.records))


def missing(error):
    return (
        f"{error} is missing."
        if isinstance(error, KeyError)
        else f"its values have another form than SKILL.md shows ({error})."
    )


def write_title(body, title_block):
    """Above the text of a memo, report or table. Court papers have a caption and a heading instead."""
    if banner := title_block.get("banner"):
        body.add(paragraph(body.text(banner), "Banner"))
    if title := title_block.get("title"):
        body.add(paragraph(body.text(title), "Title"))
    if byline := title_block.get("byline"):
        body.add(paragraph(body.text(byline), "Byline"))
    lines = title_block.get("lines") or []
    # The style has an inch for the labels; behind a longer one only its own value would begin further right.
    room = min(2.5, (0.55 * max((len(label) for label, _ in lines), default=0) + 1.5) * body.page.size / 72)
    place = {"tabs": tab(1, "clear"), "place": indent(room, -room)} if room > 1 else {}
    for number, (label, value) in enumerate(lines, 1):
        name = run(f"{label.rstrip(':')}:", ("bold",)) if label else ""
        text = name + run("\t") + body.text(value)
        body.add((ruled if number == len(lines) else paragraph)(text, "HeaderLine", **place))


def ruled(content, style, **place):
    line = f"<w:pBdr>{border('bottom', 6, RULE, 8)}</w:pBdr>"
    return paragraph(content, style, number=line, space=spacing(0, 14, 1), **place)


def heading(body, block):
    level = int(block.get("level", 2 if body.page.court else 1))
    if not 1 <= level <= 6:
        raise ValueError("a heading's level is 1 to 6")
    name = f"_Toc{len(body.headings) + 1}"
    body.headings.append((name, level, inline.plain(inline.typeset(block["text"]))))
    place = len(body.headings)
    marked = (
        f'<w:bookmarkStart w:id="{place}" w:name="{name}"/>{body.text(block["text"])}<w:bookmarkEnd w:id="{place}"/>'
    )
    body.add(paragraph(marked, f"Heading{level}", align=block.get("align")))


def text_paragraph(body, block):
    align = block.get("align")
    if align not in (None, "left", "center", "right"):
        raise ValueError("align is left, center or right")
    # An aligned line stands by itself; only running text is indented.
    place = indent() if align and body.page.court else ""
    # Several of them belong together, such as counsel's name and address above a caption.
    space = spacing(0, body.page.size, 1) if place and "\n" in block["text"] else ""
    body.add(paragraph(body.text(block["text"]), "BodyText", space=space, place=place, align=align))


def bullets(body, block):
    write_list(body, block["items"], "ListBullet", "court-bullets" if body.page.court else "bullets")


def numbered(body, block):
    start = int(block.get("start") or 1)
    own = f"numbers:{start}" if start > 1 else "numbers"
    form = "paragraphs" if body.page.court else own
    write_list(body, block["items"], "ListNumber", form, block.get("count"))


def write_list(body, items, style, form, count=None):
    number = body.list_number(form, count)
    for place, item in enumerate(items, 1):
        after = spacing(after=8) if place == len(items) and not body.page.court else ""
        body.add(paragraph(body.text(item), style, number=number, space=after))


def quote(body, block):
    is_short = len(inline.plain(block["text"]).split()) < body.page.quote_words
    body.add(paragraph(body.text(block["text"]), "Quote", space=spacing(line=body.page.line) if is_short else ""))


def page_break(body, block):
    """Said of the next paragraph: a break of its own would leave an empty line on the new page."""
    if body.breaks:
        body.add(paragraph("", "BodyText"))
    body.breaks = True


def begin_page(xml):
    """Word wants the properties of a paragraph in a fixed order."""
    head = re.match(r"<w:p><w:pPr>(<w:pStyle [^>]*/>)?(<w:keepNext/>)?(<w:keepLines/>)?", xml)
    if not head:
        return xml.replace("<w:p>", "<w:p><w:pPr><w:pageBreakBefore/></w:pPr>", 1)
    return f"{head[0]}<w:pageBreakBefore/>{xml[head.end():]}"


def fields(body, block):
    """The lines of a printed form: a label and a rule to write on."""
    items = block["items"]
    longest = max((len(item["label"]) for item in items), default=0)
    pairs = 2 if block.get("columns") == 2 and longest <= 25 else 1
    width = body.page.text_width // pairs
    label_width = round(min(max(8, 0.55 * longest) * body.page.size * 20, width * 0.6))
    widths = [label_width, width - label_width] * pairs

    def cells(item, span, keep):
        label, value = (item["label"], item.get("value") or "") if item else ("", "")
        content = [paragraph(body.text(text), "TableText", keep=keep) for text in (inline.bold(label), value)]
        line = border("bottom") if item else ""
        return [cell(content[0], widths[0]), cell(content[1], sum(widths[-span:]), line, span=span)]

    groups = form_rows(items, pairs)
    rows = []
    for number, group in enumerate(groups):
        # A line of its own takes the whole row.
        is_whole = pairs > 1 and len(group) == 1 and group[0].get("full")
        padded = group if is_whole else [*group, *[None] * (pairs - len(group))]
        keep = number < len(groups) - 1
        rows.append(row(part for item in padded for part in cells(item, 3 if is_whole else 1, keep)))
    if rows:
        body.add(
            paragraph("", "TableText", keep=True, space=table_space(before=FORM_ABOVE)),
            table(rows, widths),
            paragraph("", "TableText", space=table_space(after=FORM_BELOW - FORM_GAP)),
        )


def form_rows(items, pairs):
    """A line that takes the rest of its row ends it."""
    rows = [[]]
    for item in items:
        rows[-1].append(item)
        if len(rows[-1]) == pairs or item.get("full"):
            rows.append([])
    return [group for group in rows if group]


def table_space(before=0, after=0):
    """A table has no space of its own. That of a paragraph one point high meets its neighbours' as elsewhere."""
    above, below = (max(0, points - 1) * 20 for points in (before, after))
    return f'<w:spacing w:before="{above}" w:after="{below}" w:line="20" w:lineRule="exact"/>'


def checkboxes(body, block):
    options = block["options"]
    columns = int(block.get("columns") or 0) or max(1, min(4, len(options)))
    width = body.page.text_width // columns
    stops = "".join(tab(width * number / 1440) for number in range(1, columns))
    starts = range(0, len(options), columns)
    lines = ["\t".join(f"☐ {option}" for option in options[start : start + columns]) for start in starts]
    label = [inline.bold(block["label"])] if block.get("label") else []
    gaps = [0] * len(label) + [0 if number == 0 else FORM_GAP for number in range(len(lines))]
    add_form_lines(body, [*label, *lines], gaps, FORM_ABOVE, stops)


def authorities(body, block):
    lines = [f"{item['cite']} — “{item['quote']}”" for item in block["items"]]
    add_form_lines(body, lines, [0] * len(lines), FORM_GAP)


def add_form_lines(body, lines, gaps, above, stops=""):
    """They stay on one page, with the space around them that the editor shows."""
    last = len(lines) - 1
    for number, (text, gap) in enumerate(zip(lines, gaps)):
        space = spacing(above if number == 0 else gap, FORM_BELOW if number == last else 0)
        keep = number < last
        body.add(paragraph(body.text(text), "BodyText", keep=keep, whole=True, tabs=stops, space=space, place=indent()))


def data_table(body, block):
    """`unlined`: it only sets words beside each other, as for two signatures, and has no head."""
    headers, rows = block["headers"], block["rows"]
    unlined = block.get("unlined", False)
    uneven = next((number for number, cells in enumerate(rows, 1) if len(cells) != len(headers)), None)
    if uneven:
        raise ValueError(f"row {uneven} has {len(rows[uneven - 1])} cells, the header has {len(headers)}")
    widths = column_widths(block.get("widths"), [headers, *rows], body.page)

    def is_figures(column):
        """A column that is to be filled in by hand has none."""
        texts = [inline.plain(text) for text in column]
        return all(FIGURE.match(text) for text in texts) and any(re.search(r"\d", text) for text in texts)

    aligns = ["right" if is_figures(column) and not unlined else None for column in zip(*rows)]

    def cells(texts, shade="", bold=False, keep=False):
        def lines_of(text, align):
            lines = [inline.bold(line) if bold else line for line in text.split("\n")]
            if unlined:
                own = {"space": spacing(0, 0), "place": indent(), "keep": True}
                return "".join(paragraph(body.text(line), "BodyText", **own) for line in lines)
            return "".join(paragraph(body.text(line), "TableText", align=align, keep=keep) for line in lines)

        return [
            cell(lines_of(text, align), width, shade=shade)
            for text, width, align in zip(texts, widths, aligns or [None] * len(texts))
        ]

    if caption := block.get("caption"):
        body.add(paragraph(body.text(inline.bold(caption)), "BodyText", keep=True, space=spacing(8, 4), place=indent()))
    # Without a paragraph behind it, a table would touch the next one.
    below = paragraph("", "TableText", space=table_space(after=TABLE_BELOW))
    if unlined:
        body.add(table([row(cells(texts)) for texts in [headers, *rows]], widths), below)
        return
    lines = "".join(border(side, 4, RULE) for side in ("top", "bottom", "insideH"))
    # Without a word in its head, the table is a list of pairs.
    # A court paper's table stands on one page, as the editor shows it, unless it would hardly fit.
    whole = body.page.court is not None and not is_long([headers, *rows], widths, body.page)
    has_head = any(text.strip() for text in headers)
    head = [row(cells(headers, HEAD_FILL, bold=True, keep=body.page.court is not None), header=True)] if has_head else []
    last = len(rows) - 1
    table_rows = [*head, *(row(cells(texts, keep=whole and number < last)) for number, texts in enumerate(rows))]
    body.add(table(table_rows, widths, lines), below)


def letter_width(page):
    if not page.court:
        return WORD_TWIPS
    return WORD_TWIPS * page.size / 12 * (1.12 if page.font in BROAD_FACES else 1)


def column_widths(shares, rows, page):
    """By the given shares or by how much a column says, but never narrower than its longest word or a date."""
    total, letter = page.text_width, letter_width(page)
    columns = [[inline.plain(text) for text in column] for column in zip(*rows)]
    words = [max(map(longest_piece, column)) for column in columns]
    longest = [max((len(text) for text in column[1:]), default=0) for column in columns]
    # Somebody may have added or removed a column since the widths were given.
    if not shares or len(shares) != len(columns):
        shares = [max(min(length, 45), word + 2) for length, word in zip(longest, words)]
    least = [min(word * letter + CELL_PADDING, total / len(columns)) for word in words]
    spare = total - sum(least)
    wanted = [max(0, total * share / sum(shares) - floor) for share, floor in zip(shares, least)]
    return [round(floor + spare * want / (sum(wanted) or 1)) for floor, want in zip(least, wanted)]


def is_long(rows, widths, page):
    """By a rough count of its lines, which the editor of the application makes in the same way."""
    letter = page.size * 10

    def lines(text, width):
        room = max(1, int((width - CELL_PADDING) // letter))
        return sum(max(1, -(-len(line) // room)) for line in text.split("\n"))

    counts = [max(lines(inline.plain(text), width) for text, width in zip(texts, widths)) for texts in rows]
    height = sum(count * page.size * 23 + 80 for count in counts)
    return height > 0.8 * (page.twips[1] - twips(page.margins["top"]) - twips(page.margins["bottom"]))


def longest_piece(text):
    """In wide letters, of which a date has few."""
    return len(text) * 0.9 if DATE.fullmatch(text) else max(map(len, text.split()), default=1)


def contents(body, block):
    """Filled in at the end, when all headings are known."""
    table_heading(body, block, "TABLE OF CONTENTS", "Contents")
    body.add(("contents", int(block.get("levels", 3))))


def table_heading(body, block, in_court, elsewhere):
    """A heading that stands in no table itself."""
    text = block.get("heading") or (in_court if body.page.court else elsewhere)
    align = "center" if body.page.court else None
    body.add(
        paragraph(
            body.text(inline.bold(text)),
            "BodyText",
            keep=True,
            space=spacing(12, 8),
            place=indent(),
            align=align,
            outline=0,
        )
    )


def authority_entries(block):
    if block.get("type") != "table_of_authorities":
        return []
    return [
        (inline.typeset(item["cite"]), inline.typeset(item.get("short") or ""), category)
        for category, group in enumerate(block.get("groups", []), 1)
        for item in group.get("items", [])
    ]


def table_of_authorities(body, block):
    """Word fills in the pages; until then each entry shows without one."""
    table_heading(body, block, "TABLE OF AUTHORITIES", "Authorities")
    end = tab(body.page.text_width / 1440, "right", "dot")
    for category, group in enumerate(block["groups"], 1):
        body.add(paragraph(body.text(inline.bold(group["heading"])), "BodyText", keep=True, place=indent()))
        entries = [
            body_entry(item["cite"]) for item in sorted(group["items"], key=lambda item: inline.plain(item["cite"]))
        ]
        begin, close = field_around(f'TOA \\h \\c "{category}" \\p')
        for number, entry in enumerate(entries):
            content = (begin if number == 0 else "") + entry + (close if number == len(entries) - 1 else "")
            body.add(paragraph(content, "TableofAuthorities", tabs=end))


def body_entry(cite):
    return "".join(run(characters, marks) for characters, marks in inline.parse(inline.typeset(cite)))


def field_around(instruction):
    """What stands before and behind the paragraphs that Word makes anew."""
    code = f'<w:instrText xml:space="preserve"> {instruction} </w:instrText>'
    parts = ['<w:fldChar w:fldCharType="begin"/>', code, '<w:fldChar w:fldCharType="separate"/>']
    return "".join(f"<w:r>{part}</w:r>" for part in parts), '<w:r><w:fldChar w:fldCharType="end"/></w:r>'


def finish(body):
    """The body's XML, with the table of contents in its place."""
    return "".join(part if isinstance(part, str) else contents_xml(body, part[1]) for part in body.parts)


def contents_xml(body, levels):
    # The first level of a court paper is its title.
    first = 2 if body.page.court else 1
    last = first + levels - 1
    entries = [entry for entry in body.headings if first <= entry[1] <= last]
    if not entries:
        return ""
    end = tab(body.page.text_width / 1440, "right", "dot")
    begin, close = field_around(f'TOC \\o "{first}-{last}" \\h \\z')
    lines = []
    for number, (name, level, text) in enumerate(entries):
        page = field(f"PAGEREF {name} \\h")
        link = f'<w:hyperlink w:anchor="{name}">{run(text)}<w:r><w:tab/></w:r>{page}</w:hyperlink>'
        content = (begin if number == 0 else "") + link + (close if number == len(entries) - 1 else "")
        lines.append(paragraph(content, f"TOC{min(level - first + 1, 4)}", tabs=end))
    return "".join(lines)


BLOCKS = {
    "heading": heading,
    "paragraph": text_paragraph,
    "bullets": bullets,
    "numbered": numbered,
    "quote": quote,
    "table": data_table,
    "page_break": page_break,
    "fields": fields,
    "checkboxes": checkboxes,
    "authorities": authorities,
    "table_of_contents": contents,
    "table_of_authorities": table_of_authorities,
    "caption": court.caption,
    "wherefore": court.wherefore,
    "signature": court.signature,
    "certificate_of_service": court.certificate_of_service,
    "letter_opening": letter.opening,
    "letter_closing": letter.closing,
    "letter_lines": letter.lines,
}

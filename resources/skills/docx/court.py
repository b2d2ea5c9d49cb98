"""
The parts that only court papers have: caption, relief, signature and certificate of service.
The editor of the application draws the same records in the same way.
"""
import itertools

from inline import bold
from page import SpecError, twips
from styles import FIRST_LINE
from word import cell, indent, paragraph, row, run, spacing, tab, table

PARTIES_WIDTH = {"parenthesis": 3.4, "termination-line": 3.25}
PARENTHESIS_WIDTH = 0.35
CASE_INDENT = 0.15
TERMINATOR = "_" * 40 + "/"
SIGNATURE_INDENT = 3.25
RULE_LETTERS = 32
# How wide an underscore is, as a part of the type size.
RULE_WIDTHS = {"Arial": 0.557, "Georgia": 0.65}


def caption(body, block):
    if not body.page.court:
        raise SpecError("caption: a captioned paper needs its court's rules. Call courtFormat, then set court_format.")
    layout = block.setdefault("layout", usual_layout(body.page.court["id"]))
    if block.get("second"):
        block.setdefault("connector", "v.")  # kept with the paper, so that the editor shows it too
    if layout not in PARTIES_WIDTH:
        raise ValueError(f"layout is one of {', '.join(PARTIES_WIDTH)}")
    for line in block["court"]:
        body.add(paragraph(body.text(bold(line)), "TolvoCaption", align="center", keep=True))
    body.add(paragraph("", "TolvoCaption", keep=True))
    if "rows" in block:
        filed_caption(body, block)
    else:
        (parenthesis_caption if layout == "parenthesis" else terminated_caption)(body, block)
    if layout == "parenthesis":
        body.add(paragraph("", "TolvoCaption"))
    else:
        end = run(block.get("terminator", TERMINATOR))
        # Where the title doesn't fit on the page any more, the caption stays whole without it.
        body.add(paragraph(end, "TolvoCaption", space=spacing(0, 12, body.page.spacing("caption"))))


def filed_caption(body, block):
    """Row by row, as the firm has filed it in the case."""
    sides = {
        side: [line if isinstance(line, dict) else {"text": line} for line in block["rows"][side]]
        for side in ("left", "right")
    }
    block["rows"] = sides  # the editor knows no bare texts
    has_parentheses = block["layout"] == "parenthesis"
    widths = [twips(PARTIES_WIDTH[block["layout"]]), *([twips(PARENTHESIS_WIDTH)] if has_parentheses else [])]
    widths.append(body.page.text_width - sum(widths))

    def part(line, inset=0):
        text = bold(line["text"]) if line.get("bold") else line["text"]
        return paragraph(body.text(text), "TolvoCaption", keep=True, place=indent(line.get("indentIn", 0) + inset))

    rows = []
    for left, right in itertools.zip_longest(*sides.values(), fillvalue={"text": ""}):
        parts = [part(left), *([part({"text": ")"})] if has_parentheses else [])]
        parts.append(part(right, CASE_INDENT if has_parentheses else 0))
        rows.append(row(cell(content, width) for content, width in zip(parts, widths)))
    body.add(table(rows, widths))


def usual_layout(court_id):
    return "termination-line" if court_id.startswith("fl-") or court_id.startswith("us-district-fl") else "parenthesis"


def party_lines(block):
    """The left column: (text, indent in inches) for each line, blank ones between the groups."""
    first, second = block["first"], block.get("second")

    def group(party, ending):
        names = list(party["names"])
        last, label = ended(names[-1], ","), ended(party["label"], ending)
        return [(name, 0) for name in names[:-1]] + [(last, 0), ("", 0), (label, 1)]

    lines = [(block["heading"], 0), ("", 0)] if "heading" in block else []
    lines += group(first, "," if second else ".")
    if second:
        lines += [("", 0), (block["connector"], 0.5), ("", 0), *group(second, ".")]
    return lines


def ended(text, ending):
    """With the comma or full stop behind it, which may have been written already."""
    return text if text.rstrip().endswith(ending) else text + ending


def parenthesis_caption(body, block):
    """Each line has a parenthesis of its own beside it, so long names are broken here and not by Word."""
    size = body.page.size
    names_room = PARTIES_WIDTH["parenthesis"] - 0.2
    case_room = body.page.text_width / 1440 - PARTIES_WIDTH["parenthesis"] - PARENTHESIS_WIDTH - CASE_INDENT - 0.2
    left = [line for text, place in party_lines(block) for line in broken(text, place, size, names_room)]
    # In one paragraph still: a number is read behind the words that say what it is.
    cases = ["\n".join(line for line, _ in broken(text, 0, size, case_room)) for text in block["caseLines"]]
    start = max(0, (len(left) - len(cases)) // 2)
    left += [("", 0)] * (start + len(cases) - len(left))
    widths = [twips(PARTIES_WIDTH["parenthesis"]), twips(PARENTHESIS_WIDTH)]
    widths.append(body.page.text_width - sum(widths))
    rows = []
    for number, (text, place) in enumerate(left):
        case = cases[number - start] if 0 <= number - start < len(cases) else ""
        contents = [(text, indent(place)), (")" + "\n)" * case.count("\n"), ""), (case, indent(CASE_INDENT))]
        rows.append(
            row(
                cell(paragraph(body.text(words), "TolvoCaption", keep=True, place=where), width)
                for (words, where), width in zip(contents, widths)
            )
        )
    body.add(table(rows, widths))


def broken(text, place, size, room):
    """About as many words as fit; those in capitals are wider."""
    width = (room - place) * 72
    lines, line, used = [], "", 0
    for word in text.split():
        letter = size * (0.62 if word.isupper() else 0.5)
        if line and used + (1 + len(word)) * letter > width:
            lines.append(line)
            line, used = "", 0
        used += (len(word) + (1 if line else 0)) * letter
        line = f"{line} {word}".strip()
    lines.append(line)
    return [(line, place + (0.25 if number else 0)) for number, line in enumerate(lines)]


def terminated_caption(body, block):
    cases = block["caseLines"]
    lead = len(cases) if block.get("partiesBelowCaseLines") else 0
    left = [("", 0)] * lead + party_lines(block)
    widths = [twips(PARTIES_WIDTH["termination-line"])]
    widths.append(body.page.text_width - widths[0])

    def column(lines, width):
        content = (
            paragraph(body.text(text), "TolvoCaption", keep=True, place=indent(place / 3)) for text, place in lines
        )
        return cell("".join(content), width)

    body.add(table([row([column(left, widths[0]), column([(text, 0) for text in cases], widths[1])])], widths))


def wherefore(body, block):
    numbered = block.get("style") == "numbered"
    body.add(paragraph(body.text(block["lead"]), "BodyText", keep=True))
    number = body.list_number("relief-numbers" if numbered else "relief")
    for item in block["items"]:
        body.add(paragraph(body.text(item), "ListNumber", number=number))


def signature(body, block):
    parts = signature_parts(block, body.page)
    first = [style for style, *_ in parts].index("TolvoSignature")
    if first == 0:
        body.keep_last()  # else the attestation goes along
    lines = []
    for number, (style, text, options) in enumerate(parts):
        keep = number == first - 1 or "whole" in options or (style == "TolvoSignature" and number < len(parts) - 1)
        lines.append(paragraph(body.text(text), style, keep=keep, **options))
    if certificate := [number for number, (*_, options) in enumerate(parts) if "whole" in options]:
        place = slice(certificate[0], certificate[-1] + 1)
        lines[place] = in_one_row(lines[place], body.page.text_width)
    body.add(*lines)


def in_one_row(lines, width):
    """
    For what has to stand on one page: LibreOffice parts paragraphs at a page's end even where each is kept with the
    next. Word wants a paragraph behind a table.
    """
    flat = '<w:spacing w:before="0" w:after="0" w:line="20" w:lineRule="exact"/>'
    return [
        table([row([cell("".join(lines), width)])], [width], padding=0),
        paragraph("", "TolvoSignature", space=flat),
    ]


def signature_parts(record, page):
    """(style, text, how it stands) for each line, from the attestation down to those who get copies."""
    size = page.size
    place = record.get("indentIn", SIGNATURE_INDENT)
    rule = signature_rule(page, place)
    kind = record.get("kind")
    line = "TolvoSignature"
    room = size * (2 if kind == "filer" else 3)
    parts = [("BodyText", text, {}) for text in record.get("attestation", [])]
    if kind == "filer":
        parts += head_parts(record, place, size)

    def at_indent(text, above=0):
        return (line, text, {"place": indent(place), **({"space": spacing(above)} if above else {})})

    above = record.get("linesAbove", [])
    parts += [at_indent(text, 0 if number else room) for number, text in enumerate(above)]
    if record.get("esign"):
        parts.append(at_indent(f"/s/ {record.get('esignName') or record['lines'][0]}", 0 if above else room))
    else:
        parts.append(at_indent(rule, room))
    parts += [at_indent(text) for text in record["lines"]]
    if kind == "filer" and "dateLine" in record and record.get("dateLinePosition") == "below":
        parts.append(at_indent(record["dateLine"], size))
    if jurat := record.get("jurat"):
        certificate = [
            (line, text, {"space": spacing(0 if number else size * 2)}) for number, text in enumerate(jurat["text"])
        ]
        certificate.append(at_indent(rule, size * 3 - 1))  # what stands behind its row is one point high
        certificate += [at_indent(text) for text in jurat.get("lines") or ["Notary Public"]]
        parts += [(style, text, {**options, "whole": True}) for style, text, options in certificate]
    if copies := record.get("copiesTo"):
        parts.append(("TolvoServiceList", "Copies furnished to:", {"space": spacing(size * 2)}))
        parts += [("TolvoServiceList", text, {"place": indent(0.5)}) for text in copies]
    return parts


def signature_rule(page, place):
    """One line: in a broad typeface a rule of the usual length would go on below."""
    room = page.text_width / 20 - place * 72
    fitting = int(room / (page.size * RULE_WIDTHS.get(page.font, 0.5)))
    return literal("_" * max(1, min(RULE_LETTERS, fitting)))


def head_parts(record, place, size):
    """Date and closing share a line, unless the signature stands at the margin."""
    date = record.get("dateLine") if record.get("dateLinePosition", "above") == "above" else None
    closing = record.get("closing")
    above = {"space": spacing(size * 2)}
    if date and closing and place <= 0:
        return [("TolvoSignature", date, above), ("TolvoSignature", closing, {})]
    if not date and not closing:
        return []
    text = "\t".join([date or "", closing]) if closing and place > 0 else date or closing
    return [("TolvoSignature", text, {**above, "tabs": tab(place) if place > 0 else ""})]


def certificate_of_service(body, block):
    size, style = body.page.size, "TolvoCertificateOfService"
    heading = body.text(bold(block.get("heading", "CERTIFICATE OF SERVICE")))
    # Marked as a heading, so that its words count as the certificate's and not as the paper's.
    body.add(paragraph(heading, style, keep=True, space=spacing(size * 2, 12), align="center", outline=0))
    last = not (block.get("served") or block.get("serviceList") or block.get("signature"))
    body.add(paragraph(body.text(block["text"]), style, keep=not last, place=indent(first=FIRST_LINE)))
    if served := block.get("served"):
        number = body.list_number("relief-numbers")
        for item in served:
            body.add(paragraph(body.text(item), style, keep=True, number=number, place=indent(1, -0.5)))
    bulleted = block.get("serviceListStyle") == "bullets"
    for recipient in block.get("serviceList", []):
        lines = recipient["lines"] if isinstance(recipient, dict) else recipient
        lines = [lines] if isinstance(lines, str) else lines
        for number, text in enumerate(lines):
            first = number == 0
            after = spacing(0 if not first or bulleted else 8)
            listed = body.list_number("service") if bulleted and first else ""
            place = indent(0.5, -0.25) if listed else indent(0.5 if bulleted else 1)
            body.add(paragraph(body.text(text), "TolvoServiceList", keep=True, number=listed, space=after, place=place))
    if "signature" in block:
        signature(body, {**block["signature"], "kind": "filer"})


def literal(text):
    """Underscores that draw a line are no markup."""
    return text.replace("_", "\\_")

"""Free typefaces under the names of the office faces whose widths they have, and with the height of their lines.

Without them an office program sets a paper in another face, its pages break elsewhere, and the amounts of a workbook have no
room in their columns: court-fonts.py OUTPUT WEB_FONTS_FOLDER
"""
import os
import struct
import sys
import zlib

GYRE = "/usr/share/texmf/fonts/opentype/public/tex-gyre/texgyre"
# Height of a line in 2048ths of an em, as measured on the office face.
FACES = {
    "Century Schoolbook": (2462, lambda style, _: f"{GYRE}schola-{style}.otf"),
    "Bookman Old Style": (2404, lambda style, _: f"{GYRE}bonum-{style}.otf"),
    "Georgia": (2327, lambda style, folder: web_font(folder, "gelasio", style)),
    "Calibri": (2500, lambda style, folder: web_font(folder, "carlito", style)),
    "Cambria": (2401, lambda style, folder: web_font(folder, "caladea", style)),
}
STYLES = {"regular": "Regular", "bold": "Bold", "italic": "Italic", "bolditalic": "Bold Italic"}
WEB_STYLES = {"regular": "400-normal", "bold": "700-normal", "italic": "400-italic", "bolditalic": "700-italic"}


def web_font(folder, name, style):
    return f"{folder}/{name}/files/{name}-latin-{WEB_STYLES[style]}.woff"


def main(output, web_fonts):
    os.makedirs(output, exist_ok=True)
    for family, (height, source) in FACES.items():
        for style, name in STYLES.items():
            path = source(style, web_fonts)
            if os.path.exists(path):
                with open(path, "rb") as file:
                    font = renamed(file.read(), family, name, height / 2048)
                with open(f"{output}/{family} {name}.otf", "wb") as file:
                    file.write(font)


def renamed(data, family, style, line_height):
    kind, tables = read_tables(data)
    units = struct.unpack_from(">H", tables["head"], 18)[0]
    ascender, descender = struct.unpack_from(">hh", tables["hhea"], 4)
    total = round(units * line_height)
    above = round(total * ascender / (ascender - descender))
    hhea = bytearray(tables["hhea"])
    struct.pack_into(">hhh", hhea, 4, above, above - total, 0)
    os2 = bytearray(tables["OS/2"])
    struct.pack_into(">hhhHH", os2, 68, above, above - total, 0, above, total - above)
    tables |= {"hhea": bytes(hhea), "OS/2": bytes(os2), "name": name_table(family, style)}
    return write_font(kind, tables)


def read_tables(data):
    if data[:4] == b"wOFF":
        kind, count = data[4:8], struct.unpack_from(">H", data, 12)[0]
        tables = {}
        for number in range(count):
            tag, start, packed, size = struct.unpack_from(">4sIII", data, 44 + number * 20)
            content = data[start : start + packed]
            tables[tag.decode()] = zlib.decompress(content) if packed < size else content
        return kind, tables
    kind, count = data[:4], struct.unpack_from(">H", data, 4)[0]
    entries = [struct.unpack_from(">4sIII", data, 12 + number * 16) for number in range(count)]
    return kind, {tag.decode(): data[start : start + size] for tag, _, start, size in entries}


def name_table(family, style):
    names = {1: family, 2: style, 3: f"{family} {style} Tolvo", 4: f"{family} {style}", 6: f"{family}-{style}".replace(" ", "")}
    records, texts = b"", b""
    for number, text in names.items():
        content = text.encode("utf-16-be")
        records += struct.pack(">HHHHHH", 3, 1, 0x409, number, len(content), len(texts))
        texts += content
    return struct.pack(">HHH", 0, len(names), 6 + len(records)) + records + texts


def write_font(kind, tables):
    count = len(tables)
    power = count.bit_length() - 1
    head = kind + struct.pack(">HHHH", count, 16 << power, power, (count - (1 << power)) * 16)
    start = 12 + count * 16
    directory, content = b"", b""
    for tag, data in sorted(tables.items()):
        padded = data + b"\0" * (-len(data) % 4)
        total = sum(struct.unpack(f">{len(padded) // 4}I", padded)) & 0xFFFFFFFF
        directory += struct.pack(">4sIII", tag.encode(), total, start + len(content), len(data))
        content += padded
    return head + directory + content


main(*sys.argv[1:])

"""Turns scans and photographs upright and makes them small enough for text recognition and for the screen.

`pictures.py count FILE` prints how many pages the picture has; only scanners put several into one.
`pictures.py page FILE NUMBER TARGET` takes one of them, upright and no larger than reading needs.
`pictures.py copy FILE TARGET` makes a JPEG that any window can show, its pages below each other.
"""

import sys
import warnings

from PIL import Image, ImageOps, ImageSequence

READ_PIXELS = 3500
SHOWN_WIDTH = 2400
ORIENTATION = 0x0112
TOO_LARGE = 9  # the exit code
Image.MAX_IMAGE_PIXELS = 300_000_000  # Half of what is refused: the plan of a building, finely scanned, has 250 million.
SHOWN_HEIGHT = 60_000  # A JPEG ends at 65,535.
# Under any name the library would also open a PostScript file, which is a program that reads and deletes files.
FORMATS = "BMP GIF JPEG JPEG2000 PNG PPM TIFF WEBP".split()


def count_pages(image):
    return image.n_frames if image.format == "TIFF" else 1


def upright(image, limit):
    """Made small first: a scanned building plan has hundreds of millions of points."""
    image.draft("RGB", limit)
    if image.mode == "1":
        image = image.convert("L")
    turned = image.getexif().get(ORIENTATION, 1) > 4
    image.thumbnail(limit[::-1] if turned else limit)
    return ImageOps.exif_transpose(image).convert("RGB")


def stack(image):
    pages, height = [], 0
    for frame in ImageSequence.Iterator(image):
        page = upright(frame.copy(), (SHOWN_WIDTH, SHOWN_HEIGHT))
        height += page.height
        if height > SHOWN_HEIGHT:
            break
        pages.append(page)
    if len(pages) == 1:
        return pages[0]
    sheet = Image.new("RGB", (max(page.width for page in pages), sum(page.height for page in pages)), "white")
    top = 0
    for page in pages:
        sheet.paste(page, (0, top))
        top += page.height
    return sheet


def main(task, path, *rest):
    with Image.open(path, formats=FORMATS) as source:
        if task == "count":
            print(count_pages(source))
        elif task == "page":
            source.seek(int(rest[0]) - 1)
            upright(source, (READ_PIXELS, READ_PIXELS)).save(rest[1])
        else:
            stack(source).save(rest[0], quality=88)


warnings.simplefilter("ignore", Image.DecompressionBombWarning)
try:
    main(*sys.argv[1:])
except (Image.DecompressionBombError, MemoryError):
    sys.exit(TOO_LARGE)

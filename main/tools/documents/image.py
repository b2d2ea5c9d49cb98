"""Makes a photo or scan small enough to look at. Arguments: path, output folder, format ("auto" or "png")."""
from PIL import ImageOps

path, folder = sys.argv[1:3]
format = sys.argv[3] if len(sys.argv) > 3 else "auto"
# Under any name the library would also open a PostScript file, which is a program that reads and deletes files.
FORMATS = "BMP GIF JPEG JPEG2000 PNG PPM TIFF WEBP".split()
try:
    os.makedirs(folder, exist_ok=True)
    image = Image.open(path, formats=FORMATS)
    image.seek(0)
    image.draft(None, (MAX_SIDE, MAX_SIDE))
    image = ImageOps.exif_transpose(image)
    image.thumbnail((MAX_SIDE, MAX_SIDE))
    side = MAX_SIDE
    while True:
        copy = image.copy()
        copy.thumbnail((side, side))
        encoded = encode(copy, format)
        if len(encoded[2]) <= MAX_BYTES or side <= 400:
            break
        side = side * 3 // 4
    entry = write_image(folder, 1, *encoded)
except Exception as error:
    fail(error)
print(json.dumps({"totalPages": 1, "rendered": [1], "images": [entry]}))

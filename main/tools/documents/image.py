# Makes a photo or scan small enough to look at. Arguments: path, output folder, format ("auto" or "png"), page.
from PIL import ImageOps

path, folder = sys.argv[1:3]
format = sys.argv[3] if len(sys.argv) > 3 else "auto"
try:
    os.makedirs(folder, exist_ok=True)
    image = Image.open(path)
    # Faxes and productions come as TIFF files of many pages; a photo's further pictures are no pages.
    total = image.n_frames if image.format == "TIFF" else 1
    page = min(int(sys.argv[4]) if len(sys.argv) > 4 else 1, total)
    image.seek(page - 1)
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
    entry = write_image(folder, page, *encoded)
except Exception as error:
    fail(error)
print(json.dumps({"totalPages": total, "rendered": [page], "images": [entry]}))

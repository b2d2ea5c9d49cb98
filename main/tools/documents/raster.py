"""Renders pages of a PDF. Arguments: path, output folder, first page, page count, dpi, format ("png" or "auto")."""
try:
    import fitz
except Exception as error:
    fail(error, f"PyMuPDF not available: {error}")

path, folder = sys.argv[1:3]
first, count, dpi = map(int, sys.argv[3:6])
format = sys.argv[6] if len(sys.argv) > 6 else "png"
os.makedirs(folder, exist_ok=True)
fitz.TOOLS.mupdf_display_errors(False)
try:
    document = fitz.open(path)
    if document.needs_pass:
        raise ValueError("it is locked with a password; ask the user for a copy that opens without one")
    total = document.page_count
except Exception as error:
    fail(error, f"could not open PDF: {error}")


def render(page, zoom):
    picture = page.get_pixmap(matrix=fitz.Matrix(zoom, zoom), alpha=False)
    return encode(Image.frombytes("RGB", (picture.width, picture.height), picture.samples), format)


images = []
try:
    for number in range(max(first, 1), min(first + count, total + 1)):
        page = document[number - 1]
        zoom = min(dpi / 72, MAX_SIDE / max(page.rect.width, page.rect.height))
        encoded = render(page, zoom)
        while len(encoded[2]) > MAX_BYTES and zoom > 0.15:
            zoom *= 0.7
            encoded = render(page, zoom)
        images.append(write_image(folder, number, *encoded))
except Exception as error:
    fail(error)
print(json.dumps({"totalPages": total, "rendered": [image["page"] for image in images], "images": images}))

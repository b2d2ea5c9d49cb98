"""How page images are written; the scripts that render pages, photos and video frames begin with this one."""
import io
import json
import os
import sys

from PIL import Image, ImageChops

MAX_SIDE = 1568
MAX_BYTES = 3_750_000


def flatten(image):
    if image.mode in ("RGBA", "LA") or (image.mode == "P" and "transparency" in image.info):
        layer = image.convert("RGBA")
        image = Image.new("RGB", layer.size, (255, 255, 255))
        image.paste(layer, mask=layer.getchannel("A"))
    return image if image.mode in ("RGB", "L") else image.convert("RGB")


def is_gray(image):
    red, green, blue = image.resize((96, 96)).split()
    differences = (ImageChops.difference(red, green), ImageChops.difference(green, blue))
    return all(difference.getextrema()[1] <= 10 for difference in differences)


def packed(image, kind, **options):
    buffer = io.BytesIO()
    image.save(buffer, kind, **options)
    return buffer.getvalue()


def encode(image, format):
    image = flatten(image)
    if image.mode == "RGB" and is_gray(image):
        image = image.convert("L")
    png = packed(image, "PNG", compress_level=6)
    if format != "png":
        jpeg = packed(image, "JPEG", quality=80, optimize=True)
        # Small print stays sharp only as PNG, and on a page of text JPEG saves little.
        if len(png) > 1.25 * len(jpeg):
            return "jpg", "image/jpeg", jpeg
    return "png", "image/png", png


def write_image(folder, number, extension, media_type, data):
    name = f"p{number}.{extension}"
    with open(os.path.join(folder, name), "wb") as file:
        file.write(data)
    return {"page": number, "file": name, "mediaType": media_type}


def fail(error, text=None):
    print(json.dumps({"error": (text or str(error))[:400], "errorClass": type(error).__name__}))
    sys.exit(0)

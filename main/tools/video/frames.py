"""Chooses, stamps and packs video frames. Arguments: folder with c001.jpg, …, frame count, their times as JSON."""
from PIL import ImageDraw, ImageFont

NEAR_DUPLICATE = 12
MIN_SIDE = 400


def thumbnail_of(image):
    return image.convert("L").resize((64, 64))


def largest_difference(one, other):
    """The largest, not the average: a small car that enters a still street keeps its frame."""
    return ImageChops.difference(one, other).getextrema()[1]


def drop_near_duplicates(candidates):
    kept, last = [], None
    for time, path in candidates:
        with Image.open(path) as image:
            thumbnail = thumbnail_of(image)
        if last is None or largest_difference(thumbnail, last) >= NEAR_DUPLICATE:
            kept.append((time, path))
            last = thumbnail
    return kept


def thin(frames, count):
    if len(frames) <= count:
        return frames
    if count == 1:
        return frames[:1]
    places = {round(number * (len(frames) - 1) / (count - 1)) for number in range(count)}
    return [frames[place] for place in sorted(places)]


def typeface(size):
    try:
        return ImageFont.load_default(size)
    except TypeError:  # Older versions carry one small size only.
        try:
            return ImageFont.truetype("LiberationSans-Regular.ttf", size)
        except OSError:
            return ImageFont.load_default()


def stamp(image, time):
    seconds = int(time)
    text = f"{seconds // 3600:02}:{seconds // 60 % 60:02}:{seconds % 60:02}"
    size = max(16, image.height // 24)
    padding = max(4, size // 4)
    font = typeface(size)
    draw = ImageDraw.Draw(image)
    left, top, right, bottom = draw.textbbox((0, 0), text, font=font)
    draw.rectangle((0, 0, right - left + 2 * padding, bottom - top + 2 * padding), fill="black")
    draw.text((padding - left, padding - top), text, font=font, fill="white")


def pack(path, time):
    with Image.open(path) as source:
        image = flatten(source).convert("RGB")
    image.thumbnail((MAX_SIDE, MAX_SIDE))
    stamp(image, time)
    encoded = encode(image, "auto")
    while len(encoded[2]) > MAX_BYTES and max(image.size) > MIN_SIDE:
        side = max(image.size) * 3 // 4
        image.thumbnail((side, side))
        encoded = encode(image, "auto")
    return encoded


try:
    folder, count, times = sys.argv[1], int(sys.argv[2]), json.loads(sys.argv[3])
    paths = [os.path.join(folder, f"c{number:03}.jpg") for number in range(1, len(times) + 1)]
    candidates = [(time, path) for time, path in zip(times, paths) if os.path.exists(path)]
    distinct = drop_near_duplicates(candidates)
    frames = []
    for number, (time, path) in enumerate(thin(distinct, count), 1):
        extension, media_type, data = pack(path, time)
        with open(os.path.join(folder, f"f{number}.{extension}"), "wb") as file:
            file.write(data)
        frames.append({"n": number, "t": time, "file": f"f{number}.{extension}", "mediaType": media_type})
except Exception as error:
    fail(error)
print(json.dumps({"frames": frames, "candidates": len(candidates), "duplicates": len(candidates) - len(distinct)}))

/**
 * Finds the Exif block in a JPEG's segments, reads the tags of its linked folders into one map,
 * and turns a few of them into labelled lines for display. Positions inside the block count from
 * its own start, so that start is passed along with the view. Data that points past the end of the
 * file yields an empty list, not an error.
 */
export type PhotoFact = { label: string; value: string };

const ASCII = 2;
const BYTES_OF: Record<number, number> = { 1: 1, 2: 1, 3: 2, 4: 4, 5: 8, 7: 1, 9: 4, 10: 8 };
const EXIF_FOLDER = 0x8769;
const GPS_FOLDER = 0x8825;
const LABELS: [number, string][] = [
  [0x9003, "Taken"],
  [0x0132, "Changed"],
  [0x010f, "Camera maker"],
  [0x0110, "Camera"],
  [0x0131, "Software"],
];

/** What a camera wrote into a JPEG: when, with what and where it was taken. Empty for files without it. */
export function readPhotoFacts(bytes: ArrayBuffer): PhotoFact[] {
  const view = new DataView(bytes);
  const start = findExif(view);
  if (start === undefined) return [];
  try {
    const tags = readTags(view, start);
    const facts = LABELS.flatMap(([tag, label]) => {
      const value = tags.get(tag);
      // The two tags that hold times get dashes in their date, the others stay as written.
      return typeof value === "string" && value
        ? [{ label, value: tag < 0x9000 && tag !== 0x0132 ? value : readable(value) }]
        : [];
    });
    const place = placeOf(tags);
    return place ? [...facts, { label: "Place", value: place }] : facts;
  } catch (error) {
    // A damaged or cut block points behind the end of the file.
    if (error instanceof RangeError) return [];
    throw error;
  }
}

/** "2027:01:05 10:20:30" is how cameras write a time. */
const readable = (time: string) => time.replace(/^(\d{4}):(\d\d):(\d\d)/, "$1-$2-$3");

/** The place of the TIFF block in the JPEG's segments. */
function findExif(view: DataView): number | undefined {
  if (view.byteLength < 4 || view.getUint16(0) !== 0xffd8) return undefined;
  let offset = 2;
  // This runs outside the caller's `try`, so the bound must cover the furthest read below, up to
  // `offset + 7`.
  while (offset + 10 < view.byteLength && view.getUint8(offset) === 0xff) {
    if (view.getUint8(offset + 1) === 0xe1 && view.getUint32(offset + 4) === 0x45786966) return offset + 10;
    // A segment's length counts its own two bytes but not the two of the marker.
    offset += 2 + view.getUint16(offset + 2);
  }
  return undefined;
}

type Tags = Map<number, string | number[]>;

function readTags(view: DataView, start: number): Tags {
  const little = view.getUint16(start) === 0x4949;
  const tags: Tags = new Map();
  const folders = [view.getUint32(start + 4, little)];
  // Folders can point back at each other; without this the loop, which also visits folders pushed
  // while it runs, might never end.
  const seen = new Set<number>();
  for (const folder of folders) {
    if (seen.has(folder)) continue;
    seen.add(folder);
    const count = view.getUint16(start + folder, little);
    for (let entry = start + folder + 2, left = count; left > 0; left--, entry += 12) {
      const tag = view.getUint16(entry, little);
      const type = view.getUint16(entry + 2, little);
      const length = view.getUint32(entry + 4, little);
      if (tag === EXIF_FOLDER || tag === GPS_FOLDER) folders.push(view.getUint32(entry + 8, little));
      const size = (BYTES_OF[type] ?? 0) * length;
      // Skips unknown types, and keeps a damaged length from building a huge array.
      if (size === 0 || size > 1000) continue;
      // Values of up to four bytes sit in the entry itself: "N" with its closing zero takes 2.
      // Three fractions take 24, so the entry holds their offset instead.
      const place = size <= 4 ? entry + 8 : start + view.getUint32(entry + 8, little);
      if (type === ASCII) tags.set(tag, textAt(view, place, length));
      else if (type === 5) tags.set(tag, fractionsAt(view, place, length, little));
    }
  }
  return tags;
}

function textAt(view: DataView, place: number, length: number): string {
  const codes = Array.from({ length }, (_, index) => view.getUint8(place + index));
  return String.fromCharCode(...codes)
    .replace(/\0[\s\S]*$/, "")
    .trim();
}

function fractionsAt(view: DataView, place: number, length: number, little: boolean): number[] {
  return Array.from({ length }, (_, index) => {
    const at = place + index * 8;
    // A zero denominator counts as 1, so 0/0 gives 0 and not NaN.
    return view.getUint32(at, little) / (view.getUint32(at + 4, little) || 1);
  });
}

function placeOf(tags: Tags): string | undefined {
  const degrees = (value: string | number[] | undefined, side: string | number[] | undefined) => {
    if (!Array.isArray(value) || value.length < 3) return undefined;
    const [whole = 0, minutes = 0, seconds = 0] = value;
    // 40 degrees, 30 minutes and 36 seconds make 40 + 0.5 + 0.01, so "40.510000", or "-40.510000"
    // for south. Being text, a zero on the equator still passes the check for a missing value
    // below.
    const sum = whole + minutes / 60 + seconds / 3600;
    return (side === "S" || side === "W" ? -sum : sum).toFixed(6);
  };
  const latitude = degrees(tags.get(2), tags.get(1));
  const longitude = degrees(tags.get(4), tags.get(3));
  return latitude && longitude ? `${latitude}, ${longitude}` : undefined;
}

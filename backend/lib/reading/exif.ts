/** What a camera noted in a photograph: when, where and with what it was taken. */
import exifReader from "exifreader";

export type PhotoFact = { label: string; value: string };

/** What the library gives for a value that lies behind the end of the file. */
const CUT = "<faulty value>";
const LABELS = [
  ["DateTimeOriginal", "Taken"],
  ["DateTime", "Changed"],
  ["Make", "Camera maker"],
  ["Model", "Camera"],
  ["Software", "Software"],
] as const;

/** What a camera wrote into a photograph: when, with what and where it was taken. Empty for files without it. */
export function readPhotoFacts(bytes: ArrayBuffer): PhotoFact[] {
  const { exif = {}, gps = {} } = readTags(bytes);
  const facts = LABELS.flatMap(([tag, label]) => {
    const value = exif[tag]?.description.trim();
    return value && value !== CUT ? [{ label, value: tag.startsWith("DateTime") ? readable(value) : value }] : [];
  });
  const { Latitude, Longitude } = gps;
  if (!Number.isFinite(Latitude) || !Number.isFinite(Longitude)) return facts;
  return [...facts, { label: "Place", value: `${Latitude?.toFixed(6)}, ${Longitude?.toFixed(6)}` }];
}

function readTags(bytes: ArrayBuffer): ReturnType<typeof exifReader.load> {
  try {
    return exifReader.load(bytes, { expanded: true });
  } catch {
    // The library refuses files of other kinds, and those that end in the middle of what the camera noted.
    return {};
  }
}

/** "2027:01:05 10:20:30" is how cameras write a time. */
const readable = (time: string) => time.replace(/^(\d{4}):(\d\d):(\d\d)/, "$1-$2-$3");

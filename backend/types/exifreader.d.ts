/** What we use of the library. Its own types bring Node's into the window, which sees the server's. */
type Tag = { description: string };
declare const exifReader: {
  /** Throws on files without such data. */
  load(
    data: ArrayBuffer,
    options: { expanded: true },
  ): { exif?: Record<string, Tag | undefined>; gps?: { Latitude?: number; Longitude?: number } };
};
export default exifReader;

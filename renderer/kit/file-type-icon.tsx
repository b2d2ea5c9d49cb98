/** A small page whose coloured band names the kind of file. */

const LABELS: Record<string, string> = {
  docx: "DOC",
  xlsx: "XLS",
  pptx: "PPT",
  markdown: "MD",
  jpeg: "JPG",
  image: "IMG",
  tiff: "TIF",
};

/**
 * Searched from the top, and the first row that holds the word wins. Entries must be lower case,
 * and may be an extension or a lower-cased label: "img" is what "image" becomes by way of
 * `LABELS`.
 */
const FAMILIES: [extensions: string[], color: string][] = [
  [["pdf"], "var(--file-pdf)"],
  [["doc", "docx"], "var(--file-doc)"],
  [["xls", "xlsx", "csv"], "var(--file-sheet)"],
  [["ppt", "pptx", "html"], "var(--file-slides)"],
  [["eml", "msg", "img", "png", "jpg"], "var(--file-mail)"],
  [["md"], "var(--file-markdown)"],
  [["txt"], "var(--file-text)"],
];
const OTHER_COLOR = "var(--file-other)";

const colorOf = (extension: string) => FAMILIES.find(([extensions]) => extensions.includes(extension))?.[1];

/**
 * A given `fileType` goes before the ending of the filename; "other" counts as not given.
 */
export function fileTypeBadge(fileType: string | undefined, filename: string): { label: string; color: string } {
  // "Smith v. Jones" has a dot and no extension.
  const named = fileType && fileType !== "other" ? fileType : /\.([a-z0-9]+)$/i.exec(filename)?.[1];
  const extension = named?.toLowerCase() ?? "";
  // The extension can come from any filename, and "notes.constructor" would otherwise find what
  // every object inherits instead of a label.
  const known = Object.hasOwn(LABELS, extension) ? LABELS[extension] : undefined;
  // An empty extension leaves an empty string, which `||` turns into "FILE" and `??` would let
  // through.
  const label = known ?? (extension.slice(0, 4).toUpperCase() || "FILE");
  // The label gets a second try where the extension has no row: "jpeg" is in none, but its label
  // "JPG" finds "jpg". "tiff" fails both ways, as "tif" has no row either, and takes the colour
  // for the rest.
  return { label, color: colorOf(extension) ?? colorOf(label.toLowerCase()) ?? OTHER_COLOR };
}

export function FileTypeIcon(props: { fileType?: string; filename: string; size?: number }) {
  const { label, color } = fileTypeBadge(props.fileType, props.filename);
  // This is the height; the width follows from the 24 by 28 drawing, so 28 gives 24.
  const size = props.size ?? 30;
  return (
    <svg
      aria-hidden="true"
      viewBox="0 0 24 28"
      width={(size * 24) / 28}
      height={size}
      className="flex-none overflow-visible"
    >
      <path d="M4.5 1h11L22 7.5V27H4.5z" fill="#fff" stroke="#aab3c1" />
      <path d="M15.5 1v6.5H22" fill="none" stroke="#aab3c1" />
      <rect x="1" y="13" width="18" height="10" rx="1.5" fill={color} />
      <text
        x="10"
        y="20.5"
        textAnchor="middle"
        fill="#fff"
        fontSize={label.length >= 4 ? 6 : 7}
        fontWeight="700"
        fontFamily="var(--sans)"
      >
        {label}
      </text>
    </svg>
  );
}

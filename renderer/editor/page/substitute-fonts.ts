/** Free typefaces that stand in for those of office programs: with the same widths, lines break as Word breaks them. */

export type FaceStyle = "regular" | "bold" | "italic" | "boldItalic";
type CourtFace = { substitute: string; lineFactor: Record<FaceStyle, number>; generic: "serif" | "sans-serif" };

const face = (substitute: string, height: number, generic: CourtFace["generic"] = "serif"): CourtFace => {
  const factor = height / 2048;
  return { substitute, generic, lineFactor: { regular: factor, bold: factor, italic: factor, boldItalic: factor } };
};

/** Each with a free face of the same widths, and the height of its line as measured on the office face. */
export const COURT_FACES: Record<string, CourtFace> = {
  "Times New Roman": face("Liberation Serif", 2355),
  Arial: face("Liberation Sans", 2355, "sans-serif"),
  Georgia: face("Docket Gelasio", 2327),
  "Century Schoolbook": face("Docket Schola", 2462),
  "Bookman Old Style": face("Docket Bonum", 2404),
};
export const OTHER_LINE_FACTOR = 2355 / 2048;

export function courtFontStack(name: string): string {
  const known = COURT_FACES[name];
  const quoted = `"${name.replaceAll('"', "")}"`;
  return known ? `${quoted}, "${known.substitute}", ${known.generic}` : `${quoted}, serif`;
}

/** Chooses the face, size and spacing in which a court's papers are set. */
import { type CourtFormatRecord, type CourtRender, NO_TYPOGRAPHY } from "./record";
import { paperLineSpacing } from "./spacing";
import { faceMinSizePt, HOUSE_FONT, HOUSE_SIZE_PT, SERIF_FACES } from "./typefaces";

/** Of a court's list of faces the first of these is taken. */
const LIST_PREFERENCE = [
  "Times New Roman",
  "Arial",
  "Century Schoolbook",
  "Book Antiqua",
  "Georgia",
  "Palatino",
  "Palatino Linotype",
  "Cambria",
  "Bookman Old Style",
  "Garamond",
  "Calisto MT",
];

/** Courts whose clerks want more than the rule says. */
const RENDER_SAFE_SIZE = new Map([["us-district-njd", 14]]);

/**
 * The limit is inclusive: 20 is still considered, while a wanted 21 is passed over and the court's
 * least size stays.
 */
const MAX_PREFERRED_SIZE_PT = 20;

/**
 * Leaves out `render`, the very field that chooseRender works out, so it can run on a record that
 * is still being built.
 */
type RenderRules = Omit<CourtFormatRecord, "render">;

/**
 * A missing maximum means no cap. With a maximum of 16, 18 becomes 16 and 15 stays 15.
 */
function capSize({ maxSizePt }: Pick<CourtFormatRecord, "maxSizePt">, sizePt: number): number {
  return maxSizePt ? Math.min(sizePt, maxSizePt) : sizePt;
}

/**
 * Settles the face before the size, because the least size can depend on the face. The branches
 * then differ only in the reason they give.
 */
export function chooseRender(record: RenderRules): CourtRender {
  const spacing = paperLineSpacing(record);
  // Double spacing stands in when no spacing can be worked out from the record.
  const lineSpacing = spacing.ok ? spacing.lineSpacing : 2;
  const { allowed, faceMinimums } = record.typeface;
  const font = hasTypography(record) && Array.isArray(allowed) ? listedFace(allowed) : HOUSE_FONT;
  const sizePt = sizeFor(record, font);
  const render = (reason: string) => ({ font, sizePt, lineSpacing, reason });

  if (!hasTypography(record)) {
    return render(
      faceMinimums?.length
        ? `The rule sets the size by face; ${font} at ${sizePt}-point satisfies it.`
        : "The court's carried rules set no typography; the house style (Times New Roman 12, double-spaced) applies. Say so in your reply — do not certify compliance with a typeface rule that does not exist.",
    );
  }
  if (Array.isArray(allowed)) {
    const list = allowed.join(", ");
    return render(`The rule names an exhaustive typeface list (${list}); ${font} at ${sizePt}-point satisfies it.`);
  }
  return render(
    allowed === "any-serif"
      ? `The rule requires a proportionally spaced serif face at ${sizePt}-point or larger; ${font} satisfies it.`
      : `The rule names no typeface, only a ${sizePt}-point floor; ${font} satisfies it.`,
  );
}

/**
 * A null list means no typeface rule, but an empty list still counts as one. Either sign, the
 * coverage or the null, is enough to rule typography out.
 */
function hasTypography({ coverage, typeface }: RenderRules): boolean {
  return coverage !== NO_TYPOGRAPHY && typeface.allowed !== null;
}

/**
 * The result has the spelling of LIST_PREFERENCE when one of its faces is listed: "Cambria" and
 * "georgia" give "Georgia". Otherwise the court's first face is taken as written, and an empty
 * list gives the house face.
 */
function listedFace(allowed: string[]): string {
  return LIST_PREFERENCE.find((face) => allowed.some((name) => isSame(name, face))) ?? allowed[0] ?? HOUSE_FONT;
}

/**
 * The highest floor wins, and the court's maximum is applied last, so it overrides them all: a
 * floor of 13 under a maximum of 12 gives 12.
 */
function sizeFor(record: RenderRules, face: string): number {
  const safe = RENDER_SAFE_SIZE.get(record.id) ?? 0;
  return capSize(record, Math.max(faceMinSizePt(record, face), safe, HOUSE_SIZE_PT));
}

export type PreferredFace = string | null | undefined;
type FaceChoice = {
  render: CourtRender /** The preferred face in use. */;
  applied?: string;
  /**
   * Holds the faces refused before one was applied; wishes after that one are not looked at.
   */
  notAllowed: string[];
};

/** Takes the first of the wanted faces that the court allows. */
export function renderWithFace(record: CourtFormatRecord, preferred: readonly PreferredFace[]): FaceChoice {
  const notAllowed: string[] = [];
  for (const wanted of preferred.map((face) => face?.trim())) {
    if (!wanted) continue;
    const face = allowedFace(record, wanted);
    if (!face) {
      notAllowed.push(wanted);
      continue;
    }
    if (isSame(face, record.render.font)) return { render: record.render, applied: face, notAllowed };
    // Another face can have another least size, so the size is worked out anew. Without a
    // typography rule the size already chosen is kept.
    const sizePt = hasTypography(record) ? sizeFor(record, face) : record.render.sizePt;
    const reason = `${face} at ${sizePt}-point — the preferred face, which the court's rule allows.`;
    return { render: { ...record.render, font: face, sizePt, reason }, applied: face, notAllowed };
  }
  return { render: record.render, notAllowed };
}

/**
 * A listed face comes back in the court's spelling, any other as it was asked for. Under
 * "any-serif" only the faces in SERIF_FACES pass; with no list at all every face does.
 */
function allowedFace({ typeface }: CourtFormatRecord, wanted: string): string | undefined {
  const { allowed } = typeface;
  if (Array.isArray(allowed)) return allowed.find((face) => isSame(face, wanted));
  return allowed !== "any-serif" || SERIF_FACES.has(wanted.toLowerCase()) ? wanted : undefined;
}

/** A wanted size can only be larger than the court's least. */
export function renderWithPreference(
  record: CourtFormatRecord,
  preferred: readonly PreferredFace[],
  preferredSizePt?: number,
): FaceChoice & { /** Why the wanted size is not the one in use. */ sizeNotAllowed?: string } {
  const choice = renderWithFace(record, preferred);
  const { font, sizePt: least } = choice.render;
  const wanted = preferredSizePt ?? Number.NaN;
  // Stated as a negation because NaN, which stands for a missing size, fails both comparisons and
  // so returns here. Turned round into `wanted <= least || wanted > MAX_PREFERRED_SIZE_PT`, the
  // test would let NaN through.
  if (!(wanted > least && wanted <= MAX_PREFERRED_SIZE_PT)) return choice;

  const sizePt = capSize(record, wanted);
  const sizeNotAllowed =
    sizePt < wanted
      ? `${wanted}-point is larger than the court's rule allows (at most ${record.maxSizePt}-point), so the filing is set at ${sizePt}-point. If a standing order for this case requires ${wanted}-point, the order and the court's rule conflict — the attorney decides which governs.`
      : undefined;
  const reason = `${font} at ${sizePt}-point — larger than the court's ${least}-point minimum, as asked.`;
  // With a least size of 14 and a maximum of 16, a wanted 18 gives a 16-point render and a note.
  // If the maximum is 14 as well, the render stays as it was and only the note is added.
  return {
    ...choice,
    ...(sizePt > least && { render: { ...choice.render, sizePt, reason } }),
    ...(sizeNotAllowed && { sizeNotAllowed }),
  };
}

function isSame(face: string, other: string): boolean {
  return face.toLowerCase() === other.toLowerCase();
}

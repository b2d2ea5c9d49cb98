/** Whether the text, headings and notes of a court paper are in a typeface that its court allows, and large enough. */
import { ruleName } from "../../../../shared/legal/court-rules/record";
import {
  faceMinSizePt,
  isMonospacedFace,
  monospacedMinSizePt,
  SERIF_FACES,
} from "../../../../shared/legal/court-rules/typefaces";
import { type CourtCheck, type CourtDocxFailure, failure } from "./findings";
import type { MeasuredRun } from "./measure";

/** Typeface and size of one run; the text of notes has a floor of its own. */
export function checkRun(run: MeasuredRun, isNote: boolean, check: CourtCheck): CourtDocxFailure[] {
  const { face, sizePt } = run;
  // Returns at once, because every later check, the size floor included, depends on the face.
  if (face === undefined) {
    const message =
      "Some text has no font Word can resolve — it would fall back to whatever the reader's machine uses.";
    return [failure("typeface", message)];
  }
  const faceFailures = checkFace(face, check).map((message) => failure("typeface", message));
  // The face can still be judged without a size, so its failures are kept beside this one.
  if (sizePt === undefined) return [...faceFailures, failure("size", "Some text has no point size Word can resolve.")];
  return [...faceFailures, ...checkSize({ ...run, face, sizePt }, isNote, check)];
}

/**
 * The tests are independent, so one face can give several messages. Arial in a paper due in Times
 * New Roman, under a court that wants any serif, gives two: the wrong face for the document, and
 * not a serif.
 */
function checkFace(face: string, { record, render }: CourtCheck): string[] {
  const rule = ruleName(record, "the court's rule");
  const { allowed, prohibited = [] } = record.typeface;
  const isFace = (other: string) => other.toLowerCase() === face.toLowerCase();
  const messages: string[] = [];
  if (!isFace(render.font)) {
    messages.push(`Some text is set in ${face}; the whole document must be ${render.font} (${rule}).`);
  }
  if (Array.isArray(allowed) && !allowed.some(isFace)) {
    messages.push(`${face} isn't allowed — ${rule} permits only ${allowed.join(" or ")}.`);
  }
  // A monospaced face is let through here because floorFor decides whether the court takes it, and
  // a second message would repeat that.
  if (allowed === "any-serif" && !SERIF_FACES.has(face.toLowerCase()) && !isMonospacedFace(face)) {
    messages.push(`${face} isn't a serif face, which ${rule} requires.`);
  }
  if (prohibited.some(isFace)) messages.push(`${face} is prohibited by ${rule}.`);
  return messages;
}

type SizedRun = MeasuredRun & { face: string; sizePt: number };

function checkSize({ face, sizePt, heading }: SizedRun, isNote: boolean, check: CourtCheck): CourtDocxFailure[] {
  const { record, render } = check;
  const rule = ruleName(record, "the court's rule");
  const failures: CourtDocxFailure[] = [];
  const floor = floorFor(face, isNote, check);
  const requirement = isNote ? "footnoteSize" : "size";
  // No floor means the court refuses this monospaced face, so the finding is about the face
  // although it is filed under size.
  if (floor === undefined) {
    failures.push(failure(requirement, `Some text is set in ${face}, a monospaced face, which ${rule} doesn't allow.`));
  } else if (sizePt < floor) {
    failures.push(failure(requirement, `Some text is ${sizePt}-point; ${rule} requires at least ${floor}-point.`));
  }
  // Notes have only a floor. The maximum and the exact body size below are for body text.
  if (isNote) return failures;
  if (heading) {
    // A heading may be larger than the text, so it returns before the maximum and the exact size
    // are tested.
    if (sizePt >= render.sizePt) return failures;
    const message = `Headings must be at least as large as the text (${render.sizePt}-point); one is ${sizePt}-point.`;
    return [...failures, failure("size", message)];
  }
  if (record.maxSizePt !== null && sizePt > record.maxSizePt) {
    failures.push(failure("size", `Some text is ${sizePt}-point; ${rule} allows at most ${record.maxSizePt}-point.`));
  }
  // Stands beside the floor and not in its place: 11-point text in a 12-point paper gives both
  // messages where the floor is 12.
  if (sizePt !== render.sizePt) {
    failures.push(failure("size", `Body text must be ${render.sizePt}-point throughout; some is ${sizePt}-point.`));
  }
  return failures;
}

/** Nothing for a monospaced face that the court doesn't take at any size. */
function floorFor(face: string, isNote: boolean, { record }: CourtCheck): number | undefined {
  if (isMonospacedFace(face)) {
    // A floor the record sets for this monospaced face settles the matter for notes and text
    // alike, ahead of the footnote minimum.
    const floor = monospacedMinSizePt(record, face);
    if (floor !== undefined) return floor;
    const { allowed } = record.typeface;
    // A court that names the face, or takes any, has said so without rules for monospaced ones.
    const isNamed = Array.isArray(allowed) && allowed.some((name) => name.toLowerCase() === face.toLowerCase());
    // The face is refused only if the record neither names it nor takes any face. Otherwise it
    // falls through to the ordinary floor.
    if (!isNamed && allowed !== "any") return undefined;
  }
  // Body text passes null here and so gets the minimum for its face. Notes get that minimum only
  // when the record states no size for them.
  return (isNote ? record.footnoteMinSizePt : null) ?? faceMinSizePt(record, face);
}

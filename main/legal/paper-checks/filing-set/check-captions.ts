/** Whether papers filed together name one court, case number and parties in their captions, as the motion does. */
import type { FilingSet } from "./find-filing-sets";
import type { FilingSetFinding } from "./findings";
import type { ParsedFiling } from "./read-filing-head";
import { clip, quoted } from "./words";

/**
 * Layout is compared only when the parties agree, since its message says that the captions use the
 * same words. Papers with different parties would break their lines differently anyway and be
 * reported twice.
 */
export function checkCaptions(set: FilingSet): FilingSetFinding[] {
  const findings = [checkCourt(set), ...checkCaseNumbers(set), checkParties(set) ?? checkLayout(set)];
  return findings.filter((finding) => finding !== undefined);
}

/**
 * `fault` is empty and `reference` absent when no form can claim to be the right one. The checks
 * below then ask for one common form instead of naming a paper to copy.
 */
type Mismatch = {
  /** The papers that agree with each other. */
  groups: ParsedFiling[][];
  documents: string[];
  fault: string[];
  /** The first paper with the form that all should have. */
  reference?: string;
};

/** How papers differ in something. The motion's form holds, or else the one that most papers have. */
function mismatch(
  papers: readonly ParsedFiling[],
  keyOf: (paper: ParsedFiling) => string | undefined,
): Mismatch | undefined {
  const byKey = new Map<string, ParsedFiling[]>();
  for (const paper of papers) {
    // A paper without the key is left out altogether: it is neither listed among the documents nor
    // at fault. Whether a case number is missing is asked separately, in `checkCaseNumbers`.
    const key = keyOf(paper);
    if (key) byKey.set(key, [...(byKey.get(key) ?? []), paper]);
  }
  const groups = [...byKey.values()];
  if (groups.length < 2) return undefined;
  // A motion counts only if it has the key itself; one without a court line can't set the form for
  // the others.
  const motion = papers.find((paper) => paper.kind === "motion" && keyOf(paper));
  const largest = groups.reduce((most, group) => (group.length > most.length ? group : most));
  // The largest group must be larger than each of the others. Three papers against one settle the
  // form, and so do two against one and one; two against two don't, though `reduce` still returns
  // the first of them.
  const isMajority = groups.every((group) => group === largest || group.length < largest.length);
  // The motion's group holds even when it is outnumbered: a motion that says A and two notices
  // that say B put both notices at fault. `reference` is the first paper of that group, which may
  // be another one that agrees with the motion.
  const right = motion ? groups.find((group) => group.includes(motion)) : isMajority ? largest : undefined;
  return {
    groups,
    documents: namesOf(groups.flat()),
    fault: right ? namesOf(groups.flat().filter((paper) => !right.includes(paper))) : [],
    ...(right?.[0] && { reference: right[0].name }),
  };
}

function namesOf(papers: readonly ParsedFiling[]): string[] {
  return papers.map(({ name }) => name);
}

/** What each group of papers has, by its first. */
function describe({ groups }: Mismatch, say: (first: ParsedFiling) => string): string {
  return groups.flatMap((group) => (group[0] ? `${quoted(namesOf(group))} ${say(group[0])}` : [])).join("; ");
}

const CAPTION_CHARS = 160;
/**
 * The slashes show where the caption breaks its lines, which is what `checkLayout` needs to make
 * the difference visible.
 */
const captionOf = ({ captionLines }: ParsedFiling) => clip(captionLines.join(" / "), CAPTION_CHARS);

function checkCourt(set: FilingSet): FilingSetFinding | undefined {
  const found = mismatch(set, ({ courtKey }) => courtKey);
  if (!found) return undefined;
  const { documents, fault, reference } = found;
  const courts = describe(found, ({ court = "" }) => `say "${clip(court, 120)}"`);
  const advice = reference
    ? `Use the court line from "${reference}" in ${quoted(fault)}.`
    : "Every paper in the set must name the same court the same way.";
  return {
    code: "caption_court",
    severity: "defect",
    documents,
    fault,
    summary: `Court line differs from the other papers filed with it${reference ? ` (use "${reference}")` : ""}.`,
    message: `The court line differs across the papers filed together: ${courts}. ${advice}`,
  };
}

function checkCaseNumbers(set: FilingSet): FilingSetFinding[] {
  const numbered = set.filter(({ caseKey }) => caseKey);
  // A paper counts as captioned if a court or parties were found on it. One with neither, such as
  // a bare exhibit, isn't blamed for having no number.
  const missing = set.filter(({ courtKey, partyKey, caseKey }) => !caseKey && (courtKey ?? partyKey));
  const findings: FilingSetFinding[] = [];
  const [shown] = numbered;
  // If no paper has a number there is nothing to hold the others to, and nothing is reported.
  if (shown && missing.length > 0) {
    const carry = missing.length > 1 ? "carry" : "carries";
    findings.push({
      code: "caption_case_number",
      severity: "defect",
      documents: namesOf([...numbered, ...missing]),
      fault: namesOf(missing),
      summary: `No case number in the caption; the other papers carry ${shown.caseNumber}.`,
      message: `${quoted(namesOf(missing))} ${carry} no case number in the caption, but "${shown.name}" is captioned ${shown.caseNumber}. Put the same case number on every paper in the set.`,
    });
  }
  // Runs on the numbered papers alone and apart from the finding above, so one set can get both:
  // with two numbers and a paper that has none, the first finding names the paper without and this
  // one the two that differ.
  const found = mismatch(numbered, ({ caseKey }) => caseKey);
  if (found) {
    // The summary shows the compared keys, the message the numbers as the papers write them.
    const numbers = found.groups.map(([first]) => first?.caseKey).join(" vs ");
    const uses = describe(found, ({ caseNumber }) => `say ${caseNumber}`);
    findings.push({
      code: "caption_case_number",
      severity: "review",
      documents: namesOf(numbered),
      fault: found.fault,
      summary: `Case numbers differ across the filing set: ${numbers}.`,
      message: `Papers with the same caption carry different case numbers: ${uses}. If they are filed together in one case, the number must be the same on each.`,
    });
  }
  return findings;
}

/**
 * Undefined when fewer than two party keys are found, which is the sign for `checkCaptions` to go
 * on to the layout.
 */
function checkParties(set: FilingSet): FilingSetFinding | undefined {
  const found = mismatch(set, ({ partyKey }) => partyKey);
  if (!found) return undefined;
  const { documents, fault, reference } = found;
  const captions = describe(found, (first) => `use "${captionOf(first)}"`);
  // Starts in lower case because it follows a dash in the message; the advice in `checkCourt` is a
  // sentence of its own.
  const advice = reference
    ? `use the caption from "${reference}" in ${quoted(fault)}.`
    : "pick one and use it in all of them.";
  const source = reference ? ` (use the caption from "${reference}")` : "";
  return {
    code: "caption_parties",
    severity: "defect",
    documents,
    fault,
    summary: `Caption doesn't match the other papers filed with it${source}.`,
    message: `The captions don't match across the papers filed together: ${captions}. Every paper in the set carries the same caption, laid out the same way — ${advice}`,
  };
}

/**
 * A matter for review and no defect, as the words agree. Papers at fault are still listed when the
 * motion or a majority sets the layout, though the text names no paper to copy.
 */
function checkLayout(set: FilingSet): FilingSetFinding | undefined {
  const found = mismatch(set, ({ layoutKey }) => layoutKey);
  if (!found) return undefined;
  const layouts = describe(found, (first) => `break the lines as "${captionOf(first)}"`);
  return {
    code: "caption_layout",
    severity: "review",
    documents: found.documents,
    fault: found.fault,
    summary: "Caption is laid out differently from the other papers filed with it — use one layout on every paper.",
    message: `The captions use the same words but are laid out differently: ${layouts}. Lay the caption out identically on every paper in the set.`,
  };
}

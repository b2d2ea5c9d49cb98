/** Finds cited local rules of federal courts, such as "Local Rule 3.01(g)", and decides which court's rule is meant. */
import { stateOfCourt } from "./court-and-year";
import { createFormTree, nextWord } from "./form-tree";
import { currentRuleForms, pinpointAfter, RULE_NUMBER_SRC, ruleKeyNumber } from "./known-rule-forms";
import type { PlainText } from "./plain-text";
import { STATE_SHORT } from "./statute-forms";

export type SetKind = "civil" | "criminal" | "general";

/** A rule of a court that the text names only in its caption, or right before the words "Local Rule". */
type LocalRuleCitation = {
  key: string;
  /** Places in the plain text. */
  start: number;
  end: number;
  pinpoint?: string;
};

const DESIGNATORS: Record<SetKind, string> = {
  civil:
    "Local Civil Rules?|Local Civ\\. ?R(?:ule)?s?\\.?|L\\. ?Civ\\. ?R\\.|L\\. ?Cv\\. ?R\\.|LCvR|LCivR|Civil L\\. ?R\\.|Civ\\. ?L\\. ?R\\.",
  criminal: "Local Criminal Rules?|Local Crim\\. ?R(?:ule)?s?\\.?|L\\. ?Cr(?:im)?\\. ?R\\.|LCrR|Crim\\. ?L\\. ?R\\.",
  general: "Local Rules?|Loc(?:al)?\\. ?R(?:ules?)?\\.?|L\\. ?R\\.|LR|Circuit Rules?|Cir\\. ?R\\.",
};
/** "M.D. Fla. R. 3.01(g)": only behind the name of a district, and only with a number that local rules have. */
const PLAIN_RULE = "R(?:\\.|ule)(?= ?\\d+[.-]\\d)";
const LOCAL_RULE = new RegExp(
  `(?<![A-Za-z0-9.])(?:(${DESIGNATORS.civil})|(${DESIGNATORS.criminal})|(${DESIGNATORS.general})|${PLAIN_RULE}) ?(${RULE_NUMBER_SRC})`,
  "g",
);

const DISTRICT_WINDOW = 40;
const DISTRICT_BEFORE =
  /(?:^|[^A-Za-z.])((?:([NSEWMC])\. ?)?D\. ?((?:(?:[A-Z][A-Za-z]{0,5}\.|Ohio|Iowa|Utah|Idaho|Alaska) ?){1,3}))$/;

/** `courtId` is the court of the paper, for rules that name none. */
export function matchLocalRuleCitations(plain: PlainText, courtId: string | undefined): LocalRuleCitation[] {
  const { text, source, spanOf } = plain;
  const paperCourt = federalRuleCode(courtId);
  const found: LocalRuleCitation[] = [];
  for (const match of text.matchAll(LOCAL_RULE)) {
    const [whole, civil, criminal, general, number = ""] = match;
    const kind = civil ? "civil" : criminal ? "criminal" : "general";
    const isPlain = !civil && !criminal && !general;
    const isCircuitRule = general?.startsWith("Cir") ?? false;
    const before = text.slice(Math.max(0, match.index - DISTRICT_WINDOW), match.index);
    const district = isCircuitRule ? null : DISTRICT_BEFORE.exec(before);
    if (isPlain && (!district || /Bankr\. ?$/.test(before.slice(0, district.index + 1)))) continue;
    const court = district
      ? districtCodeOf(district[2], district[3] ?? "")
      : paperCourt && hasSuchRules(paperCourt, kind, isCircuitRule)
        ? paperCourt
        : undefined;
    const prefix = court && localRuleSetPrefix(court, kind);
    if (prefix === undefined) continue;

    const form = currentRuleForms().find(
      ({ jurisdiction, keyPrefix }) => jurisdiction === "us" && keyPrefix === prefix,
    );
    const start = match.index - (district?.[1]?.length ?? 0);
    const end = match.index + whole.length;
    const pinpoint = pinpointAfter(source, spanOf(start, end).end);
    found.push({
      key: `us:${prefix}${ruleKeyNumber(number, form?.colonToHyphen ?? 0)}`,
      start,
      end,
      ...(pinpoint && { pinpoint }),
    });
  }
  return paperCourt ? [...found, ...findOwnForms(plain, paperCourt)] : found;
}

const OWN_DISTRICT = new RegExp(`^(?:[NSEWMC]\\. ?)?D\\. ?(?:${STATE_SHORT}) ?(?=\\S)`);
/** Other sets are cited so as well: "Rule 12(b)(6)", and Ohio's "Civ. R. 56". */
const COMMON = /^(?:Rule|C(?:iv|rim)\. R\.|CrR)$/;
const OWN_NUMBER = new RegExp(` ?(${RULE_NUMBER_SRC})`, "y");

/** In its own papers a court's name stays away: "LCR 7(d)(3)", "DUCivR 7-1", "Local Rule CV-7(h)". */
function findOwnForms({ text, source, spanOf }: PlainText, court: string): LocalRuleCitation[] {
  const forms = currentRuleForms().flatMap((form) => {
    const written = form.written.replace(OWN_DISTRICT, "");
    const isOwn = form.jurisdiction === "us" && form.keyPrefix.startsWith(`${court}-`);
    return isOwn && written !== form.written && !COMMON.test(written) ? [{ ...form, written }] : [];
  });
  const found: LocalRuleCitation[] = [];
  if (forms.length === 0) return found;
  const tree = createFormTree(forms);
  for (let at = nextWord(text, 0); at < text.length; at = nextWord(text, at + 1)) {
    for (const { form, end } of tree.at(text, at)) {
      OWN_NUMBER.lastIndex = end;
      const number = OWN_NUMBER.exec(text)?.[1];
      if (!number || DISTRICT_BEFORE.test(text.slice(Math.max(0, at - DISTRICT_WINDOW), at))) continue;
      const place = { start: at, end: OWN_NUMBER.lastIndex };
      const pinpoint = pinpointAfter(source, spanOf(place.start, place.end).end);
      const key = `us:${form.keyPrefix}${ruleKeyNumber(number, form.colonToHyphen)}`;
      found.push({ key, ...place, ...(pinpoint && { pinpoint }) });
      break;
    }
  }
  return found;
}

function hasSuchRules(court: string, kind: SetKind, isCircuitRule: boolean): boolean {
  const isCircuit = court.startsWith("cir");
  return isCircuitRule ? isCircuit : !isCircuit || kind === "general";
}

/** "flsd" for "us-district-flsd", "cir11" for "us-cir11". */
function federalRuleCode(courtId: string | undefined): string | undefined {
  const [, district, circuit] = /^us-(?:district-([a-z]{2,5})|(cir\d{1,2}))$/.exec(courtId ?? "") ?? [];
  return district ?? circuit;
}

function districtCodeOf(direction: string | undefined, state: string): string | undefined {
  const code = stateOfCourt(state.trim());
  return code && `${code}${direction?.toLowerCase() ?? ""}d`;
}

/** What a set of rules is for, told by what its key prefix has behind the court's code. */
export function setKind(tail: string, isCircuit: boolean): SetKind | undefined {
  if (isCircuit) return tail === "" ? "general" : undefined;
  if (tail === "lr" || tail === "rule") return "general";
  if (/pat|ptr|adm|lar|ssr|mj|atty|iop|ecf|bk|bankr|pr$/.test(tail)) return undefined;
  const isCivil = /civ|cv|ci(?:$|p)/.test(tail);
  const isCriminal = tail.includes("cr");
  if (isCivil === isCriminal) return undefined;
  return isCivil ? "civil" : "criminal";
}

/** The key prefix of the set that a court means by such rules; nothing when that is not one set. */
function localRuleSetPrefix(court: string, kind: SetKind): string | undefined {
  const prefixes: Record<SetKind, string[]> = { civil: [], criminal: [], general: [] };
  for (const { jurisdiction, keyPrefix } of currentRuleForms()) {
    if (jurisdiction !== "us" || !keyPrefix.startsWith(`${court}-`)) continue;
    const own = setKind(keyPrefix.slice(court.length + 1), court.startsWith("cir"));
    if (own && !prefixes[own].includes(keyPrefix)) prefixes[own].push(keyPrefix);
  }
  const fallback = kind === "general" ? "civil" : "general";
  return baseOf(prefixes[prefixes[kind].length > 0 ? kind : fallback]);
}

/** The prefix with which all others begin. */
function baseOf(prefixes: string[]): string | undefined {
  return prefixes.find((base) => prefixes.every((prefix) => prefix.startsWith(base)));
}

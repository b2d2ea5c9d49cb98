/** Whether a court's record states every rule that a paper's pages need, and what to tell the user when not. */
import { paperTwips, requiredMargins } from "./paper-and-margins";
import { type CourtFormatRecord, isPageField, NO_TYPOGRAPHY, PAGE_FIELDS, type PageField } from "./record";
import { bodyLineSpacing, paperLineSpacing } from "./spacing";

const NOT_COMPLETE = "The court rules Tolvo works from aren't yet complete for";

/** Whether a reply has passed on the notice: nothing else need say it again. */
export const tellsOfMissingRules = (reply: string): boolean => reply.replaceAll("’", "'").includes(NOT_COMPLETE);

/** What a check says of a paper whose court isn't known at all. */
export const NO_FORMAT_RULES =
  "This reads as a court filing, and Tolvo holds no format rules for its court: the layout was checked, the court's own rules weren't. Check them before filing.";

type NewCourtNotice = {
  validated: false;
  status: "new" /** Goes into the reply as it stands. */;
  tellUser: string;
};

export function courtNotReadyNotice(record: CourtFormatRecord): NewCourtNotice | undefined {
  return courtPageReadiness(record) ? undefined : noticeFor(record.id, record.court);
}

/** What is said of a court for which there is no record of its rules. */
export function noticeFor(courtId: string, courtName?: string): NewCourtNotice {
  const isNamed = courtName !== undefined && courtName !== courtId;
  const court = isNamed ? `the ${courtName.replace(/^the /i, "")}` : `this court (${courtId})`;
  return {
    validated: false,
    status: "new",
    tellUser: `${NOT_COMPLETE} ${court}. Before filing, confirm this court's requirements yourself — the file types the clerk accepts (some courts take certain papers only as Word), page or word limits, caption and signature conventions, and any required certificates — against its rules and e-filing guidance.`,
  };
}

const FIELD_NAMES: Record<PageField, string> = {
  typeface: "The typeface",
  size: "The size of the type",
  spacing: "The line spacing",
  margins: "The margins",
  paper: "The size of the paper",
};

/** What a lawyer has to check before filing, where the court's rules are not complete here. */
export function checkedByHand(record: CourtFormatRecord): string[] {
  if (courtPageReadiness(record)) return [];
  const missing = (record.pageRules?.missing ?? []).map((field) => FIELD_NAMES[field]);
  const questions = record.source === "registry" ? record.unresolved : [];
  return [
    ...new Set([...missing, ...questions]),
    "The file types the clerk accepts",
    "Page or word limits",
    "Caption and signature conventions",
    "Any required certificates",
  ];
}

export function courtPageReadiness(record: CourtFormatRecord): boolean {
  const { source, stale, coverage, pageRules } = record;
  if (source !== "registry" || stale) return false;
  if (coverage !== "specified" && coverage !== NO_TYPOGRAPHY) return false;

  const stated = statedFields(record);
  const silent = silentFields(record);
  const open = PAGE_FIELDS.filter((field) => !stated.has(field) && !silent.has(field));
  if (open.some((field) => !pageRules || pageRules.missing.includes(field))) return false;
  if (bodyLineSpacing(record) === "unreadable" ? !silent.has("spacing") : !paperLineSpacing(record).ok) return false;
  return !record.unresolved.some((question) => blocks(record, question));
}

function statedFields(record: CourtFormatRecord): Set<PageField> {
  const { typeface, minSizePt, margins, paperSize } = record;
  const isStated: Record<PageField, boolean> = {
    typeface: typeface.allowed !== null,
    size: minSizePt !== null || Boolean(typeface.faceMinimums?.length),
    spacing: typeof bodyLineSpacing(record) === "number",
    margins: requiredMargins(margins) !== undefined,
    paper: paperTwips(paperSize) !== undefined,
  };
  return new Set(PAGE_FIELDS.filter((field) => isStated[field]));
}

/** The fields on which the court's rules say nothing: there is nothing to keep. */
function silentFields(record: CourtFormatRecord): Set<PageField> {
  if (record.coverage === NO_TYPOGRAPHY) return new Set(PAGE_FIELDS);
  const silent = new Set(record.pageRulesSilent.map(({ field }) => field));
  if (bodyLineSpacing(record) === undefined) silent.add("spacing");
  return silent;
}

/** An open question blocks unless the registry says that it bears on no page, or only on some papers. */
function blocks({ unresolvedItems }: CourtFormatRecord, question: string): boolean {
  const item = unresolvedItems.find(({ text }) => text.trim() === question.trim());
  if (!item || item.affects.length === 0) return true;
  return concernsPaper(item.documents) && item.affects.some(isPageField);
}

const ANY_PAPER = /^[^a-z0-9]*(?:(?:any|all|each|every|an?|the)\s+)?(?:papers?|documents?|filings?)\b(?!\s+under\b)/i;

/** Whether a question about these papers concerns every paper. */
export function concernsPaper(documents: readonly string[] | undefined): boolean {
  return !documents?.length || documents.some((document) => ANY_PAPER.test(document));
}

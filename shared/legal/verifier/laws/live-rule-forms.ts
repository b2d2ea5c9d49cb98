/** Learns how the rules are cited that the corpus took in after this program was made. */
import { inTime } from "../../../in-time";
import { errorCode, type ReportCaught } from "../../../reports";
import { textOrEmpty } from "../../../text/text-or-empty";
import {
  FIXED_RULE_FORMS,
  formId,
  RULE_NUMBER_SRC,
  type RuleForm,
  replaceLearnedRuleForms,
  ruleKeyNumber,
} from "../../citations/known-rule-forms";
import type { CitationTransport } from "../transport";

const LIVE_FORMS_TTL_MS = 6 * 3_600_000;
/** New forms are worth no more: a text is read with those that are known. */
const LONGEST_WAIT_MS = 5000;
const LIVE_FORMS_RETRY_MS = 15 * 60_000;
const MAX_DISPLAY_CHARS = 160;
const MAX_KEY_CHARS = 64;

const bakedIds = new Set(FIXED_RULE_FORMS.map(({ written }) => formId(written)));

let refresh: { at: number; ok: boolean; inflight?: Promise<void> } | undefined;

/** Asks for new forms when the last answer has aged. Never fails: what is known already goes on holding. */
export async function ensureLiveRuleForms(
  { citationForms }: Pick<CitationTransport, "citationForms">,
  reportCaught?: ReportCaught,
  now = Date.now(),
): Promise<void> {
  if (!citationForms) return;
  if (refresh?.inflight) return inTime(refresh.inflight, LONGEST_WAIT_MS);
  if (refresh && now - refresh.at < (refresh.ok ? LIVE_FORMS_TTL_MS : LIVE_FORMS_RETRY_MS)) return;
  const inflight = learnForms(citationForms).then((failure) => {
    const ok = !failure;
    if (failure) reportCaught?.("citations-live-forms", failure);
    refresh = { at: now, ok };
  });
  refresh = { at: refresh?.at ?? 0, ok: refresh?.ok ?? false, inflight };
  return inTime(inflight, LONGEST_WAIT_MS);
}

/** Answers why nothing was learned. */
function learnForms(citationForms: NonNullable<CitationTransport["citationForms"]>): Promise<string | undefined> {
  return citationForms()
    .then((answer) => {
      if ("error" in answer) return answer.code ?? "unknown";
      if (answer.status !== 200) return `http_${answer.status}`;
      return applyLiveRuleForms(JSON.parse(answer.body)) ? undefined : "bad_shape";
    })
    .catch((error: unknown) => errorCode(error));
}

type LiveFormsSummary = {
  version?: string;
  offered: number;
  added: number;
  dropped: Record<string, number>;
};

type FormEntry = {
  jurisdiction?: unknown;
  corpus?: unknown;
  keyPrefix?: unknown;
  example?: { display?: unknown; citationKey?: unknown };
};

/** Takes over the forms of an answer; nothing, and no change, when the answer has another shape. */
export function applyLiveRuleForms(answer: unknown): LiveFormsSummary | undefined {
  const { version, forms } = (answer ?? {}) as { version?: unknown; forms?: unknown };
  if (!Array.isArray(forms)) return undefined;
  const dropped: Record<string, number> = {};
  const drop = (reason: string) => {
    dropped[reason] = (dropped[reason] ?? 0) + 1;
  };

  const candidates = new Map<string, Map<string, RuleForm>>();
  for (const entry of forms as FormEntry[]) {
    const form = readEntry(entry);
    if (typeof form === "string") {
      drop(form);
      continue;
    }
    const id = formId(form.written);
    const targets = candidates.get(id) ?? new Map<string, RuleForm>();
    candidates.set(id, targets.set([form.jurisdiction, form.keyPrefix, form.colonToHyphen].join("|"), form));
  }

  const learned: RuleForm[] = [];
  for (const targets of candidates.values()) {
    const [form, ...others] = targets.values();
    if (others.length > 0) drop("ambiguous");
    else if (form) learned.push(form);
  }
  replaceLearnedRuleForms(learned);
  return { ...(typeof version === "string" && { version }), offered: forms.length, added: learned.length, dropped };
}

/** The form that an entry teaches, or why it teaches none. */
function readEntry(entry: FormEntry): RuleForm | string {
  if (entry.corpus !== undefined && entry.corpus !== "rules") return "not the rules corpus";
  const jurisdiction = textOrEmpty(entry.jurisdiction).toLowerCase();
  const display = textOrEmpty(entry.example?.display).trim();
  const key = textOrEmpty(entry.example?.citationKey).trim();
  const isWellFormed =
    /^[a-z]{2}$/.test(jurisdiction) &&
    display !== "" &&
    key !== "" &&
    display.length <= MAX_DISPLAY_CHARS &&
    key.length <= MAX_KEY_CHARS;
  if (!isWellFormed) return "malformed";
  const form = learnRuleForm(jurisdiction, display, key, entry.keyPrefix === "");
  if (typeof form === "string") return form;
  // Neither shadowed nor sent elsewhere: the forms of the tables stay as they are.
  if (bakedIds.has(formId(form.written))) return "already baked";
  return formNamesItsJurisdiction(jurisdiction, form.written) ? form : "names no jurisdiction";
}

const SAMPLE = new RegExp(`^(.*?\\S)\\s*(${RULE_NUMBER_SRC})$`);

/** From "Ga. St. Bar R. 4-102" with the key "sbr-4-102": what stands before the number, here and there. */
function learnRuleForm(
  jurisdiction: string,
  display: string,
  key: string,
  mayBeBareNumber: boolean,
): RuleForm | string {
  const [, written, number] = SAMPLE.exec(display) ?? [];
  if (!written || !number) return "no trailing rule number";
  for (const colonToHyphen of [0, 1] as const) {
    const ending = ruleKeyNumber(number, colonToHyphen);
    if (key.endsWith(ending) && (key.length > ending.length || mayBeBareNumber)) {
      return { jurisdiction, written, keyPrefix: key.slice(0, -ending.length), colonToHyphen };
    }
  }
  return "number does not reproduce key";
}

/** How a form must name its jurisdiction, so that no other jurisdiction's citations are taken for it. */
const JUR_TOKEN: Record<string, RegExp> = {
  ak: /\bAlaska\b/,
  al: /\bAla\./,
  ca: /\bCal\./,
  co: /\bColo\./,
  ct: /\bConn\./,
  dc: /\bD\.C\./,
  de: /\bDel\./,
  fl: /\bFla\./,
  ga: /\bGa\./,
  ia: /\bIowa\b/,
  id: /\bIdaho\b/,
  il: /\bIll\./,
  ks: /\bKan\./,
  la: /\bLa\./,
  ma: /\bMass\./,
  me: /^M\.\s?R\.|^M\. (?:Bar|Code)\b/,
  mn: /\bMinn\./,
  ms: /\bMiss\./,
  mt: /\bMont\./,
  nc: /\bN\.\s?C\./,
  nd: /\bN\.\s?D\./,
  ne: /\bNeb\./,
  nh: /\bN\.\s?H\./,
  nj: /\bN\.\s?J\./,
  nv: /\bNev\./,
  ny: /\bN\.\s?Y\.|NYCRR/,
  oh: /\bOhio\b/,
  or: /\bOr\./,
  ri: /\bR\.\s?I\./,
  tn: /\bTenn\./,
  tx: /\bTex\./,
  us: /\b(?:Fed|Cir|Dist)\.|(?:^|\s)(?:[NSEWMC]\.\s?)?D\.\s?[A-Z]/,
  ut: /\bUtah\b/,
  va: /\bVa\./,
  wa: /\bWash\./,
  wi: /\bWis\./,
  wv: /\bW\.\s?Va\./,
  wy: /\bWyo\.|^W\.\s?R\.|^W\.Admission\.|^WyLAP\b/,
};

function formNamesItsJurisdiction(jurisdiction: string, written: string): boolean {
  return JUR_TOKEN[jurisdiction]?.test(written) ?? false;
}

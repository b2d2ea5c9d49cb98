/** What is wrong with the layout of a paper, such as a court paper without a caption or case number. */
import { CAPTION_LABEL } from "../../../shared/legal/courts/case-number";
import { ACCEPTED, readParagraphs, wordsOf } from "../../../shared/word/paragraphs";
import { attributeOf, childOf, descendantsOf } from "../../../shared/xml";
import type { Doc } from "../../_generated/dataModel";
import type { WordPart } from "./wordFile";

type Verdict = NonNullable<Doc<"docQuality">["lintVerdict"]>;
type Paragraph = { text: string; style: string; halfPoints?: number };

const COURT_LINE = /\bcourt\b|\btribunal\b|\barbitration\b/i;
const CASE_NUMBER = new RegExp(CAPTION_LABEL, "i");
const SALUTATION = /^\s*(?:dear\s[^:,]{1,80}|to whom it may concern\s*)[:,]/i;
const PARTY_TO_SUIT = /\b(?:plaintiff|defendant|petitioner|respondent|movant|appell(?:ant|ee))s?\b/i;
/** Nobody reads a caption that stands below a paragraph of this length. */
const BODY_LENGTH = 250;
const CAPTION_PARAGRAPHS = 25;
const MAX_SECTION_LENGTH = 60_000;
const MAX_TITLE_HALF_POINTS = 32;

/** Looks at the layout of a Word file that the assistant wrote, as a partner would at first glance. */
export function lintLayout(
  parts: readonly WordPart[],
  docType: Doc<"documents">["docType"],
  /** Lines of a signature block that somebody has asked for. */
  confirmedSignature: readonly string[] = [],
  loadsFromOutside = false,
): Verdict {
  const paragraphs = readSetParagraphs(parts);
  const isFiling = (docType === "filing" || docType === "motion") && isForCourt(paragraphs);
  // "By: /s/ Lea Lead" stands in some blocks.
  const nameIn = (text: string) => collapse(text).replace(/^by:? (?=\/s\/)/, "");
  const confirmed = new Set(confirmedSignature.map(nameIn));
  const isUnaskedSignature = (paragraph: Paragraph) => isSigned(paragraph) && !confirmed.has(nameIn(paragraph.text));
  const findings: [string, string | undefined][] = [
    ["filing-caption", isFiling ? captionFault(paragraphs) : undefined],
    ["heading-scale", scaleFault(paragraphs, isFiling)],
    ["attribution", paragraphs.some(isUnaskedSignature) ? SIGNED : undefined],
    ["body-sanity", bodyFault(paragraphs)],
    ["outside-links", loadsFromOutside ? "loads-from-elsewhere" : undefined],
    // No page shows them, and whoever downloads the paper sends them along.
    ["comments", parts.some(({ xml }) => xml.includes("<w:commentReference")) ? "not-shown" : undefined],
  ];
  const rules = findings.map(([rule, detail]) => ({ rule, pass: !detail, ...(detail && { detail }) }));
  return { pass: rules.every((rule) => rule.pass), rules };
}

/** Names don't tell: a "Reply to notice to quit" may be a letter, and a "Notice of default" goes to a tenant. */
const isForCourt = (paragraphs: Paragraph[]): boolean =>
  !paragraphs.slice(0, CAPTION_PARAGRAPHS).some(({ text }) => SALUTATION.test(text)) &&
  paragraphs.some(({ text }) => COURT_LINE.test(text) || PARTY_TO_SUIT.test(text));

const isSigned = ({ text }: Paragraph) => /^\s*(?:By:?\s*)?\/s\/\s*[A-Z][a-z]/.test(text);

/** The signatures that people have put under a paper themselves: the assistant's last version lacks them. */
export function signedByPeople(parts: readonly WordPart[], assistants: readonly WordPart[] = []): string[] {
  const signatures = (of: readonly WordPart[]) =>
    readSetParagraphs(of)
      .filter(isSigned)
      .map(({ text }) => collapse(text));
  const written = new Set(signatures(assistants));
  return signatures(parts).filter((signature) => !written.has(signature));
}

const OFFICE_NAME = /\.(?:pdf|docx?|xlsx?|pptx?)$/i;

/** Of other files only the words are known, and whether they are what their names say. */
export function lintText(
  text: string,
  { filename, fileType }: Pick<Doc<"documents">, "filename" | "fileType">,
): Verdict {
  const isMisnamed = fileType === "other" && OFFICE_NAME.test(filename);
  const detail = isMisnamed ? "wrong-kind" : text.trim() === "" ? "empty-body" : undefined;
  return { pass: !detail, rules: [{ rule: "body-sanity", pass: !detail, ...(detail && { detail }) }] };
}

/** Nobody reads "Formatting checked" on a paper that is marked as not to its court's rules. */
export function withCourtRules(verdict: Verdict, reviewFlags: Doc<"documents">["reviewFlags"]): Verdict {
  const found = (reviewFlags?.items ?? []).filter(({ pattern }) => pattern === "court_format");
  if (found.length === 0) return verdict;
  const rule = { rule: "court-format", pass: false, detail: found.map(({ match }) => match).join("; ") };
  return { pass: false, rules: [...verdict.rules, rule] };
}

/** How the reader of a file heads the words in it that stand on none of its pages, and how it begins an Excel note. */
const UNSEEN = /^(?:Hidden words, which nobody sees |Note on [A-Z]+\d+: )/m;

/** A hidden sheet with a client's lowest price goes to the other side with the others. */
export function withUnseenWords(verdict: Verdict, text: string): Verdict {
  if (!UNSEEN.test(text)) return verdict;
  return { pass: false, rules: [...verdict.rules, { rule: "hidden-words", pass: false, detail: "not-shown" }] };
}

const collapse = (text: string) => text.replace(/\s+/g, " ").trim().toLowerCase();

const SIGNED = "personal-name-signature-without-for-signature";

function captionFault(paragraphs: Paragraph[]): string | undefined {
  const head = paragraphs.slice(0, CAPTION_PARAGRAPHS);
  const court = head.findIndex(({ text }) => text.length < BODY_LENGTH && COURT_LINE.test(text));
  if (court < 0) return "missing-court-line";
  // Counsel's name and address may stand above a caption, all in one paragraph.
  const firstBody = paragraphs.findIndex(({ text }) => text.split("\n").some((line) => line.length >= BODY_LENGTH));
  if (firstBody >= 0 && firstBody < court) return "caption-after-body";
  return head.some(({ text }) => CASE_NUMBER.test(text)) ? undefined : "missing-case-number";
}

function scaleFault(paragraphs: Paragraph[], isFiling: boolean): string | undefined {
  const title = paragraphs.find(({ style }) => /^title$/i.test(style));
  if (isFiling && title && title === paragraphs.find(({ text }) => text.trim())) return "filing-carries-display-title";
  return (title?.halfPoints ?? 0) > MAX_TITLE_HALF_POINTS ? "title-style-exceeds-16pt" : undefined;
}

function bodyFault(paragraphs: Paragraph[]): string | undefined {
  if (paragraphs.length === 0) return "no-sections";
  if (paragraphs.every(({ text }) => text.trim() === "")) return "empty-body";
  let length = 0;
  for (const { text, style } of paragraphs) {
    length = /^heading/i.test(style) ? 0 : length + text.length;
    if (length > MAX_SECTION_LENGTH) return "oversized-section";
  }
  return undefined;
}

function readSetParagraphs(parts: readonly WordPart[]): Paragraph[] {
  const [body = "", styles = ""] = ["body", "styles"].map((name) => parts.find((part) => part.name === name)?.xml);
  return readParagraphs(body).map((paragraph) => {
    const { element } = paragraph;
    const style = attributeOf(body, childOf(childOf(element, "w:pPr"), "w:pStyle"), "w:val") ?? "";
    const size = attributeOf(body, descendantsOf(element, "w:sz")[0], "w:val") ?? (style && sizeOfStyle(styles, style));
    return { text: wordsOf(body, paragraph, ACCEPTED), style, ...(size && { halfPoints: Number(size) }) };
  });
}

function sizeOfStyle(styles: string, id: string): string | undefined {
  const start = styles.indexOf(`w:styleId="${id}"`);
  const end = styles.indexOf("</w:style>", start);
  return start < 0 ? undefined : /<w:sz w:val="(\d+)"/.exec(styles.slice(start, end))?.[1];
}

/** The form of the papers that the firm has filed in a case: told to the assistant, and held against what it writes. */
import { kindOfTitle, parseFiling } from "../../legal/paper-checks/filing-set/read-filing-head";
import type { ConfirmedFilingForm } from "../context/prompt-context";
import { oneLine } from "./fill-text";

type FilingForm = ConfirmedFilingForm["form"];
type FormRow = FilingForm["captionLeft"][number];
export type FormFinding = { part: "caption" | "signature" | "certificate"; message: string };

/**
 * The caption and an order's title are looked for among this many leading paragraphs, so that body
 * text further down can't pass for either.
 */
const HEAD_UNITS = 60;
/**
 * Comparing just the opening leaves the later words free to change with recipients, date and
 * manner of service.
 */
const CERTIFICATE_WORDS = 8;

/**
 * Titles, signature lines and the certificate are flattened to one line, and caption rows are JSON
 * strings with their line breaks escaped, so text taken from a filed paper can't start a line of
 * its own in the prompt.
 */
export function filingFormPromptBlock({ form, sourceTitle }: ConfirmedFilingForm): string {
  const { captionLeft, captionRight, footerTitle, signatureLines, signatureIndentIn, certificateText } = form;
  return [
    "## THIS MATTER'S FILING FORM (confirmed by the attorney)",
    `The attorney confirmed that court papers in this matter follow "${oneLine(sourceTitle)}", a paper this firm filed in the case. Use this form as written on every court paper here; do not re-read the filed paper for its form, and do not call proposeFilingForm unless a LATER filed paper of the firm's is in a different form. The court's rules still win where they conflict; say so when they do.`,
    `Caption rows, left (party side): [${captionLeft.map(rowText).join(", ")}]`,
    `Caption rows, right (case-number side, level with the left by index): [${sharedRows(captionRight).map(rowText).join(", ")}]. What is each paper's own there, such as a hearing's date, comes below them.`,
    "Where the filed paper begins with counsel's name and address above the court's, as in California, so does every paper (`counsel`).",
    "The closing rule under the caption is drawn by the script; never a row.",
    footerTitle
      ? 'Footer: the paper\'s title above the page number ("footerTitle": true).'
      : "Footer: the page number only.",
    `Signature block where counsel signs, in this order${signatureIndentIn === undefined ? "" : ` (indentIn ${signatureIndentIn})`}; a declaration or affidavit is signed by whoever makes it:`,
    ...signatureLines.map((line) => `  ${oneLine(line) || "(blank line)"}`),
    'When the attorney says that somebody else of the firm signs, that person\'s name, bar number and contact details take the place of these, and no "/s/" line is printed; the other lines stay.',
    certificateText
      ? `Certificate of service, in the firm's wording (write the current paper's title, recipients and date into it): ${oneLine(certificateText)}`
      : "Certificate of service: none was on the filed paper; follow the skill.",
    "Every court paper is compared with this form before delivery.",
  ].join("\n");
}

/**
 * Matched at the start of a row: "Date: May 4, 2026" belongs to one paper and goes, "Judge: K. Wu"
 * stays.
 */
const OWN_TO_PAPER = /^(?:(?:hearing |trial )?(?:date|time) ?:|demand for jury|jury trial|oral argument|hearing )/i;

/** Beside the parties some courts want each paper's own title, down to the next empty row, and when it is heard. */
function sharedRows(rows: readonly FormRow[]): readonly FormRow[] {
  // Carried from row to row, so the filter depends on the rows coming in caption order.
  let isTitle = false;
  const shared = rows.filter(({ text }) => {
    // A title may run over several rows. "COMPLAINT FOR BREACH OF" switches this on, "CONTRACT" is
    // dropped because it follows, and the next blank row switches it off and is itself kept.
    isTitle = text.trim() !== "" && (isTitle || kindOfTitle(text) !== undefined);
    return !isTitle && !OWN_TO_PAPER.test(text);
  });
  // Cuts the blank rows left at the end once titles and dates are gone; blank rows in between
  // stay. If no row has text, the index is -1 and the slice is empty.
  return shared.slice(0, shared.findLastIndex(({ text }) => text.trim() !== "") + 1);
}

function rowText({ text, bold, indentIn }: FormRow): string {
  // Spreading a false, zero or undefined value adds nothing, so a plain row prints as "Case No. 1"
  // and a bold one as {"text":"Case No. 1","bold":true}.
  const marks = { ...(bold && { bold }), ...(indentIn && { indentIn }) };
  return JSON.stringify(Object.keys(marks).length > 0 ? { text, ...marks } : text);
}

/** Where a court paper, given as its paragraphs, departs from the form. */
export function checkAgainstFilingForm(units: readonly string[], form: FilingForm): FormFinding[] {
  // The helpers below compare against lower-case text with single spaces and straight quotes, so
  // the paper is normalized once here, before any of them runs.
  const lines = units.map(norm);
  const findings = captionFindings(lines.slice(0, HEAD_UNITS), form);
  if (isOrder(lines)) return findings; // signed by the judge, served by nobody

  // The signing date differs from paper to paper, so a line such as "Dated: June 3, 2026" is not
  // demanded.
  const signature = linesToKeep(form.signatureLines, lines).filter((line) => !isDated(norm(line)));
  // A sworn paper skips the signature check but still goes through the certificate check below.
  // The kind is read from the original paragraphs, not the normalized ones.
  const missing = isSworn(units) ? undefined : firstMissingInOrder(signature, lines);
  if (missing !== undefined) {
    findings.push({
      part: "signature",
      message: `The signature block does not follow this matter's confirmed form: the line "${missing}" is missing or out of order. Print the block as the firm filed it.`,
    });
  }
  const wanted = form.certificateText ?? "";
  // A paper without this heading yields no certificate finding, and neither does one whose heading
  // has no text after it.
  const heading = lines.findIndex((line) => line.startsWith("certificate of service"));
  const sentence = heading < 0 ? undefined : lines.slice(heading + 1).find(Boolean);
  // A form without a certificate has an empty opening, which turns the comparison off.
  if (opening(wanted) && sentence && opening(sentence) !== opening(wanted)) {
    // Taken from the original text rather than the normalized opening, so the message shows the
    // firm's own capitals and punctuation.
    const words = wanted.trim().split(/\s+/).slice(0, CERTIFICATE_WORDS).join(" ");
    findings.push({
      part: "certificate",
      message: `The certificate of service does not follow this matter's confirmed form: it should open "${words}…", in the firm's own wording.`,
    });
  }
  return findings;
}

function captionFindings(head: readonly string[], form: FilingForm): FormFinding[] {
  const sides = { "party side": form.captionLeft, "case-number side": sharedRows(form.captionRight) };
  for (const [side, rows] of Object.entries(sides)) {
    const wanted = rows.map(({ text }) => text);
    // Each side is searched from the top again, so it does not matter how the two columns
    // interleave in the paper's paragraphs.
    const missing = firstMissingInOrder(wanted, head);
    if (missing === undefined) continue;
    const message = `The caption does not follow this matter's confirmed form: its ${side} should read "${missing}" where the filed paper does, line for line.`;
    // Returns at the first side that departs, so a paper gets at most one caption finding, and the
    // party side is named first.
    return [{ part: "caption", message }];
  }
  return [];
}

/** `haystack` is normalized already. A wanted line has to be a whole one there, after the one before it. */
export function firstMissingInOrder(wanted: readonly string[], haystack: readonly string[]): string | undefined {
  // The earliest place where the next wanted line may stand.
  let from = 0;
  for (const line of wanted) {
    const key = norm(line);
    if (key === "") continue;
    // The closing of a signature block may share its line with the date.
    const at = haystack.findIndex(
      (unit, place) => place >= from && (unit === key || (isDated(unit) && unit.endsWith(` ${key}`))),
    );
    // Returns the line as the form has it, not its normalized key, because it is quoted in the
    // message.
    if (at < 0) return line;
    // Moving past the match enforces the order and makes a line that is wanted twice appear twice.
    // Wanted "A", "B" against "b", "a": "A" is found at 1, the search goes on from 2, and "B" is
    // reported.
    from = at + 1;
  }
  return undefined;
}

/** Another lawyer of the firm signs with a name, a number and an address of their own. */
function linesToKeep(filed: readonly string[], paper: readonly string[]): readonly string[] {
  const former = signerOf(filed.map(norm));
  const signer = signerOf(paper);
  // The filed block is demanded whole unless another person is clearly named. A bracketed
  // placeholder such as "[ATTORNEY NAME]" names nobody, so the former signer's lines stay
  // required.
  if (!former || !signer || signer.startsWith("[") || signer === former) return filed;
  // With "/s/ E. Whitcombe" on file and "Daniel Okafor" under the paper's signing line, the old
  // signature line goes, as would a bar number, an e-mail address or a phone number, and "Counsel
  // for Plaintiff" is still required.
  return filed.filter((line) => !norm(line).includes(former) && !SIGNERS_OWN.test(line) && !SIGNED_AT.test(norm(line)));
}

const SIGNED_AT = /^(?:\/s\/|_{5,})/;
/**
 * Needs a digit after the word "bar", an @ sign, or ten digits grouped like (555) 555-0100. It
 * runs on the original line and therefore ignores case.
 */
const SIGNERS_OWN = /\bbar\b.*\d|@|\d{3}\W{1,2}\d{3}\W\d{4}/i;

/** The name behind "/s/", or below the line to sign on. `lines` are normalized already. */
function signerOf(lines: readonly string[]): string | undefined {
  const at = lines.findIndex((line) => SIGNED_AT.test(line));
  if (at < 0) return undefined;
  // "/s/ e. whitcombe" gives the name behind the mark. A bare line of underscores leaves nothing,
  // so the next line that isn't empty is taken.
  return lines[at]?.replace(SIGNED_AT, "").trim() || lines.slice(at + 1).find(Boolean);
}

/** "By:" before a signature is no line of its own. */
const norm = (text: string) =>
  text
    .replace(/[‘’]/g, "'")
    .replace(/[“”]/g, '"')
    .replace(/\s+/g, " ")
    .trim()
    .toLowerCase()
    .replace(/^by: ?(?=\/s\/|_{5})/, "");

/**
 * Expects normalized text and is tied to the start of the line: "[proposed] order on motion"
 * matches, "motion for an order" does not.
 */
const ORDER_TITLE =
  /^[[(]?\s*(?:proposed[\])]?\s*)?(?:(?:agreed|final|amended|corrected)\s+)*(?:order|judgment|decree)\b/;

/**
 * The title counts only near the top, but the phrase "done and ordered" counts anywhere, since it
 * stands at the end of an order.
 */
const isOrder = (lines: readonly string[]) =>
  lines.slice(0, HEAD_UNITS).some((line) => ORDER_TITLE.test(line)) ||
  lines.some((line) => line.includes("done and ordered"));

/** Whoever declares, signs: counsel can't swear to what a client knows. */
function isSworn(units: readonly string[]): boolean {
  // Copied because the parameter is read-only here; the name is left empty, so the kind has to
  // come from the paragraphs.
  const { kind } = parseFiling({ name: "", paragraphs: [...units] });
  return kind === "declaration" || kind === "verification";
}

const MONTH = /\b(?:january|february|march|april|may|june|july|august|september|october|november|december)\b/;
/**
 * A colon after "date" or "dated" is enough. Without it a month must be there too, so "this 3rd
 * day of june" is a date and "this agreement" is not.
 */
const isDated = (line: string) => /^dated?:/.test(line) || (/^(?:dated?|this)\b/.test(line) && MONTH.test(line));

const opening = (text: string) =>
  norm(text)
    .replace(/[^a-z0-9\s]/g, "")
    .split(" ")
    .filter(Boolean)
    .slice(0, CERTIFICATE_WORDS)
    .join(" ");

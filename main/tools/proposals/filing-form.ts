/** The form in which a firm files its papers in one case: how the assistant is told of it, and how a paper is compared. */

export type CaptionRow = { text: string; bold?: boolean; indentIn?: number };

export type FilingForm = {
  /** The parties' column; `captionRight` holds the case-number column, level with it by index. */
  captionLeft: CaptionRow[];
  captionRight: CaptionRow[];
  /**
   * Goes into the prompt only; the comparison below looks at captions, signature lines and the
   * certificate.
   */
  footerTitle?: boolean;
  /**
   * Their order counts. An empty string is a blank line: the prompt shows it, the comparison skips
   * it.
   */
  signatureLines: string[];
  /**
   * Zero is told to the assistant, undefined is not. In a caption row, by contrast, zero is left
   * out like undefined.
   */
  signatureIndentIn?: number;
  certificateText?: string;
};

/**
 * A check gives at most one for each part, naming the first line that fails, so mending it can
 * bring up the next.
 */
export type FormFinding = { part: "caption" | "signature" | "certificate"; message: string };

/**
 * How many paragraphs from the top may hold the caption or an order's title. Blank ones count too.
 */
const HEAD_UNITS = 60;
/**
 * The certificate is compared by this many words, because title, recipients and date change with
 * each paper.
 */
const OPENING_WORDS = 8;

export function filingFormPromptBlock(form: FilingForm, sourceTitle: string): string {
  const { captionLeft, captionRight, footerTitle, signatureLines, signatureIndentIn, certificateText } = form;
  const rows = (side: CaptionRow[]) => `[${side.map(rowAsJson).join(", ")}]`;
  return [
    "## THIS MATTER'S FILING FORM (confirmed by the attorney)",
    `The attorney confirmed that court papers in this matter follow "${sourceTitle}", a paper this firm filed in the case. Use this form as written on every court paper here; do not re-read the filed paper for its form, and do not call proposeFilingForm unless a LATER filed paper of the firm's is in a different form. The court's rules still win where they conflict; say so when they do.`,
    `Caption rows, left (party side): ${rows(captionLeft)}`,
    `Caption rows, right (case-number side, level with the left by index): ${rows(captionRight)}`,
    "The closing rule under the caption is drawn by the script; never a row.",
    footerTitle
      ? `Footer: the paper's title above the page number ("footerTitle": true).`
      : "Footer: the page number only.",
    `Signature block, in this order${signatureIndentIn === undefined ? "" : ` (indentIn ${signatureIndentIn})`}:`,
    ...signatureLines.map((line) => `  ${line || "(blank line)"}`),
    certificateText
      ? `Certificate of service, in the firm's wording (write the current paper's title, recipients and date into it): ${certificateText}`
      : "Certificate of service: none was on the filed paper; follow the skill.",
    "Every court paper is compared with this form before delivery.",
  ].join("\n");
}

/**
 * A plain row becomes a bare string, `"v."`; a styled one an object, `{"text":"v.","indentIn":1}`.
 * False and zero are dropped.
 */
function rowAsJson({ text, bold, indentIn }: CaptionRow): string {
  return JSON.stringify(bold || indentIn ? { text, ...(bold && { bold }), ...(indentIn && { indentIn }) } : text);
}

/** Compares a paper, given as its paragraphs in order, with the confirmed form. */
export function checkAgainstFilingForm(units: readonly string[], form: FilingForm): FormFinding[] {
  // `firstMissingInOrder` normalizes the wanted lines but not the paper, so this has to come
  // first. The patterns for titles and headings also expect lower case.
  const paper = units.map(normalize);
  const head = paper.slice(0, HEAD_UNITS);
  const caption = captionFinding(head, form);
  const findings: FormFinding[] = caption ? [caption] : [];
  // A judge signs an order, and nobody certifies its service.
  if (isOrder(paper)) return findings;

  // The search covers the whole paper, since the block stands near its end. Date lines are taken
  // out first: the filed paper's date would never match a new one.
  const missing = firstMissingInOrder(
    form.signatureLines.filter((line) => !isDated(line)),
    paper,
  );
  if (missing !== undefined) {
    findings.push({
      part: "signature",
      message: `The signature block does not follow this matter's confirmed form: the line "${missing}" is missing or out of order. Print the block as the firm filed it.`,
    });
  }
  // Empty when the form has no certificate, and then nothing is compared.
  const wanted = openingOf(form.certificateText ?? "");
  const heading = paper.findIndex((unit) => unit.startsWith("certificate of service"));
  // Blank paragraphs have become "" and are passed over. Without a heading, or with nothing after
  // it, this is undefined and gives no finding.
  const sentence = heading === -1 ? undefined : paper.slice(heading + 1).find(Boolean);
  if (wanted && sentence && openingOf(sentence) !== wanted) {
    // Taken afresh from the form, because `wanted` has lost its capitals and punctuation and the
    // message should quote the firm's wording.
    const opening = (form.certificateText ?? "").trim().split(/\s+/).slice(0, OPENING_WORDS).join(" ");
    findings.push({
      part: "certificate",
      message: `The certificate of service does not follow this matter's confirmed form: it should open "${opening}…", in the firm's own wording.`,
    });
  }
  return findings;
}

function captionFinding(head: string[], { captionLeft, captionRight }: FilingForm): FormFinding | undefined {
  const sides = [
    ["party side", captionLeft],
    ["case-number side", captionRight],
  ] as const;
  // Each side is searched from the top by itself, so it doesn't matter how the paper's paragraphs
  // interleave the two columns. A fault on the left hides one on the right until it is mended.
  for (const [side, rows] of sides) {
    const missing = firstMissingInOrder(
      rows.map(({ text }) => text),
      head,
    );
    if (missing === undefined) continue;
    return {
      part: "caption",
      message: `The caption does not follow this matter's confirmed form: its ${side} should read "${missing}" where the filed paper does, line for line.`,
    };
  }
  return undefined;
}

/** The first wanted line that no paragraph after the one before it equals; blank lines are never wanted. */
export function firstMissingInOrder(wanted: readonly string[], paper: readonly string[]): string | undefined {
  let position = 0;
  for (const line of wanted) {
    const text = normalize(line);
    if (text === "") continue;
    const found = paper.indexOf(text, position);
    if (found === -1) return line;
    // Other paragraphs may stand between, but none serves twice: if "v." matches at index 2, the
    // next line is sought from 3, and a line wanted twice must be there twice.
    position = found + 1;
  }
  return undefined;
}

/**
 * Word's curly quotes and non-breaking spaces must not count as differences: " Plaintiff’s
 * Counsel" becomes "plaintiff's counsel".
 */
function normalize(text: string): string {
  return text.replace(/[‘’]/g, "'").replace(/[“”]/g, '"').replace(/\s+/g, " ").trim().toLowerCase();
}

/**
 * Expects normalized text, as it has no flag for case. It takes "[proposed] order" and "agreed
 * final judgment", but not "motion for an order", which doesn't begin so.
 */
const ORDER_TITLE =
  /^\s*(?:[[(]?\s*proposed\s*[\])]?\s*)?(?:(?:agreed|final|amended|corrected)\s+)*(?:order|judgment|decree)\b/;

/**
 * The title counts near the top only, where a later mention can't be mistaken for it; the closing
 * formula counts anywhere.
 */
function isOrder(paper: string[]): boolean {
  return (
    paper.slice(0, HEAD_UNITS).some((unit) => ORDER_TITLE.test(unit)) ||
    paper.some((unit) => unit.includes("done and ordered"))
  );
}

const MONTH = /\b(?:january|february|march|april|may|june|july|august|september|october|november|december)\b/i;

/**
 * Gets the form's line as written, hence the patterns that ignore case. "Dated:" is enough by
 * itself; "Dated this 3rd day of May" needs its month, so that a line merely beginning with "This"
 * is still compared.
 */
function isDated(line: string): boolean {
  const text = line.trim();
  return /^dated?:/i.test(text) || (/^(?:dated?|this)\b/i.test(text) && MONTH.test(text));
}

function openingOf(text: string): string {
  const words = normalize(text)
    .replace(/[^a-z0-9\s]/g, "")
    .split(" ");
  return words.filter(Boolean).slice(0, OPENING_WORDS).join(" ");
}

/** What the names of a firm's case folders say: whose case it is, what it is called, and which folders hold cases. */

/** Words that make a folder one of a case's drawers rather than a case. */
const CATEGORY_WORDS = new Set(
  (
    "pleadings pleading filings filing court discovery medical medicals meds records correspondence letters emails " +
    "insurance photos pictures images billing bills invoices evidence exhibits experts expert depositions depos " +
    "transcripts research memos notes intake demand claims contracts contract wage will misc miscellaneous drafts " +
    "produced documents"
  ).split(" "),
);

export type Layout = "flat" | "nested";

const wordsOf = (text: string): string[] =>
  text
    .toLowerCase()
    .replace(/[^\p{L}\p{M}\p{N}\s]/gu, " ")
    .split(/\s+/)
    .filter(Boolean);

/** Disks of different makers write an "ü" in different ways. */
const cleanName = (folderName: string): string => folderName.normalize("NFC").trim();

/** Firms number their folders; a matter's name starts behind that. */
export function withoutNumbers(folderName: string): string {
  const whole = cleanName(folderName);
  let name = whole;
  for (let pass = 0; pass < 3; pass++) name = name.replace(/^\d{2,6}[-_. ]+\s*/, "").trim();
  return name || whole;
}

const COPY_MARK = /^copy of\s+|[\s_]+(?:-\s*)?\(?(?:old|copy|backup)\)?(?:[\s_]*\(?\d+\)?)?$/i;

/** The name that a folder was copied from: "Smith, John" for "Smith, John OLD 2" and "Smith, John - Copy (3)". */
export function withoutCopyMark(name: string): string {
  const plain = name.replace(COPY_MARK, "").trim();
  return plain === name || plain === "" ? name : withoutCopyMark(plain);
}

export function parseCaseFolder(folderName: string): { clientGuess: string; matterName: string } {
  const matterName = withoutNumbers(folderName);
  const versus = /^(.+?)\s+vs?\.\s+\S/i.exec(matterName)?.[1];
  const [first = "", ...rest] = matterName.split(/\s+[-–—]\s+/);
  const beforeDash = rest.length > 0 && first.trim().length >= 3 ? first : undefined;
  return { clientGuess: (versus ?? beforeDash ?? matterName).trim(), matterName };
}

/** The name of a case in its client's folder, with the client's name unless it is in there already. */
export function nestedMatterName(clientFolder: string, caseFolder: string): string {
  const client = cleanName(clientFolder);
  const name = withoutNumbers(caseFolder);
  const inSmall = name.toLowerCase();
  if (wordsOf(client).some((word) => word.length > 2 && inSmall.includes(word))) return name;
  if (/^vs?\.?\s/i.test(name)) return `${client} ${name}`;
  return `${client.split(",")[0]?.trim() || client} - ${name}`;
}

export const looksLikeCategoryFolder = (folderName: string): boolean =>
  wordsOf(folderName).some((word) => CATEGORY_WORDS.has(word));

/** Whether the top folders are clients or cases: each that holds folders has a vote. */
export function detectLayout(folders: readonly { subdirNames: readonly string[] }[]): Layout {
  let lead = 0;
  for (const { subdirNames } of folders) {
    if (subdirNames.length === 0) continue;
    const drawers = subdirNames.filter(looksLikeCategoryFolder).length;
    lead += drawers * 2 >= subdirNames.length ? -1 : 1;
  }
  return lead > 0 ? "nested" : "flat";
}

const COMPANY_SUFFIX =
  /^(?:inc|incorporated|corp|corporation|co|company|llc|llp|lllp|lp|pllc|pc|pa|plc|ltd|limited|gmbh|ag|na)$/;

/** The same for "Smith, John" and "john smith": two clients with one key are one client. */
export function clientKeyOf(name: string): string {
  const plain = name.normalize("NFC").toLowerCase();
  const pieces = plain
    .replace(/[^\p{L}\p{M}\p{N},\s]/gu, "")
    .split(",")
    .map((piece) => piece.trim())
    .filter(Boolean);
  const [family, given] = pieces;
  const isTurned = pieces.length === 2 && given !== undefined && !COMPANY_SUFFIX.test(given);
  const key = (isTurned ? [given, family] : pieces).join(" ").split(/\s+/).join(" ");
  return key || plain.trim();
}

/** "calloway farms" for "calloway farms inc": folders seldom say what kind of company it is. */
export function withoutForm(clientKey: string): string {
  const words = clientKey.split(" ");
  while (words.length > 1 && COMPANY_SUFFIX.test(words.at(-1) ?? "")) words.pop();
  return words.join(" ");
}

export const sameMatterName = (a: string, b: string): boolean => norm(a) === norm(b);
const norm = (name: string) => name.normalize("NFC").trim().toLowerCase().replace(/\s+/g, " ");

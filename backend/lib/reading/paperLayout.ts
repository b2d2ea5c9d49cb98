/** Finds a paper's headings, and the caption of a court's paper, in text that has lost its look. */

/** What stands by itself in a line: captions have two columns, and the paper of some courts numbers its lines. */
export function piecesOf(text: string): string[] {
  return text
    .split(/\r?\n/)
    .flatMap((line) =>
      line.replace(/^\s*\d{1,2}(?:\s{2,}|\t|$)/, "").split(/\t|\s{3,}|\s+[)|§}]+(?=\s|$)|^[)|§}:]+(?=\s|$)/),
    )
    .map((piece) =>
      piece
        .replace(/\s+/g, " ")
        .replace(/^[\s)|§}:.]+/, "")
        .trim(),
    )
    .filter((piece) => /[a-z]{2}|^v\.?$/i.test(piece));
}

const wordsIn = (piece: string) => piece.match(/[\p{L}\d'’&.-]+/gu) ?? [];
const SMALL = /^(?:a|an|and|as|at|by|de|for|from|in|of|on|or|re|the|to|v|vs|with|und|\d.*)\.?$/i;

export function isHeading(piece: string): boolean {
  const words = wordsIn(piece);
  if (words.length > 30) return false;
  const letters = piece.replace(/[^\p{L}]/gu, "");
  const capitals = letters.replace(/[^\p{Lu}]/gu, "");
  if (capitals.length >= letters.length * 0.75) return true;
  const isTitled = words.every((word) => SMALL.test(word) || /^['’]?\p{Lu}/u.test(word));
  return words.length <= 14 && !/[.;,]$/.test(piece) && (isTitled || words.length <= 4);
}

export const isSentence = (piece: string): boolean => !isHeading(piece) && wordsIn(piece).length >= 8;

const ROLES =
  "plaintiff|defendant|petitioner|respondent|appellant|appellee|claimant|debtor|movant|intervenor|relator|counter-?claimant|cross-?(?:complainant|defendant)|deceased|decedent|conservatee|a minor";
const ROLE = new RegExp(`(?:^|[\\s,(/-])(?:${ROLES})(?:s|\\(s\\))?\\)?[\\s,.;:/]*$`, "i");
/** Titles end so as well: "Interrogatories to Defendant". */
const ABOUT_ROLE = new RegExp(`['’]s?\\s|\\b(?:to|by|of|for|against|from|on) (?:the |all )?(?:${ROLES})`, "i");
/** Forms have the role first: "PLAINTIFF/PETITIONER: Lucia Ruiz". */
const ROLE_FIRST = new RegExp(`^(?:(?:${ROLES})s?(?:\\(s\\))?/?)+:`, "i");
const INLINE_ROLE = new RegExp(`, (?:${ROLES})s?,? v(?:s)?\\. `, "i");
const OF_COUNSEL = /\b(?:attorneys?|counsel|solicitors?|lawyers?) for\b/i;
/** The name of one: titles only speak of it, such as "Order of Court" or "Motion for Leave of Court". */
const COURT =
  /(?<!\bof (?:the |this )?)\b(?:court|tribunal|court of appeals?|board of (?:immigration|patent|contract)[\w ]*|labor relations board|american arbitration association|jams)\b/i;
const MATTER =
  /^(?:in re\b|in the (?:matter|interest|marriage|estate) of\b|(?:the )?(?:estate|marriage|guardianship|conservatorship) of\b|ex parte\b|in the matter between\b)/i;
const VERSUS = /(?:^|\s)(?:v|vs|versus|against|-against-|- against -)\.?(?:\s|$)/i;
/** Beside a caption stand other facts of the case. */
const OF_CASE =
  /\b(?:(?:complaint|action|petition|case) filed|trial date|(?:case|docket|index|cause|file) no|civil action no|judge|judicial officer|dept|department|hearing date|date|time|place|courtroom|reservation id)\b[.:]|^motion (?:date|seq|cal)|^\W*(?:filed (?:concurrently|herewith|with|under seal)|(?:submitted|lodged) |hon\.|the honorable|assigned (?:to|for)|jury trial|demand for jury|unlimited|limited|oral argument)\b/i;

/** The headings that follow the parties' names, and those that stand among them; nothing when it is no court's paper. */
export function findCaption(pieces: readonly string[]): { after: string[]; beside: string[] } | undefined {
  const prose = pieces.findIndex((piece) => isSentence(piece) && !INLINE_ROLE.test(piece) && !OF_COUNSEL.test(piece));
  const head = prose === -1 ? pieces : pieces.slice(0, prose);
  const isRole = (piece: string) =>
    (ROLE.test(piece) || ROLE_FIRST.test(piece) || INLINE_ROLE.test(piece)) && !OF_COUNSEL.test(piece);
  const isParty = (piece: string) => isRole(piece) && !ABOUT_ROLE.test(piece);
  const lastRole = head.findLastIndex(isParty);
  const matter = head.findIndex((piece) => MATTER.test(piece));
  const isVersus = (piece: string) => VERSUS.test(piece) && piece.length < 200 && !/^re\b/i.test(piece);
  const versus = head.findIndex(isVersus);
  const hasCourt = head.some((piece) => COURT.test(piece) && isHeading(piece));
  // An excerpt may have lost the name of its court, but not both parties.
  if (!(hasCourt ? lastRole !== -1 || matter !== -1 || versus !== -1 : lastRole !== -1 && versus !== -1))
    return undefined;
  const end = Math.max(lastRole, matter, versus);
  const start = Math.max(
    0,
    head.findIndex((piece) => isParty(piece) || MATTER.test(piece) || VERSUS.test(piece)),
  );
  const titles = (from: number, to: number) =>
    head.slice(from, to).filter((piece, place) => {
      const next = head[from + place + 1] ?? "";
      // The names of parties may well hold a "motion" or an "order".
      const isName = from + place < end && (/,$/.test(piece) || isParty(next) || VERSUS.test(piece));
      return isHeading(piece) && !isName && !isParty(piece) && !OF_CASE.test(piece) && !COURT.test(piece.slice(0, 40));
    });
  return { after: titles(end + 1, head.length), beside: titles(start, end) };
}

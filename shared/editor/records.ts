/** What the court blocks of a paper hold. Their texts carry the markup of `inline-runs`. */

export type CaptionLine = { text: string; indentIn?: number; bold?: boolean };
export type CaptionParty = { names: string[]; label: string };
export type CaptionRecord = {
  court: string[];
  layout?: string;
  terminator?: string;
  /** The caption as the firm has filed it, row by row; without it the caption is laid out from the parties. */
  rows?: { left: CaptionLine[]; right: CaptionLine[] };
  heading?: string;
  first?: CaptionParty;
  second?: CaptionParty;
  connector?: string;
  caseLines?: string[];
  partiesBelowCaseLines?: boolean;
};

export type SignatureRecord = {
  kind?: string;
  lines: string[];
  esign?: boolean;
  esignName?: string;
  indentIn?: number;
  closing?: string;
  dateLine?: string;
  dateLinePosition?: string;
  linesAbove?: string[];
  attestation?: string[];
  jurat?: { text: string[]; lines?: string[] };
  copiesTo?: string[];
};

export type ServiceRecipient = { lines: string[] };
export type CertificateRecord = {
  heading?: string;
  text?: string;
  served?: string[];
  serviceList?: ServiceRecipient[];
  serviceListStyle?: string;
  signature?: SignatureRecord;
};

/** The builder also takes a recipient's lines alone, and so papers are drafted. */
export function withRecipients(certificate: CertificateRecord): CertificateRecord {
  const list: unknown = certificate.serviceList;
  if (!Array.isArray(list)) return certificate;
  const recipients = list.map((each) => (typeof each === "string" ? [each] : each));
  return { ...certificate, serviceList: recipients.map((each) => (Array.isArray(each) ? { lines: each } : each)) };
}

export type WhereforeRecord = { lead?: string; items: string[]; style?: string };

export type FieldItem = { label: string; value?: string; full?: boolean };
export type AuthorityItem = { cite: string; quote: string };

const isBlankLine = (line: CaptionLine | undefined) =>
  !line || (line.text === "" && line.indentIn === undefined && line.bold === undefined);

const EMPTY: CaptionLine = { text: "" };

/** Left and right column side by side, as many rows as the longer one has. */
export function captionGrid({
  left,
  right,
}: NonNullable<CaptionRecord["rows"]>): Record<"left" | "right", CaptionLine>[] {
  const length = Math.max(left.length, right.length);
  return Array.from({ length }, (_, row) => ({ left: left[row] ?? EMPTY, right: right[row] ?? EMPTY }));
}

export function trimCaption(record: CaptionRecord): CaptionRecord {
  const { rows } = record;
  const hasRows = Array.isArray(rows?.left) && Array.isArray(rows.right);
  return hasRows ? { ...record, rows: trimCaptionRows(rows) } : record;
}

/** Without the blank cells that inserting rows has left in the right column. The number of rows stays. */
export function trimCaptionRows(rows: NonNullable<CaptionRecord["rows"]>): NonNullable<CaptionRecord["rows"]> {
  const count = captionGrid(rows).length;
  const [left, right] = [rows.left, rows.right].map((lines) => {
    const last = lines.findLastIndex((line) => !isBlankLine(line));
    return lines.slice(0, last + 1);
  }) as [CaptionLine[], CaptionLine[]];
  while (Math.max(left.length, right.length) < count) left.push({ text: "" });
  return { left, right };
}

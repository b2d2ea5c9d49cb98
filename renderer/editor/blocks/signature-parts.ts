/** The lines of a signature block, from the attestation down to those who get copies. */
import type { SignatureRecord } from "../../../shared/editor/records";
import type { FieldProps } from "./field";
import type { Path } from "./paths";
import { isTexts } from "./paths";

/**
 * Also the indent headParts assumes when the record has none; being above 0, it puts date and
 * closing on one line.
 */
export const SIGNATURE_INDENT_IN = 3.25;
const JURAT_LINES = ["Notary Public"];
const RULE = "_".repeat(32);

/**
 * A field is either one text directly on the record or an item of a list. The dot in a list name
 * is a path separator that signatureFieldProps splits on.
 */
type PartField =
  | { key: "dateLine" | "closing" | "esignName" }
  | { list: "attestation" | "linesAbove" | "lines" | "jurat.text" | "jurat.lines" | "copiesTo"; index: number };

/**
 * A part says where its words are stored, through fields, and does not copy them, apart from fixed
 * text and the fallback.
 */
export type SignaturePart = {
  role: "attestation" | "head" | "above" | "rule" | "line" | "date" | "jurat" | "copies-lead" | "copies";
  /** Shown by a part without fields. */
  text?: string;
  /** Space above it, in font sizes. */
  beforeSizes: number;
  atMargin?: boolean;
  indentIn?: number;
  firstLine?: boolean;
  courtAlign?: boolean;
  spacing: "body" | "signature" | "serviceList";
  chain: 0 | 1;
  fields: PartField[];
  prefix?: string;
  /**
   * Set on the rule of an electronic signature, where the first of the signature lines serves as
   * the name.
   */
  fallback?: string;
};

/**
 * An absent list makes no parts, just like an empty one.
 */
const items = (
  list: string[] | undefined,
  make: (index: number) => Partial<SignaturePart> & Pick<SignaturePart, "role">,
) => (list ?? []).map((_, index) => part(make(index)));

/**
 * The given values are spread last and so win over these defaults.
 */
const part = (given: Partial<SignaturePart> & Pick<SignaturePart, "role">): SignaturePart => ({
  beforeSizes: 0,
  spacing: "signature",
  chain: 0,
  fields: [],
  ...given,
});

/**
 * The order of the array is the order on paper. The record should have passed isSignature first,
 * since lines[0] is read when esign is set.
 */
export function signatureParts(record: SignatureRecord): SignaturePart[] {
  const { kind, lines, linesAbove, esign, dateLine, dateLinePosition = "above", jurat, copiesTo = [] } = record;
  const isFiler = kind === "filer";
  // This space goes above the first line of linesAbove if there is one. The rule then gets 0 with
  // esign but the same space again without it: a filer with one line above has 2 and 0, or 2 and
  // 2.
  const room = isFiler ? 2 : 3;
  const hasLinesAbove = (linesAbove ?? []).length > 0;
  const field = (list: Extract<PartField, { list: string }>["list"], index: number) => [{ list, index }];
  return [
    ...items(record.attestation, (index) => ({
      role: "attestation",
      atMargin: true,
      firstLine: true,
      courtAlign: true,
      spacing: "body",
      fields: field("attestation", index),
    })),
    ...(isFiler ? headParts(record) : []),
    ...items(linesAbove, (index) => ({
      role: "above",
      beforeSizes: index === 0 ? room : 0,
      fields: field("linesAbove", index),
    })),
    part({
      role: "rule",
      beforeSizes: hasLinesAbove && esign ? 0 : room,
      ...(esign ? { prefix: "/s/ ", fallback: lines[0], fields: [{ key: "esignName" }] } : { text: RULE }),
    }),
    ...items(lines, (index) => ({ role: "line", fields: field("lines", index) })),
    ...(isFiler && dateLine !== undefined && dateLinePosition === "below"
      ? [part({ role: "date", beforeSizes: 1, fields: [{ key: "dateLine" }] })]
      : []),
    ...(jurat ? juratParts(jurat) : []),
    ...(copiesTo.length > 0
      ? [part({ role: "copies-lead", text: "Copies furnished to:", beforeSizes: 2, atMargin: true, ...COPIES })]
      : []),
    ...items(copiesTo, (index) => ({ role: "copies", indentIn: 0.5, ...COPIES, fields: field("copiesTo", index) })),
  ];
}

/**
 * Without "as const" the values would widen to string and number and no longer fit SignaturePart.
 */
const COPIES = { spacing: "serviceList", chain: 1 } as const;

/** Date and closing share a line, unless the signature stands at the margin. */
function headParts({ dateLine, dateLinePosition = "above", closing, indentIn = SIGNATURE_INDENT_IN }: SignatureRecord) {
  // This must stay the counterpart of the "below" test in signatureParts, or the date would show
  // twice or not at all. An empty string still counts as a date line.
  const hasDate = dateLine !== undefined && dateLinePosition === "above";
  const fields: PartField[] = [
    ...(hasDate ? [{ key: "dateLine" as const }] : []),
    ...(closing === undefined ? [] : [{ key: "closing" as const }]),
  ];
  // With date and closing both present, an indent of 3.25 gives one line with two fields, while 0
  // gives two lines, the first with 2 sizes of space and the second with none. With no fields
  // there is no head line.
  const lines = indentIn <= 0 ? fields.map((field) => [field]) : fields.length > 0 ? [fields] : [];
  return lines.map((each, index) =>
    part({ role: "head", atMargin: true, beforeSizes: index === 0 ? 2 : 0, fields: each }),
  );
}

/**
 * Absent lines are shown as JURAT_LINES, the same list signatureFieldProps gives as fallback; the
 * two must agree so that the first edit writes down what was shown.
 */
function juratParts({ text, lines = JURAT_LINES }: NonNullable<SignatureRecord["jurat"]>): SignaturePart[] {
  return [
    ...items(text, (index) => ({
      role: "jurat",
      atMargin: true,
      courtAlign: true,
      beforeSizes: index === 0 ? 2 : 0,
      fields: [{ list: "jurat.text", index }],
    })),
    part({ role: "rule", text: RULE, beforeSizes: 3 }),
    ...items(lines, (index) => ({ role: "line", fields: [{ list: "jurat.lines", index }] })),
  ];
}

/**
 * Backspace in the last, empty item removes these lists from the record. The others keep one item,
 * as isSignature requires lines and jurat.text.
 */
const DROPPED_LISTS = ["attestation", "linesAbove", "copiesTo"];

export function signatureFieldProps(base: Path, field: PartField): Pick<FieldProps, "path" | "list" | "optional"> {
  // An optional text left empty is taken out of the record on blur, and its field goes with it.
  if ("key" in field) return { path: [...base, field.key], optional: true };
  // With an empty base, item 0 of "jurat.lines" gets the path jurat, lines, 0.
  const path = [...base, ...field.list.split(".")];
  const isJuratLine = field.list === "jurat.lines";
  return {
    path: [...path, field.index],
    list: {
      path,
      index: field.index,
      min: 1,
      ...(DROPPED_LISTS.includes(field.list) && { dropWhenEmpty: true }),
      ...(isJuratLine && { fallback: JURAT_LINES }),
    },
  };
}

const areAbsentOrTexts = (...values: unknown[]) => values.every((value) => value === undefined || isTexts(value));

/**
 * Null does not count as absent, and an empty list passes. A jurat must have its text, while its
 * lines may be missing.
 */
export const isSignature = (record: SignatureRecord): boolean =>
  isTexts(record.lines) &&
  areAbsentOrTexts(record.attestation, record.linesAbove, record.copiesTo, record.jurat?.lines) &&
  (record.jurat === undefined || isTexts(record.jurat?.text));

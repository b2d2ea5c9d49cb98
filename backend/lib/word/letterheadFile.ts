/** Takes a letterhead out of a Word file, with the placeholders in it. */
import { withoutOutsideLinks } from "../../../shared/documents/outside-links";
import { ACCEPTED, AS_PRINTED, readLines } from "../../../shared/word/paragraphs";
import type { Doc } from "../../_generated/dataModel";
import { readWordParts, type WordPart } from "./wordFile";

export const MAX_LETTERHEAD_BYTES = 10 * 1024 * 1024;
const MAX_EXEMPLAR_LENGTH = 20_000;

/** The placeholders that are filled in for each letter, and the key that the assistant knows them by. */
const TOKEN_KEYS: Record<string, string> = {
  "[Recipient Name]": "recipientName",
  "[Month D, YYYY]": "date",
  "[Matter Name]": "matterName",
  "[Case No. / File No.]": "caseNumber",
  "[Attorney Name]": "attorneyName",
  "[Client Name]": "clientName",
};

type Description = Pick<Doc<"letterheads">, "detectedTokens" | "validationWarnings" | "exemplarBodyText"> & {
  /** What its headers and footers say. */
  frameText: string;
};

export type StoredLetterhead = Description & { sizeBytes: number; contentHash: string };

/** `bytes`: the file without what it would load from elsewhere, when it has anything like that. */
export function openLetterhead(uploaded: ArrayBuffer): (Description & { bytes?: ArrayBuffer }) | { refused: string } {
  const parts = uploaded.byteLength <= MAX_LETTERHEAD_BYTES ? readWordParts(uploaded) : undefined;
  if (!parts) {
    return { refused: "This file can't be read as a Word document. Save it again in Word and upload it anew." };
  }
  const safe = withoutOutsideLinks(uploaded);
  if ("refused" in safe) return safe;
  const description = describeLetterhead(parts);
  if (safe.dropped === 0) return description;
  const dropped = "Links that load a template or picture from elsewhere were taken out of the file.";
  return { ...description, validationWarnings: [...description.validationWarnings, dropped], bytes: safe.bytes };
}

function describeLetterhead(parts: readonly WordPart[]): Description {
  const places = new Map<string, Set<string>>();
  for (const { name, xml } of parts) {
    const words = readLines(xml, AS_PRINTED)?.join("\n") ?? "";
    for (const [raw] of words.matchAll(/\[[^[\]\n]{2,60}\]/g)) {
      places.set(raw, (places.get(raw) ?? new Set()).add(name));
    }
  }
  const detectedTokens = [...places].map(([raw, names]) => {
    const locations = [...names];
    // A placeholder of the model letter's body is written anew with the letter, not filled in.
    const key = locations.some((name) => name !== "body") ? TOKEN_KEYS[raw] : undefined;
    return { raw, ...(key && { key }), locations };
  });
  const frame = parts.filter(({ name }) => name !== "body");
  const frameIsEmpty = frame.every(({ xml }) => !/<w:t[ >]|<w:drawing|<w:pict/.test(xml));
  const unknown = detectedTokens.filter(({ key, locations }) => !key && locations.some((name) => name !== "body"));
  const body = parts.find(({ name }) => name === "body");
  return {
    frameText: frame.flatMap(({ xml }) => readLines(xml, AS_PRINTED) ?? []).join("\n"),
    detectedTokens,
    validationWarnings: [
      ...(frameIsEmpty ? ["The file has no header or footer, so letters will carry no letterhead."] : []),
      ...unknown.map(({ raw }) => `${raw} is not a placeholder that is filled in. It will stand in letters as it is.`),
    ],
    exemplarBodyText: (readLines(body?.xml ?? "", ACCEPTED) ?? []).join("\n").trim().slice(0, MAX_EXEMPLAR_LENGTH),
  };
}

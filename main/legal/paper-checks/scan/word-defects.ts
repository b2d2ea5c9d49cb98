/** Faults of a Word file that show only when it is opened: dates that change each time, and missing pictures. */
import type { ReviewHit } from "../../../../bridge/records";
import { docxDanglingPictureCount, docxDateFields } from "../../word/docx-details";
import type { RenderDefect } from "../types";
import { MATCH_CAP } from "./placeholders";

/** From this many dated paragraphs on, the paper was made by copying a letter's dateline. */
const REPEATED_DATE_FIELD_MIN = 3;

export function dateFieldFindings(bytes: Uint8Array): { hits: ReviewHit[]; defect?: RenderDefect } {
  const { paragraphs, sampleInstruction: instruction = "DATE" } = docxDateFields(bytes) ?? { paragraphs: [] };
  if (paragraphs.length >= REPEATED_DATE_FIELD_MIN) {
    const detail = `A live date field (${instruction}) is stamped into ${paragraphs.length} paragraphs of the body — template paragraphs were copied instead of written fresh, so the document shows the date over and over.`;
    return { hits: [], defect: { code: "repeated_date_field", detail } };
  }
  return {
    hits: paragraphs.map((unit) => ({
      pattern: "live_date_field",
      match: instruction.slice(0, MATCH_CAP),
      unit,
      unitKind: "paragraph",
      snippet:
        "A live date field — the date changes every time the document is opened. Replace it with the letter's fixed date.",
    })),
  };
}

export function danglingPictureDefect(bytes: Uint8Array): RenderDefect | undefined {
  const count = docxDanglingPictureCount(bytes) ?? 0;
  if (count === 0) return undefined;
  const pictures = count === 1 ? "1 picture points" : `${count} pictures point`;
  return {
    code: "dangling_picture",
    detail: `${pictures} at an image the file doesn't contain — picture XML was copied from another document without its images, so Word shows them broken. Rebuild the document inserting each image with add_picture (or leave the pictures out).`,
  };
}

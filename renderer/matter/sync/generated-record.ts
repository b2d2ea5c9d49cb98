/**
 * What the firm records of a file that Tolvo wrote: its type, its sources, its chat, and what the checks found wrong.
 */

/** A generated file as the backend records it. */
import type { FunctionArgs } from "convex/server";
import type { api as backend } from "../../../backend/_generated/api";
import type { GeneratedFileEntry, ReviewFlags } from "../../../bridge/records";
import { fileExtension } from "../../../shared/content-types";
import { DOC_TYPES } from "../../../shared/documents/kind-by-filename";

/**
 * Taken from the arguments of the backend function, so a field that is added or renamed there
 * shows up here as a type error.
 */
export type GeneratedDocumentRecord = FunctionArgs<typeof backend.documents.createGenerated>;
const OWN_TYPES = ["pdf", "docx", "doc", "xlsx", "pptx"] as const;
const IMAGES = ["png", "jpg", "jpeg", "tif", "tiff"];

/**
 * What may be absent is spread in only when it holds something, so the record has no key for it at
 * all. A chat without a message id still gives its chat and its sources.
 */
export function generatedRecord(
  matterId: GeneratedDocumentRecord["matterId"],
  { fileName, relativePath, docType, reviewFlags, provenance, editorStructure, byPerson }: GeneratedFileEntry,
  stored: Pick<GeneratedDocumentRecord, "storageKey" | "sizeBytes" | "base">,
  now: number,
): GeneratedDocumentRecord {
  // An unlisted type finds nothing here and is left out, while the file is recorded all the same.
  const knownType = DOC_TYPES.find((type) => type === docType);
  return {
    matterId,
    ...stored,
    filename: fileName,
    fileType: fileTypeOf(fileName),
    sourcePath: relativePath,
    ...(byPerson && { byPerson }),
    ...(knownType && { docType: knownType }),
    ...(reviewFlags && { reviewFlags: storedFlags(reviewFlags, now) }),
    ...(provenance && {
      generatedFromChatId: provenance.chatId,
      ...(provenance.messageId && { generatedFromMessageId: provenance.messageId }),
      sourceDocumentIds: provenance.sourceDocumentIds,
    }),
    ...(editorStructure && { draftStructure: editorStructure }),
  };
}

/** For a lawyer's eyes: the checks' own words tell the assistant how to build the file anew. */
const DEFECTS: Record<string, string> = {
  repeated_date_field: "a date that changes when opened stands in many paragraphs",
  dangling_picture: "a picture is missing from the file",
  stand_in_record: "pages named as record were drawn by a program, not taken from their source",
  filing_set: "doesn't match the other papers filed with it",
};

/**
 * The defect of the rendering is stored as one more finding, in last place: two hits and a defect
 * give a count of 3.
 */
export function storedFlags(
  { scanned, citationsSwept, emptyBody, pendingPageLimit, hits: found, renderDefect }: ReviewFlags,
  scannedAt: number,
) {
  // A code such as dangling_picture becomes the pattern requirement_dangling_picture. One that
  // DEFECTS lacks still gets a general wording, and the detail is cut to 200 characters.
  const defect = renderDefect && {
    pattern: `requirement_${renderDefect.code}`,
    match: DEFECTS[renderDefect.code] ?? "may not look as intended",
    unit: 0,
    unitKind: "paragraph" as const,
    snippet: renderDefect.detail.slice(0, 200),
  };
  // A new array, because pushing the defect would change the hits of the caller's own flags.
  const hits = defect ? [...found, defect] : found;
  return {
    scanned,
    citationsSwept,
    count: hits.length,
    items: hits,
    scannedAt,
    ...(emptyBody && { emptyBody }),
    ...(pendingPageLimit && { pendingPageLimit }),
  };
}

/**
 * The own types keep their name, a tif or png becomes "image", and the rest, such as md, "other".
 */
function fileTypeOf(fileName: string): GeneratedDocumentRecord["fileType"] {
  const extension = fileExtension(fileName);
  return OWN_TYPES.find((type) => type === extension) ?? (IMAGES.includes(extension) ? "image" : "other");
}

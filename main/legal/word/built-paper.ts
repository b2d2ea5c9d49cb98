/** What a Word file of our builder says of itself, and whether somebody has changed it since. */
import { createHash } from "node:crypto";
import { errorCode } from "../../../shared/reports";
import { decodeXmlText, nextTag } from "../../../shared/xml";
import { reportCaught } from "../../shell/report";
import { openWordFile, type WordParts, withTexts } from "./docx-parts";

export const DOCUMENT = "word/document.xml";
const STRUCTURE_PART = "customXml/tolvoStructure.xml";

export type Payload = {
  v?: unknown;
  /** Digests of what the builder wrote: the letters, and the whole text with its look. */
  words?: unknown;
  body?: unknown;
  records?: unknown;
  spec?: { sections?: unknown; stationery?: unknown };
  court?: Record<string, unknown>;
};

/**
 * Whether somebody has changed a paper of our builder in Word since, if only its look: built anew, it would lose that. Word
 * leaves out what the paper says of itself.
 */
export function isChangedInWord(bytes: Uint8Array): boolean {
  const parts = openWordFile(bytes);
  const { body } = readPayload(parts) ?? { body: "" };
  return typeof body === "string" && body !== sha256(parts?.text(DOCUMENT) ?? "");
}

/** Keeps a paper that our own repair changes from passing for one that somebody has set in Word. */
export function withRepairs(bytes: Uint8Array, texts: ReadonlyMap<string, string>): Map<string, string> {
  const payload = readPayload(openWordFile(bytes));
  const document = texts.get(DOCUMENT);
  if (!payload?.body || document === undefined || isChangedInWord(bytes)) return new Map(texts);
  return new Map([...texts, structurePart({ ...payload, body: sha256(document) })]);
}

/** The same for a repair that has already written the whole file anew. */
export function asRepaired(before: Uint8Array, after: Uint8Array): Uint8Array {
  const document = openWordFile(after)?.text(DOCUMENT);
  if (document === undefined) return after;
  return withTexts(after, withRepairs(before, new Map([[DOCUMENT, document]]))) ?? after;
}

/** The model of a newly built paper, for a file that has its words, and beside them what somebody changed in Word. */
export function structureFor(built: Uint8Array, documentXml: string): [part: string, xml: string] | undefined {
  const payload = readPayload(openWordFile(built));
  return payload && structurePart({ ...payload, words: digestOf(documentXml), body: "changed" });
}

/**
 * The file as it may leave the firm. Its model has the whole text as it was built, and goes on having what somebody takes
 * out in Word before they send it to the other side. Word gives the part a name of its own.
 */
export function withoutModel(bytes: Uint8Array): Uint8Array {
  const parts = openWordFile(bytes);
  const names = parts?.names ?? [];
  // A signature covers every part.
  if (names.some((name) => name.startsWith("_xmlsignatures/"))) return bytes;
  const models = names.filter(
    (name) => /^customXml\/[^/]+\.xml$/.test(name) && parts?.text(name)?.includes("<tolvoStructure"),
  );
  return (models.length > 0 && withTexts(bytes, new Map(models.map((name) => [name, NO_MODEL])))) || bytes;
}

const NO_MODEL = "<tolvoStructure/>";

export const structurePart = (payload: Payload): [part: string, xml: string] => [
  STRUCTURE_PART,
  `<tolvoStructure>${Buffer.from(JSON.stringify(payload)).toString("base64")}</tolvoStructure>`,
];

export function lettersOf(documentXml: string): string {
  const texts = [...documentXml.matchAll(/<w:t(?: [^>]*)?>([^<]*)<\/w:t>/g)].map(([, text = ""]) => text);
  return decodeXmlText(texts.join("")).replace(/\s+/gu, "");
}

export const digestOf = (documentXml: string): string => sha256(lettersOf(documentXml));

const sha256 = (text: string) => createHash("sha256").update(text).digest("hex");

export function readPayload(parts: WordParts | undefined): Payload | undefined {
  const xml = parts?.text(STRUCTURE_PART) ?? "";
  let start = nextTag(xml, 0);
  while (start && !(start.name === "tolvoStructure" && start.kind === "open")) start = nextTag(xml, start.end);
  const end = start && nextTag(xml, start.end);
  if (end?.name !== "tolvoStructure" || end.kind !== "close") return undefined;
  const encoded = xml.slice(start?.end, end.start);
  if (!/^[A-Za-z0-9+/=\s]+$/.test(encoded)) return undefined;
  try {
    return JSON.parse(Buffer.from(encoded, "base64").toString("utf8")) as Payload;
  } catch (error) {
    reportCaught("deliverable-structure", error instanceof SyntaxError ? "unparseable" : errorCode(error));
    return undefined;
  }
}

/** The editor's own model of a paper, which the document builders embed in its Word file. */
import { createHash } from "node:crypto";
import type { EditorStructure } from "../../../bridge/records";
import { readPaper } from "../../../shared/editor/paper";
import { readStationery } from "../../../shared/editor/word-stationery";
import { wordToPaper } from "../../../shared/editor/word-to-paper";
import { errorCode } from "../../../shared/reports";
import { decodeXmlText, nextTag } from "../../../shared/xml";
import { reportCaught } from "../../shell/report";
import { openWordFile } from "./docx-parts";

const DOCUMENT = "word/document.xml";
const STRUCTURE_PART = "customXml/tolvoStructure.xml";
const EDITOR_STRUCTURE_MAX_CHARS = 600_000;

type Payload = {
  v?: unknown;
  /** Digests of what the builder wrote: the letters, and the whole text with its look. */
  words?: unknown;
  body?: unknown;
  records?: unknown;
  spec?: { sections?: unknown; stationery?: unknown };
  court?: Record<string, unknown>;
};

export function docxEditorStructure(bytes: Uint8Array): EditorStructure | undefined {
  const parts = openWordFile(bytes);
  const payload = readPayload(parts?.text(STRUCTURE_PART) ?? "");
  if (payload?.v !== 1 || !Array.isArray(payload.spec?.sections)) return undefined;
  if (parts && payload.spec.stationery) payload.spec.stationery = readStationery(parts.text);
  const spec = JSON.stringify(payload.spec);
  if (spec.length > EDITOR_STRUCTURE_MAX_CHARS) return undefined;
  const court = courtStyle(payload.court);
  return { spec, ...(court && { court }) };
}

/**
 * The same with the words that somebody has changed in Word since: the model still says the old ones, and whoever edited
 * it here would take the new ones back. Nothing when some of the new ones have no place in the editor.
 */
export function currentEditorStructure(bytes: Uint8Array): EditorStructure | undefined {
  const parts = openWordFile(bytes);
  const payload = readPayload(parts?.text(STRUCTURE_PART) ?? "");
  const structure = docxEditorStructure(bytes);
  const words = payload?.words;
  if (typeof words !== "string" || words === digestOf(parts?.text(DOCUMENT) ?? "")) return structure;
  const spec = structure && readPaper(structure.spec);
  const records = payload?.records;
  if (!spec || !Array.isArray(records)) return undefined;
  const read = wordToPaper(bytes.slice().buffer, { spec, records: records.map(String) });
  return read.ok ? { ...structure, spec: JSON.stringify(read.paper) } : undefined;
}

/** Whether somebody has changed the file in Word since it was built, if only its look: built anew, it would lose that. */
export function isChangedInWord(bytes: Uint8Array): boolean {
  const parts = openWordFile(bytes);
  const { body } = readPayload(parts?.text(STRUCTURE_PART) ?? "") ?? {};
  return typeof body === "string" && body !== sha256(parts?.text(DOCUMENT) ?? "");
}

/** The model of a newly built paper, for a file that has its words, and beside them what somebody changed in Word. */
export function structureFor(built: Uint8Array, documentXml: string): [part: string, xml: string] | undefined {
  const payload = readPayload(openWordFile(built)?.text(STRUCTURE_PART) ?? "");
  if (!payload) return undefined;
  const text = JSON.stringify({ ...payload, words: digestOf(documentXml), body: "changed" });
  return [STRUCTURE_PART, `<tolvoStructure>${Buffer.from(text).toString("base64")}</tolvoStructure>`];
}

function digestOf(documentXml: string): string {
  const texts = [...documentXml.matchAll(/<w:t(?: [^>]*)?>([^<]*)<\/w:t>/g)].map(([, text = ""]) => text);
  return sha256(decodeXmlText(texts.join("")).replace(/\s+/gu, ""));
}

const sha256 = (text: string) => createHash("sha256").update(text).digest("hex");

function readPayload(xml: string): Payload | undefined {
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

function courtStyle(court: Payload["court"]): EditorStructure["court"] {
  const { id, font, fontSizePt, lineSpacing, rule } = court ?? {};
  if (typeof id !== "string" || typeof font !== "string") return undefined;
  if (typeof fontSizePt !== "number" || typeof lineSpacing !== "number") return undefined;
  return { id, font, fontSizePt, lineSpacing, ...(typeof rule === "string" && { rule }) };
}

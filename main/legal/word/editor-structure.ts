/** The editor's own model of a paper, which the document builders embed in its Word file. */
import type { EditorStructure } from "../../../bridge/records";
import { readPaper } from "../../../shared/editor/paper";
import { readStationery } from "../../../shared/editor/word-stationery";
import { wordToPaper } from "../../../shared/editor/word-to-paper";
import {
  DOCUMENT,
  digestOf,
  isChangedInWord,
  lettersOf,
  type Payload,
  readPayload,
  structurePart,
} from "./built-paper";
import { openWordFile, withTexts } from "./docx-parts";

const EDITOR_STRUCTURE_MAX_CHARS = 600_000;

export function docxEditorStructure(bytes: Uint8Array): EditorStructure | undefined {
  const parts = openWordFile(bytes);
  const payload = readPayload(parts);
  if (payload?.v !== 1 || !Array.isArray(payload.spec?.sections)) return undefined;
  if (parts && payload.spec.stationery) payload.spec.stationery = readStationery(parts.text);
  const spec = JSON.stringify(payload.spec);
  if (spec.length > EDITOR_STRUCTURE_MAX_CHARS) return undefined;
  const court = courtStyle(payload.court);
  return { spec, ...(court && { court }) };
}

/** The court that the paper was built for, also where the editor can't carry it. */
export const courtOfPaper = (bytes: Uint8Array): EditorStructure["court"] =>
  courtStyle(readPayload(openWordFile(bytes))?.court);

/**
 * The same with the words that somebody has changed in Word since: the model still says the old ones, and whoever edited
 * it here would take the new ones back. Nothing when some of the new ones have no place in the editor.
 */
export function currentEditorStructure(bytes: Uint8Array): EditorStructure | undefined {
  const parts = openWordFile(bytes);
  const payload = readPayload(parts);
  const structure = docxEditorStructure(bytes);
  const words = payload?.words;
  if (typeof words !== "string" || words === digestOf(parts?.text(DOCUMENT) ?? "")) return structure;
  const spec = structure && readPaper(structure.spec);
  const records = payload?.records;
  if (!spec || !Array.isArray(records)) return undefined;
  const read = wordToPaper(bytes.slice().buffer, { spec, records: records.map(String) });
  return read.ok ? { ...structure, spec: JSON.stringify(read.paper) } : undefined;
}

/**
 * The same file with a model that says what its pages say now. A script that changes them leaves the model as it was, and
 * whoever gets the file could read there what was taken out. Nothing when both agree.
 */
export function withPresentModel(bytes: Uint8Array): Uint8Array | undefined {
  const parts = openWordFile(bytes);
  const payload = readPayload(parts);
  const xml = parts?.text(DOCUMENT) ?? "";
  if (typeof payload?.words !== "string" || payload.words === digestOf(xml)) return undefined;
  const present = currentEditorStructure(bytes);
  const letters = lettersOf(xml);
  const records = Array.isArray(payload.records) ? payload.records.map(String) : [];
  const model = present && {
    ...payload,
    spec: JSON.parse(present.spec),
    words: digestOf(xml),
    records: records.map((record) => (letters.includes(record) ? record : "")),
  };
  const body = isChangedInWord(bytes) ? "changed" : payload.body;
  return withTexts(bytes, new Map([structurePart({ v: 1, ...model, body })]));
}

function courtStyle(court: Payload["court"]): EditorStructure["court"] {
  const { id, font, fontSizePt, lineSpacing, rule } = court ?? {};
  if (typeof id !== "string" || typeof font !== "string") return undefined;
  if (typeof fontSizePt !== "number" || typeof lineSpacing !== "number") return undefined;
  return { id, font, fontSizePt, lineSpacing, ...(typeof rule === "string" && { rule }) };
}

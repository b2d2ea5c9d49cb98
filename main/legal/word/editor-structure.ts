/** The editor's own model of a paper, which the document builders embed in its Word file. */
import type { EditorStructure } from "../../../bridge/records";
import { readPaper } from "../../../shared/editor/paper";
import { readStationery } from "../../../shared/editor/word-stationery";
import { wordToPaper } from "../../../shared/editor/word-to-paper";
import { DOCUMENT, digestOf, type Payload, readPayload } from "./built-paper";
import { openWordFile } from "./docx-parts";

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

function courtStyle(court: Payload["court"]): EditorStructure["court"] {
  const { id, font, fontSizePt, lineSpacing, rule } = court ?? {};
  if (typeof id !== "string" || typeof font !== "string") return undefined;
  if (typeof fontSizePt !== "number" || typeof lineSpacing !== "number") return undefined;
  return { id, font, fontSizePt, lineSpacing, ...(typeof rule === "string" && { rule }) };
}

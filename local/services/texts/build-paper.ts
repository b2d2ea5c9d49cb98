/** Writes the Word file of an edited paper: in the file that it came from, or by the court's rules as the assistant does. */
import { readFile, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { buffer } from "node:stream/consumers";
import type { BuiltPaper } from "../../../backend/lib/reading/readingService";
import { DOCX_MIME } from "../../../backend/lib/word/wordFile";
import { courtFormatGate } from "../../../main/legal/court/docx/court-format-gate";
import { openWordFile, withTexts } from "../../../main/legal/word/docx-parts";
import { type PaperSpec, readPaper } from "../../../shared/editor/paper";
import type { EditorNode } from "../../../shared/editor/to-sections";
import { saveInWord } from "../../../shared/editor/word-save";
import { toBuilderRecord } from "../../../shared/legal/court-rules/builder-record";
import { presetCourtFormat } from "../../../shared/legal/court-rules/presets";
import { projectFolder } from "../files";
import { HttpError } from "../http";
import type { Objects } from "../storage/objects";
import { runScript } from "./programs";

/** `earlierKey`: the file that is changed in place, or whose header and footer the paper keeps. */
export type PaperRequest = { spec: string; title: string; targetKey: string; earlierKey?: string };

const BUILDER = join(projectFolder, "resources/skills/docx");

export async function buildPaper(
  objects: Objects,
  { spec: text, title, targetKey, earlierKey }: PaperRequest,
): Promise<BuiltPaper> {
  const spec = readPaper(text);
  if (!spec || !targetKey) throw new HttpError(400, "The paper can't be read.");
  const courtId = typeof spec.court_format === "string" ? spec.court_format : undefined;
  const record = courtId ? presetCourtFormat(courtId) : undefined;
  const rules = spec.court_record ?? (record && toBuilderRecord(record));
  const earlier = earlierKey ? await buffer(objects.read(earlierKey)) : undefined;
  let bytes: Uint8Array;
  if (spec.document) {
    const changed = changeInPlace(earlier, spec.document);
    if ("refusal" in changed) return { sizeBytes: 0, failures: [], ...changed };
    bytes = changed.bytes;
  } else {
    bytes = await buildAnew(objects, { ...spec, ...(rules && { court_record: rules }) }, earlier);
  }
  await objects.put(targetKey, [bytes], DOCX_MIME);
  const { font, font_size: preferredSizePt } = rules ?? {};
  const check = { title, isFiling: record !== undefined, record, preferredFaces: [font], preferredSizePt };
  const { violation, checkedAgainst } = courtFormatGate(bytes, check);
  const failures = (violation?.violations ?? []).map(({ message }) => ({ message }));
  return { sizeBytes: bytes.length, failures, ...(checkedAgainst && { checkedAgainst }) };
}

function changeInPlace(
  earlier: Uint8Array | undefined,
  document: EditorNode,
): { bytes: Uint8Array } | { refusal: string } {
  const file = earlier && openWordFile(earlier);
  if (!earlier || !file) return { refusal: "Its Word file can't be read any more." };
  const saved = saveInWord(file.text, document);
  if (!saved.ok) return { refusal: saved.reason };
  const bytes = saved.changed.size === 0 ? earlier : withTexts(earlier, saved.changed);
  return bytes ? { bytes } : { refusal: "A part of its Word file is damaged." };
}

/** With the same program that the assistant builds its papers with. */
async function buildAnew(objects: Objects, spec: PaperSpec, earlier: Uint8Array | undefined): Promise<Uint8Array> {
  const folder = await objects.workFolder();
  try {
    const [output, before] = [join(folder, "paper.docx"), join(folder, "earlier.docx")];
    if (earlier) await writeFile(before, earlier);
    const paths = [BUILDER, folder, output, ...(earlier ? [before] : [])];
    const { code, problem } = await runScript("build-paper.py", paths, { input: JSON.stringify(spec) });
    if (code !== 0) throw new Error(`The paper could not be built: ${problem.trim().split("\n").at(-1)}`);
    return await readFile(output);
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

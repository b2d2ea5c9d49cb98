/** Writes the Word file of an edited paper: in the file that it came from, or by the court's rules as the assistant does. */
import { readFile, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { buffer } from "node:stream/consumers";
import type { BuiltPaper } from "../../../backend/lib/reading/readingService";
import { DOCX_MIME } from "../../../backend/lib/word/wordFile";
import { courtFormatGate } from "../../../main/legal/court/docx/court-format-gate";
import { isChangedInWord, structureFor } from "../../../main/legal/word/built-paper";
import { openWordFile, withTexts } from "../../../main/legal/word/docx-parts";
import { fromStored, type StoredDocument, storedForm } from "../../../shared/editor/compact";
import { type PaperSpec, readPaper } from "../../../shared/editor/paper";
import { DOCUMENT, type PartText, readWordFile, shownBlocks } from "../../../shared/editor/word-file";
import { type Saved, saveEdits, saveInWord } from "../../../shared/editor/word-save";
import { toBuilderRecord } from "../../../shared/legal/court-rules/builder-record";
import { presetCourtFormat } from "../../../shared/legal/court-rules/presets";
import { projectFolder } from "../files";
import { HttpError } from "../http";
import type { Objects } from "../storage/objects";
import { runScript } from "./programs";

/**
 * `earlierKey`: the file that is changed in place, or whose header and footer the paper keeps. `earlierSpec`: the paper as
 * it was before the edits. Either is empty where there is none, never left out: whoever passes the request on would
 * lose it unseen.
 */
export type PaperRequest = {
  spec: string;
  title: string;
  targetKey: string;
  earlierKey: string;
  earlierSpec: string;
};

const BUILDER = join(projectFolder, "resources/skills/docx");

export async function buildPaper(
  objects: Objects,
  { spec: text, title, targetKey, earlierKey, earlierSpec }: PaperRequest,
): Promise<BuiltPaper> {
  const spec = readPaper(text);
  if (!spec || !targetKey) throw new HttpError(400, "The paper can't be read.");
  const courtId = typeof spec.court_format === "string" ? spec.court_format : undefined;
  const record = courtId ? presetCourtFormat(courtId) : undefined;
  const rules = spec.court_record ?? (record && toBuilderRecord(record));
  const earlier = earlierKey ? await buffer(objects.read(earlierKey)) : undefined;
  const build = (paper: PaperSpec) =>
    buildAnew(objects, { ...paper, ...(rules && { court_record: rules }) }, paper.stationery && earlier);
  const before = earlier && !spec.document && isChangedInWord(earlier) ? readPaper(earlierSpec) : undefined;
  const { document } = spec;
  const made = document
    ? changeInPlace(earlier, (textOf) => saveInWord(textOf, fromStored(document)))
    : earlier && before
      ? carryOver(earlier, await build(before), await build(spec))
      : { bytes: await build(spec) };
  if ("refusal" in made) return { sizeBytes: 0, failures: [], ...made };
  const { bytes } = made;
  await objects.put(targetKey, [bytes], DOCX_MIME);
  const { font, font_size: preferredSizePt } = rules ?? {};
  const check = { title, isFiling: record !== undefined, record, preferredFaces: [font], preferredSizePt };
  const { violation, checkedAgainst } = courtFormatGate(bytes, check);
  const failures = (violation?.violations ?? []).map(({ message }) => ({ message }));
  return {
    sizeBytes: bytes.length,
    failures,
    ...(checkedAgainst && { checkedAgainst }),
    ...(document && { spec: JSON.stringify({ ...spec, document: readDocument(bytes) ?? document }) }),
  };
}

/** What somebody made a list of in the editor is one of Word's now, with its numbers. */
function readDocument(bytes: Uint8Array): StoredDocument | undefined {
  const file = readWordFile(openWordFile(bytes)?.text ?? (() => undefined));
  return file && storedForm({ type: "doc", content: shownBlocks(file) });
}

type Made = { bytes: Uint8Array } | { refusal: string };

function changeInPlace(earlier: Uint8Array | undefined, save: (textOf: PartText) => Saved): Made {
  const file = earlier && openWordFile(earlier);
  if (!earlier || !file) return { refusal: "Its Word file can't be read any more." };
  const saved = save(file.text);
  if (!saved.ok) return { refusal: saved.reason };
  const bytes = saved.changed.size === 0 ? earlier : withTexts(earlier, saved.changed);
  return bytes ? { bytes } : { refusal: "A part of its Word file is damaged." };
}

/** A paper of our own that somebody has changed in Word gets the edits, and keeps what they did. */
function carryOver(earlier: Uint8Array, before: Uint8Array, after: Uint8Array): Made {
  return changeInPlace(earlier, (textOf) => {
    const [old, now] = [before, after].map((built) => openWordFile(built)?.text ?? (() => undefined));
    const saved = saveEdits(old as PartText, now as PartText, textOf);
    const model = saved.ok && structureFor(after, saved.changed.get(DOCUMENT) ?? textOf(DOCUMENT) ?? "");
    if (model) saved.changed.set(...model);
    return saved;
  });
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

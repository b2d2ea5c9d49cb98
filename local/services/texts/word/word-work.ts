/** What is found out about Word files and done to them, by its name, as the thread for it knows it. */
import type { Doc } from "../../../../backend/_generated/dataModel";
import { fitsStructure } from "../../../../backend/lib/drafts/editorStructures";
import { lintLayout, signedByPeople } from "../../../../backend/lib/word/layoutLint";
import { openLetterhead } from "../../../../backend/lib/word/letterheadFile";
import { readWordParts, writeOnLetterhead } from "../../../../backend/lib/word/wordFile";
import { isChangedInWord, withoutModel } from "../../../../main/legal/word/built-paper";
import { openWordFile } from "../../../../main/legal/word/docx-parts";
import { loadsAsText } from "../../../../main/workspace/generated/loading-texts";
import { isOldOffice, loadsFromOutside } from "../../../../shared/documents/outside-links";
import { readPaper } from "../../../../shared/editor/paper";
import { DOCUMENT } from "../../../../shared/editor/word-file";
import { lettersOfRecords } from "../../../../shared/editor/word-records";
import { wordToPaper } from "../../../../shared/editor/word-to-paper";
import { finishPaper } from "./finish-paper";
import { toHtml } from "./word-html";

export type LayoutQuestion = {
  docType: Doc<"documents">["docType"];
  /** The signature block that an attorney has confirmed. */
  signature: string[];
  /** Somebody has made this version, and signs by themselves. */
  isByPerson: boolean;
};

const LOADING: ReturnType<typeof lintLayout> = {
  pass: false,
  rules: [{ rule: "outside-links", pass: false, detail: "loads-from-elsewhere" }],
};

export const WORD_WORK = {
  html: toHtml,
  /**
   * What the editor couldn't keep isn't even sent to it. `before`: the version that somebody has changed in Word, which
   * leaves out of the file what our builder knew of it.
   */
  paper(file: ArrayBuffer, before?: { file: ArrayBuffer; spec: string }): ReturnType<typeof wordToPaper> {
    const spec = before && readPaper(before.spec);
    const records = spec && lettersOfRecords(openWordFile(new Uint8Array(before.file))?.text(DOCUMENT) ?? "");
    const own = records && wordToPaper(file, { spec, records });
    const read = own?.ok ? own : wordToPaper(file);
    const fits = !read.ok || fitsStructure(JSON.stringify(read.paper));
    return fits ? read : { ok: false, reasons: ["It is too long."] };
  },
  letterhead: openLetterhead,
  letter: writeOnLetterhead,
  isChangedInWord,
  /** Nothing when there is none to leave out. */
  withoutModel(file: ArrayBuffer) {
    const bytes = new Uint8Array(file);
    const left = withoutModel(bytes);
    return left === bytes ? undefined : left;
  },
  finishPaper,

  /**
   * Of other office files only whether they load something; nothing when they don't. `assistants`: the assistant's own
   * last version, where there is one.
   */
  layout(file: ArrayBuffer, assistants: ArrayBuffer | undefined, question: LayoutQuestion) {
    const parts = readWordParts(file, true);
    if (!parts) return loads(file) ? LOADING : null;
    const own = question.isByPerson ? signedByPeople(parts, assistants && readWordParts(assistants, true)) : [];
    return lintLayout(parts, question.docType, [...question.signature, ...own], loadsFromOutside(file));
  },
};

/** Many a .doc is a text in RTF or a page, which Word opens as what it is. */
function loads(file: ArrayBuffer): boolean {
  const head = new Uint8Array(file, 0, Math.min(2, file.byteLength));
  const isPacked = head[0] === 0x50 && head[1] === 0x4b;
  return isPacked || isOldOffice(head) ? loadsFromOutside(file) : loadsAsText(new Uint8Array(file));
}

export type WordWork = typeof WORD_WORK;

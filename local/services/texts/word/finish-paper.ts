/** Puts an edited paper into the Word file that it came from, and holds the outcome against its court's rules. */
import { courtFormatGate } from "../../../../main/legal/court/docx/court-format-gate";
import { structureFor } from "../../../../main/legal/word/built-paper";
import { openWordFile, withTexts } from "../../../../main/legal/word/docx-parts";
import { fromStored, type StoredDocument, storedForm } from "../../../../shared/editor/compact";
import { type PaperSpec, paperToDoc } from "../../../../shared/editor/paper";
import { DOCUMENT, type PartText, readWordFile, shownBlocks } from "../../../../shared/editor/word-file";
import { type Saved, saveEdits, saveInWord } from "../../../../shared/editor/word-save";
import { readStationery } from "../../../../shared/editor/word-stationery";
import { followFirstPage } from "./letter-heads";

type Made = { bytes: Uint8Array } | { refusal: string };

export type PaperToFinish = {
  /** The file that the paper came from. */
  earlier: Uint8Array | undefined;
  /** The text of a paper that is changed in place. */
  document: StoredDocument | undefined;
  /** Built anew from the paper as it was before the edits, where somebody has changed its file in Word since. */
  before: Uint8Array | undefined;
  /** Built anew with the edits. */
  after: Uint8Array | undefined;
  /** The text before the edits, unless it is changed in place, and with them. */
  texts: { before: PaperSpec | undefined; after: PaperSpec };
  check: Parameters<typeof courtFormatGate>[1];
};

export function finishPaper({ earlier, document, before, after, texts, check }: PaperToFinish) {
  const written = document
    ? changeInPlace(earlier, (textOf) => saveInWord(textOf, fromStored(document)))
    : earlier && before && after
      ? carryOver(earlier, before, after)
      : { bytes: after ?? new Uint8Array() };
  if ("refusal" in written) return written;
  const made = earlier ? withLetterHeads(earlier, written.bytes, texts) : written;
  if ("refusal" in made) return made;
  const header = made.bytes === written.bytes ? undefined : shownHeader(made.bytes);
  const { violation, checkedAgainst } = courtFormatGate(made.bytes, check);
  return {
    ...made,
    failures: (violation?.violations ?? []).map(({ message }) => ({ message })),
    ...(checkedAgainst && { checkedAgainst }),
    ...(document && { document: readDocument(made.bytes) ?? document }),
    ...(header && { header }),
  };
}

/** On some letterheads the head of the later pages is that of the first, too. */
const shownHeader = (bytes: Uint8Array) => readStationery(openWordFile(bytes)?.text ?? (() => undefined)).header;

/** What somebody made a list of in the editor is one of Word's now, with its numbers. */
function readDocument(bytes: Uint8Array): StoredDocument | undefined {
  const file = readWordFile(openWordFile(bytes)?.text ?? (() => undefined));
  return file && storedForm({ type: "doc", content: shownBlocks(file) });
}

function withLetterHeads(earlier: Uint8Array, written: Uint8Array, texts: PaperToFinish["texts"]): Made {
  if (!LETTER_LINE.test(openWordFile(earlier)?.text(DOCUMENT) ?? "")) return { bytes: written };
  const document = texts.after.document && readDocument(earlier);
  const before = document ? paperToDoc({ sections: [], document }) : texts.before && paperToDoc(texts.before);
  const after = paperToDoc(texts.after);
  if (!before || !after) return { bytes: written };
  return changeInPlace(written, (textOf, names) => {
    const changed = new Map<string, string>();
    for (const name of names.filter((part) => /^word\/header\d*\.xml$/.test(part))) {
      const header = textOf(name) ?? "";
      const followed = followFirstPage(header, before, after);
      if (followed !== header) changed.set(name, followed);
    }
    return { ok: true, changed };
  });
}

/** Our builder sets the address of a letter in this style, and a letterhead has it under a name of its own. */
const LETTER_LINE = /<w:pStyle w:val="(?:Tolvo)?LetterLine"/;

type Save = (textOf: PartText, names: readonly string[]) => Saved;

function changeInPlace(earlier: Uint8Array | undefined, save: Save): Made {
  const file = earlier && openWordFile(earlier);
  if (!earlier || !file) return { refusal: "Its Word file can't be read any more." };
  const saved = save(file.text, file.names);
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
    // Word has left the model out, and nothing in the file leads to one any more.
    if (model && textOf(model[0]) !== undefined) saved.changed.set(...model);
    return saved;
  });
}

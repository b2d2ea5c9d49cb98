/*
 * Turns a drop of files into new versions of the papers they match, and into one note on the
 * outcome. `take` collects the files while the drop event is live and starts `save`, which matches
 * each by name and sorts the results for `dropNote`. They go strictly in turn, because
 * `updateFromFile` refuses a call while another is saving.
 */
import { useState } from "react";
import { notify, useShown } from "../../kit";
import type { DocumentRecord } from "../../viewer/document-record";
import { dropNote, matchDropped } from "./match-dropped-copy";
import { useWorkProductReturn } from "./use-work-product-return";

const NOTHING_HANDED_OVER =
  "Windows didn't hand those files to Tolvo — this happens with some network drives (Z:\\ or \\\\server\\…). Copy them in File Explorer and use Files → drop area → right-click → Paste, or upload from the Files page.";

/** Saves edited copies that were dropped on the page, one after another, and tells how it went. */
export function useDroppedCopies(papers: readonly DocumentRecord[]) {
  const { note: saveNote, updateFromFile } = useWorkProductReturn();
  const isShown = useShown();
  const [note, setNote] = useState<string>();
  const save = async (files: readonly File[]) => {
    let [saved, learnedFrom] = [0, 0];
    const beside: string[] = [];
    const failures: string[] = [];
    const unmatched: string[] = [];
    for (const file of files) {
      const paper = matchDropped(file.name, papers);
      const result = paper && (await updateFromFile(paper, file));
      // Without a matching paper nothing is uploaded, and `result` is undefined.
      if (!result) unmatched.push(file.name);
      else if (!result.ok) failures.push(`“${file.name}” ${result.message}`);
      else if (result.beside) beside.push(result.beside);
      else {
        saved += 1;
        if (result.isLearnedFrom) learnedFrom += 1;
      }
    }
    const note = dropNote({ saved, learnedFrom }, beside, failures, unmatched);
    const outcome = unmatched.length > 0 ? `${note} What is new to the matter is added on its Files page.` : note;
    // Off screen the outcome becomes a notice. Two files saved and one put beside make 3 of 3,
    // which is good; one failure makes it bad.
    if (isShown.current) setNote(outcome);
    else notify(outcome, { tone: saved + beside.length === files.length ? "good" : "bad" });
  };
  const take = (data: DataTransfer) => {
    setNote(undefined);
    // What the event carries is gone once it is over.
    const items = [...data.items].flatMap((item) => (item.kind === "file" ? (item.getAsFile() ?? []) : []));
    const files = data.files.length > 0 ? [...data.files] : items;
    if (files.length > 0) void save(files);
    else setNote(NOTHING_HANDED_OVER);
  };
  // While a drop is being saved its own note is empty, so the note of the single save shows
  // through.
  return { note: note ?? saveNote, take };
}

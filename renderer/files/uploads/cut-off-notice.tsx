/** Says which files never arrived because the window ended while they were on their way. */
import { TriangleAlert } from "lucide-react";
import { useEffect, useMemo, useSyncExternalStore } from "react";
import type { Id } from "../../../backend/_generated/dataModel";
import { counted } from "../../../shared/text/counted";
import { PlainButton, Strip } from "../../kit";
import type { LiteDoc } from "../../platform/matter/lite-docs";
import { uploadMemory } from ".";
import type { CutOff } from "./cut-off";

/**
 * Folders beyond this number are counted together, which keeps the sentence short.
 */
const MOST_NAMED = 4;

/**
 * What is missing among all documents of the matter; nothing can be said before they are there. The memory changes with
 * every file that arrives, but who asks is drawn again only when the answer is another one.
 */
export function useCutOff(matterId: Id<"projects">, documents: readonly LiteDoc[] | undefined): readonly CutOff[] {
  // Made anew when the matter or its documents change, which also throws away the remembered
  // answer; otherwise that answer would be kept for as long as the memory's count stands still.
  const read = useMemo(() => {
    // The memory counts from 0, so −1 forces the first read with documents to work out an answer.
    let answer = { change: -1, text: "[]" };
    return () => {
      const change = uploadMemory.changeCount();
      if (documents && change !== answer.change) {
        answer = { change, text: JSON.stringify(uploadMemory.cutOff(matterId, documents)) };
      }
      // Text and not an array, because React compares snapshots with `Object.is`: two equal
      // strings are the same to it, two equal arrays are not.
      return answer.text;
    };
  }, [matterId, documents]);
  const text = useSyncExternalStore(uploadMemory.subscribe, read);
  // Strikes out what has arrived, so that deleting such a document later doesn't make it look
  // missing. No listener needs to be told, as the answer above leaves these files out already.
  useEffect(() => {
    if (documents) uploadMemory.settle(matterId, documents);
  }, [matterId, documents]);
  // Parsed once per text, so the list keeps its identity between renders.
  return useMemo(() => JSON.parse(text) as CutOff[], [text]);
}

/**
 * One folder among the missing is enough to ask for a folder instead of files. Dismissing forgets
 * what the matter has lost, single files included, and the notice goes when the memory tells its
 * listeners.
 */
export function CutOffNotice(props: {
  matterId: Id<"projects">;
  missing: readonly CutOff[];
  onChoose: (kind: "files" | "folder") => void;
}) {
  const { matterId, missing } = props;
  if (missing.length === 0) return null;
  const hasFolder = missing.some(({ folder }) => folder);
  return (
    <Strip
      glyph={<TriangleAlert aria-hidden="true" className="icon text-warning" />}
      actions={
        <>
          <PlainButton size="sm" look="soft" onClick={() => props.onChoose(hasFolder ? "folder" : "files")}>
            {hasFolder ? "Choose the folder again" : "Choose them again"}
          </PlainButton>
          <PlainButton size="sm" onClick={() => uploadMemory.forget(matterId)}>
            Dismiss
          </PlainButton>
        </>
      }
    >
      <strong className="font-semibold">{missingLine(missing)}</strong>{" "}
      <span className="text-soft">
        The upload didn’t finish. Choose {hasFolder ? "the folder" : "them"} again, and only what is missing is sent.
      </span>
    </Strip>
  );
}

export function missingLine(missing: readonly CutOff[]): string {
  const folders = missing.filter(({ folder }) => folder);
  // One entry at most has no folder, since `cutOff` gives one entry per folder name; so the first
  // one found holds the whole count.
  const single = missing.find(({ folder }) => !folder)?.count ?? 0;
  // Zero or less for up to four folders, and then nothing is added. With six, four are named and
  // two are counted as other folders.
  const rest = folders.length - MOST_NAMED;
  const named = [
    ...folders.slice(0, MOST_NAMED).map(({ folder, count }) => `${counted(count, "file")} of the folder “${folder}”`),
    ...(rest > 0 ? [`files of ${counted(rest, "other folder")}`] : []),
    ...(single > 0 ? [counted(single, folders.length > 0 ? "other file" : "file")] : []),
  ];
  // "is" needs a single file in all: two entries of one file each still make "are".
  const isOne = missing.length === 1 && missing[0]?.count === 1;
  return `${new Intl.ListFormat("en").format(named)} ${isOne ? "is" : "are"} missing.`;
}

import { TriangleAlert } from "lucide-react";
import { useMemo, useSyncExternalStore } from "react";
import type { Id } from "../../../backend/_generated/dataModel";
import { counted } from "../../../shared/counted";
import { PlainButton, Strip } from "../../kit";
import type { LiteDoc } from "../../platform/lite-docs";
import { uploadMemory } from ".";
import type { CutOff } from "./cut-off";

const MOST_NAMED = 4;

/** Read anew with each change of the documents, and whenever files are sent again or no longer wanted. */
export function useCutOff(matterId: Id<"projects">, documents: readonly LiteDoc[] | undefined): CutOff[] {
  const change = useSyncExternalStore(uploadMemory.subscribe, uploadMemory.changeCount);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the memory tells only that it has changed
  return useMemo(() => (documents ? uploadMemory.cutOff(matterId, documents) : []), [matterId, documents, change]);
}

/** Says which files never arrived because the window ended while they were on their way. */
export function CutOffNotice(props: {
  matterId: Id<"projects">;
  /** All documents of the matter; nothing can be said before they are there. */
  documents?: readonly LiteDoc[];
  onChoose: (kind: "files" | "folder") => void;
}) {
  const { matterId } = props;
  const missing = useCutOff(matterId, props.documents);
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
        The upload was cut off. Choose {hasFolder ? "the folder" : "them"} again, and only what is missing is sent.
      </span>
    </Strip>
  );
}

export function missingLine(missing: readonly CutOff[]): string {
  const folders = missing.filter(({ folder }) => folder);
  const single = missing.find(({ folder }) => !folder)?.count ?? 0;
  const rest = folders.length - MOST_NAMED;
  const named = [
    ...folders.slice(0, MOST_NAMED).map(({ folder, count }) => `${counted(count, "file")} of the folder “${folder}”`),
    ...(rest > 0 ? [`files of ${counted(rest, "other folder")}`] : []),
    ...(single > 0 ? [counted(single, folders.length > 0 ? "other file" : "file")] : []),
  ];
  const isOne = missing.length === 1 && missing[0]?.count === 1;
  return `${new Intl.ListFormat("en").format(named)} ${isOne ? "is" : "are"} missing.`;
}

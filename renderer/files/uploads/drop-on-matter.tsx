/** Takes files that are dropped or pasted on a page of the matter that has no place for them, such as a chat. */
import { useQuery } from "convex/react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { useFileDrop, usePastedFiles } from "../../kit";
import { mayAdd } from "../../platform/matter/matter-rights";
import { useFileSources } from "./use-file-sources";

type DropOnMatterProps = {
  matterId: Id<"projects">;
  /** Leads to the Files page, where the user confirms what has arrived. */
  onTaken: () => void;
};

export const DropOnMatter = (props: DropOnMatterProps) =>
  mayAdd(useQuery(backend.projects.myAccess, { matterId: props.matterId })) && <Taker {...props} />;

function Taker({ matterId, onTaken }: DropOnMatterProps) {
  const { drop, take, hint } = useFileSources(matterId, undefined, onTaken);
  const { isOver } = useFileDrop(drop);
  usePastedFiles(take, true);
  const words = isOver ? "Drop to add to this matter’s files" : hint;
  return (
    words && (
      <p
        role="status"
        className="pointer-events-none fixed top-28 left-1/2 z-(--z-drawer) -translate-x-1/2 rounded-card border border-dashed border-action bg-action-soft px-6 py-3 font-medium text-action shadow-sheet"
      >
        {words}
      </p>
    )
  );
}

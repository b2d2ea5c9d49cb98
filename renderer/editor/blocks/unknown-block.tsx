import { NodeViewWrapper } from "@tiptap/react";

/** A court block whose record lacks what it needs; everybody else's draft goes on. */
export const UnknownBlock = ({ name, suggestion }: { name: string; suggestion: string | null }) => (
  <NodeViewWrapper className={`${name} tde-unknown-block`} data-tde-block="" data-suggestion={suggestion}>
    This block can't be shown. Delete it, or ask Tolvo to rebuild it.
  </NodeViewWrapper>
);

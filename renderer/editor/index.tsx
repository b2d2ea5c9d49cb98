/** What the document viewer takes from the editor. The paper itself is loaded when a draft is opened. */
import { lazy, Suspense } from "react";
import { Bones } from "../kit";
import type { LiveDraftBodyProps } from "./live-draft/body";

export { type ImportRefusal, ImportRefusalNotice, LiveDraftControls } from "./live-draft/controls";
export { ExternalVersionNotice } from "./live-draft/external-version";
export { LiveDraftSave, SaveBeforeClose } from "./live-draft/save";
export type { LiveDraftState, OpenDraftState, SaveIssues } from "./live-draft/state";
/** Closing a viewer asks only when this answers true. */
export { hasOwnUnsavedEdits } from "./sync/open-drafts";

const Body = lazy(async () => ({ default: (await import("./live-draft/body")).LiveDraftBody }));

export const LiveDraftBody = (props: LiveDraftBodyProps) => (
  <Suspense
    fallback={
      <div role="status" aria-label="Opening the draft…" className="p-8">
        <Bones widths={[60, 90, 80, 95]} />
      </div>
    }
  >
    <Body key={props.state.syncId} {...props} />
  </Suspense>
);

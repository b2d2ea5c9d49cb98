import type { ReactNode } from "react";

/** Holds the box to write in under whatever scrolls above it. */
export const ComposerDock = ({ children }: { children: ReactNode }) => (
  <div className="@container relative z-1 flex-none pb-4 before:pointer-events-none before:absolute before:inset-x-0 before:-top-6 before:h-6 before:bg-linear-to-b before:from-transparent before:to-canvas">
    {/* Where the pane is narrow and ends with the window, its feedback button would lie on the send button. */}
    <div className="relative mx-auto thread-width @max-[808px]:mr-15 @max-[808px]:ml-6 @max-[808px]:w-auto @max-[808px]:group-data-beside/page:mr-6">
      {children}
    </div>
  </div>
);

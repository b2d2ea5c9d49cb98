/** What the viewer of captured web pages says while it has no page to show. */
import type { ReactNode } from "react";

/** On the viewer's dark table, in place of the page. */
export const Message = ({ children }: { children: ReactNode }) => (
  <div
    role="status"
    className="m-auto grid max-w-96 justify-items-center gap-4 p-6 text-center text-balance text-on-action wrap-anywhere"
  >
    {children}
  </div>
);

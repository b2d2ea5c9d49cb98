/** The notice, shown once before the first new client, that a client can come in by their files. */
import { useMutation } from "convex/react";
import { Check, Files, Search } from "lucide-react";
import { useEffect, useRef } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { notify, reportOnly, useFileDrop } from "../../kit";

export const NEW_CLIENT_NOTICE = "new-client-from-files";

const NOTICE_STEPS = [
  { title: "Drop the files", text: "Intake notes, reports, letters, records. Whatever you were sent.", Glyph: Files },
  {
    title: "Tolvo reads them",
    text: "It names the client and the other side, and checks your firm’s book for conflicts.",
    Glyph: Search,
  },
  {
    title: "You confirm",
    text: "The client and the matter come filled in. Nothing is saved until you say so.",
    Glyph: Check,
  },
];

export function NewClientFromFilesNotice() {
  // Whoever reads this may have the files in hand already.
  useFileDrop(() => notify("Press “Got it” first, and drop them on the form that follows.", { tone: "hint" }));
  return (
    <ol className="grid gap-px overflow-clip rounded-card border border-line bg-line">
      {NOTICE_STEPS.map(({ title, text, Glyph }, place) => (
        <li key={title} className="flex items-center gap-4 bg-surface px-4 py-4">
          <span aria-hidden="true" className="font-mono text-stamp text-accent-ink">
            {String(place + 1).padStart(2, "0")}
          </span>
          <div className="min-w-0 flex-1">
            <p className="font-semibold">{title}</p>
            <p className="text-ui text-soft">{text}</p>
          </div>
          <Glyph aria-hidden="true" className="icon text-muted" />
        </li>
      ))}
    </ol>
  );
}

/** Seen once it is shown, also when it is closed at once. */
export function useSeenNotice(isShown: boolean): void {
  const markSeen = useMutation(backend.users.markFeatureNoticeSeen);
  const isMarked = useRef(false);
  useEffect(() => {
    if (!isShown || isMarked.current) return;
    isMarked.current = true;
    markSeen({ id: NEW_CLIENT_NOTICE }).catch(reportOnly("feature-notice-seen"));
  }, [isShown, markSeen]);
}

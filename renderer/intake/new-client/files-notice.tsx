import { Check, Files, Search } from "lucide-react";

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

/** Shown once, before the first new client. */
export const NewClientFromFilesNotice = () => (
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

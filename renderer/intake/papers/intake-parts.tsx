/**
 * What several pages of the intake show: names that the firm knows already, the paper a detail was read from, and how
 * far the reading is.
 */
import type { ReactNode } from "react";
import { CAPS, SourceMark, StatusDot, StatusLine, TextAreaField } from "../../kit";
import { placesOf, RESOLUTION_MAX } from "../../people/conflicts/name-conflict-rules";
import { type ReviewHit, rolesOnRecord } from "./intake-rules";
import type { ClientRead, ReadSource } from "./read-roles";

export type FileNames = ClientRead["documents"];

/** Whom the firm knows by these names, and one note that says how that is resolved. */
export const ConflictAnswer = (props: {
  rows: readonly ReviewHit[];
  note: string;
  onNote: (note: string) => void;
  /** Ends the line under the note. */
  more?: string;
}) => (
  <>
    <ul className="grid gap-3 rounded-card border-l-[3px] border-warning bg-warning-soft px-4 py-3">
      {props.rows.map((hit) => (
        <li
          key={`${hit.matchedPartyId} ${hit.matchedQueryName} ${hit.isFormer} ${hit.matters}`}
          className="wrap-anywhere"
        >
          <strong className="font-semibold">{hit.matchedPartyName}</strong> is on your firm’s records as{" "}
          {rolesOnRecord(hit.roles)} {placesOf(hit.matters, hit)}
          <span className="block text-small text-soft">
            matches “{hit.matchedQueryName}” ({hit.matchType})
          </span>
        </li>
      ))}
    </ul>
    <TextAreaField
      label="How this is resolved, kept on the record"
      data-first-focus=""
      maxLength={RESOLUTION_MAX}
      placeholder="Different person: date of birth and address confirmed distinct."
      hint={`If this is a real conflict, Cancel: the files are removed and nothing is opened.${props.more ? ` ${props.more}` : ""}`}
      value={props.note}
      onChange={props.onNote}
    />
  </>
);

/** The file and page that a value was read from, with the words on demand. */
export const SourceChip = ({ source, documents }: { source?: ReadSource; documents: FileNames }) =>
  source ? (
    <SourceMark name={documents?.[source.documentId] ?? "a removed file"} page={source.page} quote={source.quote} />
  ) : (
    <p className="text-small font-medium text-accent-ink">Not found in the files</p>
  );

/** What is being read, and how far it is. */
export function ReadingLine(props: { busy: boolean; done?: number; total?: number; note?: string; children: string }) {
  const { busy, done, total } = props;
  const isCounted = done !== undefined && total !== undefined && total > 0;
  const value = isCounted ? Math.min(1, done / total) : busy ? undefined : 0;
  return (
    <StatusLine label={props.children} value={value}>
      <span className="flex items-center gap-2.5">
        <StatusDot tone={busy ? "action" : "quiet"} busy={busy} />
        <strong className="min-w-0 flex-1">{props.children}</strong>
        <span className="text-ui">{isCounted ? `${done} of ${total} read` : props.note}</span>
      </span>
    </StatusLine>
  );
}

export const SectionHead = (props: { children: ReactNode; note?: ReactNode; tail?: ReactNode }) => (
  <div className="flex items-center gap-2.5">
    <h3 className={CAPS}>{props.children}</h3>
    {props.note}
    <span aria-hidden="true" className="h-px flex-1 bg-line" />
    {props.tail && <span className="text-small text-muted">{props.tail}</span>}
  </div>
);

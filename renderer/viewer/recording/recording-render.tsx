/*
 * Sets the player above the transcript and joins them through one media ref: the player fills it,
 * and a click on a line seeks in it. The text decides what stands below: undefined shows a
 * skeleton, null or empty the NoTranscript page, anything else the lines. The time at which
 * speakers were confirmed goes into the page hook, so a new confirmation loads the numbered pages
 * again.
 */
import { useQuery } from "convex/react";
import { useRef } from "react";
import { api } from "../../../backend/_generated/api";
import { useMayWrite } from "../../platform/matter/use-may-write";
import type { DocumentRecord } from "../document-record";
import { BodySkeleton, WhitePage } from "../loading-or-failed";
import { useTranscriptText } from "../text/use-document-text";
import type { Quoted } from "../text/use-marked-quote";
import { MachineNotice } from "./machine-transcript-notice";
import { Player, seek } from "./player";
import { SpeakersCard } from "./speakers-card";
import { Transcript, useTranscriptPages } from "./transcript";
import { NoTranscript } from "./why-no-transcript";

/**
 * Matched as a prefix, without a closing bracket; a text that begins with it gets no speakers
 * card, though it is still shown.
 */
const NO_SOUND = "[no audio track";

/** A recording, and below it what is said in it. */
export function TranscriptRender({ doc, ...quoted }: Quoted & { doc: DocumentRecord }) {
  const { _id: documentId, status } = doc;
  const media = useRef<HTMLMediaElement>(null);
  const text = useTranscriptText(documentId, status);
  const speakers = useQuery(api.avSpeakers.forDocument, { documentId });
  const { mayWrite } = useMayWrite(doc.matterId);
  // Stays undefined for a mere proposal, so proposing names doesn't reload the pages.
  const confirmedAt = speakers?.status === "confirmed" ? speakers.confirmedAt : undefined;
  const view = useTranscriptPages(documentId, Boolean(text), confirmedAt);
  // Reads the ref at the moment of the click, so it reaches whichever element is mounted then.
  const onSeek = (seconds: number) => seek(media.current, seconds);
  const body = (
    <div className="flex min-h-0 flex-1 flex-col">
      <Player key={documentId} doc={doc} transcript={text} media={media} />
      {text === undefined && <BodySkeleton />}
      {(text === null || text === "") && (
        <WhitePage className="p-8">
          <NoTranscript doc={doc} />
        </WhitePage>
      )}
      {text && (
        <WhitePage>
          <div className="space-y-4 p-5">
            {!text.startsWith(NO_SOUND) && (
              <SpeakersCard documentId={documentId} record={speakers} mayWrite={mayWrite} />
            )}
            <p className="text-small text-muted">
              Machine transcript — click any line to jump the recording to that moment. Pages and line numbers match the
              line-numbered PDF, so cite as page:line. Verify against the recording before quoting in a filing.
            </p>
            <Transcript text={text} view={view} onSeek={onSeek} {...quoted} />
          </div>
        </WhitePage>
      )}
    </div>
  );
  return text ? <MachineNotice>{body}</MachineNotice> : body;
}

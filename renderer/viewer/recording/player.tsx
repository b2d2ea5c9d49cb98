/** The player of a recording, with captions for videos. It plays straight from the storage, however long it is. */
import { type PointerEvent, type RefObject, useEffect, useMemo, useRef, useState } from "react";
import { reportCaught } from "../../kit";
import type { DocumentRecord } from "../document-record";
import { DownloadOriginalButton } from "../other/fallback-render";
import { useDownloadUrl } from "../use-download-url";
import { decideMediaError, FAILURES, type PlaybackFailure } from "./playback-errors";
import { buildCaptions } from "./transcript-lines";

type PlayerProps = {
  doc: DocumentRecord;
  /**
   * Undefined, null and an empty text all count as no transcript here: no captions, and a failure
   * notice that doesn't mention one.
   */
  transcript: string | null | undefined;
  /**
   * Owned by the parent, which seeks through it; the audio or video element below fills it.
   */
  media: RefObject<HTMLMediaElement | null>;
};

export function Player({ doc, transcript, media }: PlayerProps) {
  const { url, failure, onError, onLoadedMetadata } = usePlayback(doc, media);
  // An audio element shows no captions, so for audio no caption file is built at all.
  const captions = useCaptions(doc.fileType === "video" ? transcript : undefined);
  // A failure is not cleared again in this component; it goes when the parent mounts a new player
  // under another document's key.
  if (failure) {
    // Without a transcript the sentence that promises one is cut: "… supports. You can download
    // the original to play it locally." The phrase must match the text in FAILURES word for word.
    // The network text doesn't hold it and passes unchanged.
    const text = transcript
      ? FAILURES[failure]
      : FAILURES[failure].replace(" The transcript below is complete;", " You can");
    return (
      <div
        role="alert"
        className="grid flex-none justify-items-center gap-3 bg-surface p-6 text-center text-ui text-soft"
      >
        <p className="max-w-md">{text}</p>
        <DownloadOriginalButton doc={doc} />
      </div>
    );
  }
  // Null and undefined differ: null ends in this message, while undefined falls through to the
  // waiting bar below.
  if (url === null) {
    return (
      <p className="flex-none bg-surface p-6 text-center text-ui text-soft">
        Could not load the recording — use Download.
      </p>
    );
  }
  if (!url) return <div aria-hidden="true" className="h-14 flex-none animate-wait bg-line-field" />;
  const shared = {
    src: url,
    controls: true,
    preload: "metadata",
    "aria-label": doc.filename,
    onError,
    onLoadedMetadata,
  };
  if (doc.fileType === "audio") {
    return <audio {...shared} ref={media as RefObject<HTMLAudioElement | null>} className="mb-2 w-full flex-none" />;
  }
  return (
    <VideoFrame>
      <video
        {...shared}
        ref={media as RefObject<HTMLVideoElement | null>}
        className="size-full bg-[#000] object-contain"
      >
        {captions && <track kind="captions" srcLang="en" label="Transcript" src={captions} />}
      </video>
    </VideoFrame>
  );
}

function usePlayback(doc: DocumentRecord, media: PlayerProps["media"]) {
  // Goes up by one with each renewal and is handed to useDownloadUrl, so that the call differs
  // from the one that gave the expired address.
  const [generation, setGeneration] = useState(0);
  const { url, expiresAt } = useDownloadUrl(doc._id, false, generation, "stream");
  const [failure, setFailure] = useState<PlaybackFailure>();
  // The address that was last given up. An error on that same address again is final, while a
  // different one may be renewed in its turn.
  const resigned = useRef<string>(undefined);
  const resumeAt = useRef<{ time: number; isPlaying: boolean }>(undefined);
  const onError = () => {
    const element = media.current;
    const code = element?.error?.code;
    // With an expiry at 300 000 ms, a network error at 280 000 lies within the last 30 seconds and
    // leads to a renewal; at 260 000 it is told as a network failure.
    const decision = decideMediaError({ code, expiresAt, now: Date.now(), isResigned: resigned.current === url });
    if (decision !== "resign") {
      reportCaught("av-playback", `media-error:${code ?? "unknown"}`, { documentId: doc._id, kind: decision });
      return setFailure(decision);
    }
    resigned.current = url ?? undefined;
    // Read before the new address arrives, because a media element that loads another source
    // starts again from zero. A missing element counts as paused at 0.
    resumeAt.current = { time: element?.currentTime ?? 0, isPlaying: element?.paused === false };
    setGeneration((count) => count + 1);
  };
  // Picks up where the renewal broke off. It has to wait for the metadata, and on a first load
  // there is no point to return to, so nothing happens.
  const onLoadedMetadata = () => {
    const [point, element] = [resumeAt.current, media.current];
    if (!point || !element) return;
    // Cleared before use, so that a later load doesn't jump back to an old position.
    resumeAt.current = undefined;
    element.currentTime = point.time;
    if (point.isPlaying) play(element);
  };
  return { url, failure, onError, onLoadedMetadata };
}

/** The system may refuse to start a sound that nobody asked for. */
const play = (element: HTMLMediaElement) => void element.play().catch(() => {});

/**
 * Starts a paused recording as well, and does nothing while no player is mounted.
 */
export function seek(element: HTMLMediaElement | null, seconds: number): void {
  if (!element) return;
  element.currentTime = seconds;
  play(element);
}

function useCaptions(transcript: string | null | undefined): string | undefined {
  const file = useMemo(() => (transcript ? buildCaptions(transcript) : undefined), [transcript]);
  const [address, setAddress] = useState<string>();
  useEffect(() => {
    if (!file) return setAddress(undefined);
    // A track element takes an address, not text, so the captions are wrapped in a blob that has
    // one.
    const own = URL.createObjectURL(new Blob([file], { type: "text/vtt" }));
    setAddress(own);
    // Runs when the captions change and on unmount; an address that isn't revoked keeps its blob
    // in memory as long as the page lives.
    return () => URL.revokeObjectURL(own);
  }, [file]);
  return address;
}

const [MIN_HEIGHT, FIRST_HEIGHT, MAX_HEIGHT] = [140, 300, 640];
const FIRST_SHARE = 0.4;
const KEY_STEP = 20;

/** As high as the user drags it; at first it leaves most of the pane to the transcript. */
function VideoFrame({ children }: { children: React.ReactNode }) {
  const frame = useRef<HTMLDivElement>(null);
  const [height, setHeight] = useState(FIRST_HEIGHT);
  const drag = useRef<{ y: number; height: number }>(undefined);
  // Drag and arrow keys both pass through here, so 700 becomes 640 and 100 becomes 140.
  const resize = (wanted: number) => setHeight(Math.min(MAX_HEIGHT, Math.max(MIN_HEIGHT, wanted)));
  useEffect(() => {
    const room = frame.current?.parentElement?.clientHeight;
    // A pane 600 pixels high gives 240, one of 900 stops at 300, and one of 300 is raised to 140.
    if (room) setHeight(Math.max(MIN_HEIGHT, Math.min(FIRST_HEIGHT, room * FIRST_SHARE)));
  }, []);
  const begin = (press: PointerEvent<HTMLElement>) => {
    // With the pointer captured, moves keep coming to the thin bar after the pointer has left it.
    press.currentTarget.setPointerCapture(press.pointerId);
    // Each move is reckoned from this start and not from the last move: pressed at 500 with a
    // height of 300, a pointer at 560 gives 360.
    drag.current = { y: press.clientY, height };
  };
  return (
    <div ref={frame} className="flex-none">
      <div style={{ height }}>{children}</div>
      {/* biome-ignore lint/a11y/useSemanticElements: a rule can't be dragged */}
      <div
        role="separator"
        tabIndex={0}
        aria-orientation="horizontal"
        aria-label="Resize video"
        aria-valuenow={Math.round(height)}
        aria-valuemin={MIN_HEIGHT}
        aria-valuemax={MAX_HEIGHT}
        data-tip="Drag to resize the video"
        onPointerDown={begin}
        onPointerMove={({ clientY }) => drag.current && resize(drag.current.height + clientY - drag.current.y)}
        onLostPointerCapture={() => {
          // Capture ends on release and on a cancelled press alike, so one handler ends both;
          // without it, mere hovering would go on resizing.
          drag.current = undefined;
        }}
        onKeyDown={({ key }) => {
          if (key === "ArrowDown") resize(height + KEY_STEP);
          if (key === "ArrowUp") resize(height - KEY_STEP);
        }}
        className="grid h-2.5 cursor-row-resize touch-none place-items-center"
      >
        <span className="h-0.5 w-8 rounded-full bg-line-strong" />
      </div>
    </div>
  );
}

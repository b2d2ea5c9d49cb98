/** Holds one conversation at a time for the screens; each start makes a new one. It ends when its screen goes away. */
import { useEffect, useMemo, useRef, useState } from "react";
import { useLatest } from "../../kit";
import type { VoiceSessionConfig, VoiceSessionState } from "./config";
import type { VoiceSessionError } from "./errors";
import type { VoiceInterim, VoiceTurn } from "./transcript";
import { createVoiceSession, type VoiceSession } from "./voice-session";

/**
 * Read through `latest` at each start, so these are the options of the next conversation and not
 * of the running one.
 */
type VoiceSessionOptions = VoiceSessionConfig & {
  /** Makes the conversation instead of `createVoiceSession`, and may listen to it from its first event on. */
  createSession?: (config: VoiceSessionConfig) => VoiceSession | undefined;
  onError?: (error: VoiceSessionError) => void;
};

type View = {
  state: VoiceSessionState;
  transcript: readonly VoiceTurn[];
  interim: VoiceInterim;
  toolsRunning: number;
  isMuted: boolean;
  error: VoiceSessionError | undefined;
};

const NO_INTERIM: VoiceInterim = { user: "", assistant: "" };
/**
 * Whatever is not listed here counts as live, so a state added to VoiceSessionState blocks a new
 * start until it is named here.
 */
const OVER: readonly VoiceSessionState[] = ["idle", "ended", "error"];

/** Whether a conversation goes on: all its states but the first and the two last. */
export const isLiveState = (state: VoiceSessionState): boolean => !OVER.includes(state);

export function useVoiceSession(options: VoiceSessionOptions) {
  const latest = useLatest(options);
  const current = useRef<VoiceSession>(undefined);
  // The history is read for the first render only; from the first start on, the transcript shown
  // is the session's own.
  const [view, setView] = useState<View>(() => ({
    state: "idle",
    transcript: options.history ?? [],
    interim: NO_INTERIM,
    toolsRunning: 0,
    isMuted: false,
    error: undefined,
  }));

  // The controls reach the session and the options through refs, so they stay the same functions
  // as long as `latest` does.
  const controls = useMemo(() => {
    const show = (changes: Partial<View>) => setView((before) => ({ ...before, ...changes }));
    return {
      /** Nothing while a conversation goes on. Rejects when its settings are refused or it cannot begin. */
      async start(): Promise<void> {
        if (current.current && isLiveState(current.current.state)) return;
        // `onError` is the hook's own and stays out of the session's settings. A `createSession`
        // that answers with undefined leaves the making to `createVoiceSession`.
        const { createSession, onError: _, ...config } = latest.current;
        const session = createSession?.(config) ?? createVoiceSession(config);
        current.current = session;
        const { transcript } = session;
        show({ state: "idle", error: undefined, interim: NO_INTERIM, isMuted: false, toolsRunning: 0, transcript });

        // A session that was replaced or let go may still emit while it closes. Comparing it with
        // `current` at the time of each event keeps it from overwriting the view of its successor.
        const whileCurrent =
          <Event>(listener: (event: Event) => void) =>
          (event: Event) => {
            if (current.current === session) listener(event);
          };
        const readWords = whileCurrent(() => show({ interim: session.interim, transcript: session.transcript }));
        session.on("transcript", readWords);
        session.on("turn", readWords);
        session.on("bargeIn", readWords);
        session.on("connection", readWords);
        // With idle, ended or error the half-heard words go too; in a live state `false` is
        // spread, which adds nothing, and the interim stays.
        session.on(
          "state",
          whileCurrent(({ state }) => show({ state, ...(!isLiveState(state) && { interim: NO_INTERIM }) })),
        );
        session.on(
          "tool",
          whileCurrent(() => show({ toolsRunning: session.toolsRunning })),
        );
        session.on(
          "error",
          whileCurrent(({ error }) => {
            show({ error });
            latest.current.onError?.(error);
          }),
        );
        // Comes last because the session enters "connecting" before start() first waits, and the
        // listeners above must be there by then.
        await session.start();
      },
      stop: async (): Promise<void> => current.current?.stop(),
      isOwed: (): boolean => current.current?.isOwed ?? false,
      interrupt: (): void => current.current?.interrupt(),
      pressToTalk: (leadMs?: number): void => current.current?.pressToTalk(leadMs),
      releaseToTalk: (): void => current.current?.releaseToTalk(),
      sendText: (text: string): void => current.current?.sendText(text),
      sendNote: (text: string): void => current.current?.sendNote(text),
      setMuted(isMuted: boolean): void {
        current.current?.setMuted(isMuted);
        show({ isMuted });
      },
    };
  }, [latest]);

  useEffect(
    () => () => {
      const session = current.current;
      // Emptied before stop(), so that `whileCurrent` drops the events of the ending and no view
      // is set for a screen that is gone.
      current.current = undefined;
      void session?.stop();
    },
    [],
  );

  return { ...view, ...controls };
}

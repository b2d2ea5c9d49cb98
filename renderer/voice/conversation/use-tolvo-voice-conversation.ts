/**
 * The application's spoken conversation: held keys, patient listening, and a connection that is closed after 40 seconds
 * of silence.
 */
import { useCallback, useEffect, useMemo, useRef, useState } from "react";
import { reportCaught, reportError, useLatest } from "../../kit";
import { sleepUntilOnline } from "../../platform/session/token-refresh-rules";
import { silenceablePlayer } from "../audio/silenceable-player";
import { isHoldLineAudio, setHoldLineAudio } from "../audio/when-silenced";
import type { VoiceSessionConfig } from "../session/config";
import { VoiceSessionError } from "../session/errors";
import { novaSonicProtocol } from "../session/nova-sonic";
import type { VoiceTool } from "../session/tools";
import { isLiveState, useVoiceSession } from "../session/use-voice-session";
import { createVoiceSession, type VoiceSession } from "../session/voice-session";
import { distinctTurns } from "./distinct-turns";
import { endLine, endLines, foldLine, type TurnParts, type VoiceLine, withoutUnfinished } from "./lines";
import { gatedCapture, type VoiceEquipment } from "./microphone";

type VoiceConversationHooks = {
  /** What the user has said so far of a turn. */
  onUserPartial?: (text: string, turnId: string) => void;
  /** What the user said, and when their first sound was heard; once for each turn. */
  onUserFinal?: (text: string, turnId: string, beganAt: number) => void;
  /** Once for each answer. */
  onAssistantStart?: (turnId: string) => void;
  /** What was being said over a connection gets no end any more, unless the next one hears it again. */
  onConnectionEnds?: (isHeardAgain: boolean) => void;
  /** A lost connection is back, and this line says so. */
  onRecovered?: (line: string) => void;
};

type PassError = { message: string; code: string };

const PLACEHOLDER_INSTRUCTIONS = "Tolvo voice mode. The gateway sets the instructions.";
const PLACEHOLDER_ADDRESS = "wss://voice.invalid/";
const NOT_STARTED = "Couldn't start voice. Try again.";
const RECOVERED = "The connection was lost for a moment. If Tolvo missed something, say it again.";
const HEARD_AGAIN = "The connection was lost for a moment. What you said is being heard again.";
const RELEASE_SILENCE_MS = 1600;
/** A network that has changed, or a computer that has slept, is back by then. */
const OUTAGE_MS = 15_000;
const OUTAGE_CHECK_MS = 1000;
/** Before the model ends a silent connection itself, after 55 s. */
const IDLE_CLOSE_MS = 40_000;

export function useTolvoVoiceConversation(
  tools: readonly VoiceTool[] = [],
  hooks: VoiceConversationHooks = {},
  equipment: VoiceEquipment = {},
) {
  const latest = useLatest(hooks);
  const pass = useRef<{ url: string; ticket?: string }>({ url: PLACEHOLDER_ADDRESS });
  /** Grows with every start and stop: an answer that comes later belongs to nobody. */
  const attempt = useRef(0);
  /** A connection was lost, and the next is being made. */
  const isRecovering = useRef(false);
  const isSounding = useRef<() => boolean>(() => false);
  const [passError, setPassError] = useState<PassError>();
  const { lines, changeLines, addLine } = useLines();

  const createSession = (config: VoiceSessionConfig) => {
    const session = createVoiceSession({
      ...config,
      gatewayUrl: pass.current.url,
      protocol: distinctTurns(novaSonicProtocol({ releaseSilenceMs: RELEASE_SILENCE_MS }), setHoldLineAudio),
    });
    changeLines(() => []);
    let isHeardAgain = false;
    session.on("transcript", ({ role }) => {
      // What was heard before stands there until the same words come again.
      if (isHeardAgain && role === "user") changeLines(withoutUnfinished);
      isHeardAgain &&= role !== "user";
    });
    followTurns(session, latest, changeLines);
    session.on("connection", (event) => {
      const { status, reason } = event;
      isRecovering.current = status === "reopening" && reason === "recover";
      if (status !== "open") {
        isHeardAgain = status === "reopening" && event.repeats;
        // What was left unsaid on the connection before never comes.
        changeLines((lines) => endLines(lines, isHeardAgain ? "assistant" : undefined));
        latest.current.onConnectionEnds?.(isHeardAgain);
      } else if (reason === "recover") {
        const line = isHeardAgain ? HEARD_AGAIN : RECOVERED;
        addLine(line);
        latest.current.onRecovered?.(line);
      }
    });
    session.on("wordless", () => {
      if (!isHeardAgain) return;
      isHeardAgain = false;
      changeLines((lines) => endLines(lines));
      latest.current.onConnectionEnds?.(false);
    });
    session.on("error", () => changeLines((lines) => endLines(lines)));
    return session;
  };

  const session = useVoiceSession({
    gatewayUrl: PLACEHOLDER_ADDRESS,
    async tokenProvider() {
      const { ticket } = pass.current;
      if (ticket) {
        pass.current = { url: pass.current.url };
        return ticket;
      }
      const own = attempt.current;
      const until = isRecovering.current ? Date.now() + OUTAGE_MS : 0;
      for (;;) {
        const next = await api.voice.getSessionPass();
        if (!("error" in next) && next.ticket) return next.ticket;
        const { error, code } = "error" in next ? next : { error: "", code: "" };
        if (code !== "network" || Date.now() >= until || own !== attempt.current) throw new Error(error || NOT_STARTED);
        await sleepUntilOnline(OUTAGE_CHECK_MS);
      }
    },
    instructions: PLACEHOLDER_INSTRUCTIONS,
    tools,
    turnTaking: { mode: "push-to-talk", endpointing: "relaxed" },
    liveTranscript: true,
    connection: { idleCloseMs: IDLE_CLOSE_MS },
    webSocketFactory: equipment.webSocketFactory,
    audio: {
      createCapture: (options) => gatedCapture(options, equipment.createCapture),
      createPlayer(options) {
        const player = silenceablePlayer(options, equipment.createPlayer);
        isSounding.current = player.isSounding;
        return player;
      },
    },
    createSession,
    onError: ({ code }) => reportCaught("voice-conversation", code),
  });

  const { start: startSession, stop: stopSession } = session;
  const controls = useMemo(
    () => ({
      /** Its failures show as `passError`, or as the conversation's `error`. */
      async start(): Promise<void> {
        const own = ++attempt.current;
        setPassError(undefined);
        const answer = await api.voice.getSessionPass().catch((error) => {
          reportError("voice-conversation", error);
          return { error: NOT_STARTED, code: "error" };
        });
        if (own !== attempt.current) return;
        if ("error" in answer || !answer.ticket || !answer.url) {
          const { error, code } = "error" in answer ? answer : { error: "", code: "" };
          setPassError({ message: error || NOT_STARTED, code: code || "error" });
          return;
        }
        pass.current = answer;
        try {
          await startSession();
        } catch (error) {
          if (error instanceof VoiceSessionError) return; // it shows as the conversation's error
          reportError("voice-conversation", error);
          setPassError({ message: NOT_STARTED, code: "error" });
        }
      },
      async stop(): Promise<void> {
        attempt.current++;
        await stopSession();
      },
      clearPassError: () => setPassError(undefined),
      holdLineSpeaking: () => isHoldLineAudio() && isSounding.current(),
    }),
    [startSession, stopSession],
  );
  useEffect(() => () => void attempt.current++, []);

  return { ...session, ...controls, live: isLiveState(session.state), lines, addLine, passError };
}

type ChangeLines = (change: (lines: readonly VoiceLine[]) => readonly VoiceLine[]) => void;

function useLines() {
  const latest = useRef<readonly VoiceLine[]>([]);
  const own = useRef(0);
  const [lines, setLines] = useState(latest.current);
  const changeLines = useCallback<ChangeLines>((change) => {
    latest.current = change(latest.current);
    setLines(latest.current);
  }, []);
  /** For words that the application says without the model. */
  const addLine = useCallback(
    (text: string) => {
      const turnId = `local-${++own.current}`;
      changeLines((before) => [...before, { turnId, role: "assistant", text, live: false }]);
    },
    [changeLines],
  );
  return { lines, changeLines, addLine };
}

/** Keeps the talk window's lines, and hands the controller each turn once. */
function followTurns(
  session: VoiceSession,
  hooks: { readonly current: VoiceConversationHooks },
  changeLines: ChangeLines,
): void {
  const drafts: TurnParts = new Map();
  const finals: TurnParts = new Map();
  const handedOn = new Set<string>();
  const isNew = (key: string) => !handedOn.has(key) && handedOn.add(key);

  const hearAssistant = (turnId: string) => isNew(`a:${turnId}`) && hooks.current.onAssistantStart?.(turnId);

  session.on("transcript", (event) => {
    const { role, turnId, final } = event;
    const text = event.text.trim();
    changeLines((lines) => foldLine(lines, event, drafts, finals));
    if (role === "assistant") hearAssistant(turnId);
    else if (!text) return;
    else if (!final) !handedOn.has(turnId) && hooks.current.onUserPartial?.(text, turnId);
    else if (isNew(turnId)) hooks.current.onUserFinal?.(text, turnId, event.beganAt ?? 0);
  });
  session.on("turn", (event) => {
    if (event.phase === "end") changeLines((lines) => endLine(lines, event));
    else if (event.role === "assistant") hearAssistant(event.turnId);
  });
}

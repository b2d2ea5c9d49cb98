/** How a conversation is set up, and what it tells of itself. */
import type { CaptureOptions, MicrophoneCapture } from "../audio/capture";
import type { PcmPlayer, PlayerOptions } from "../audio/player";
import type { VoiceSocket } from "./connection";
import type { VoiceSessionError } from "./errors";
import type { Endpointing, VoiceProtocol } from "./protocol";
import type { ToolCallEvent, VoiceTool } from "./tools";
import type { VoiceRole, VoiceTurn } from "./transcript";

export type TurnTakingMode = "open-mic" | "push-to-talk";

export type VoiceSessionConfig = {
  gatewayUrl: string;
  /** Asked once for every connection. */
  tokenProvider: () => Promise<string>;
  instructions: string;
  voice?: string;
  tools?: readonly VoiceTool[];
  protocol?: VoiceProtocol;
  /** Asks the gateway for the user's words while they speak. */
  liveTranscript?: boolean;
  turnTaking?: { mode?: TurnTakingMode; endpointing?: Endpointing };
  /** Turns of an earlier conversation that this one carries on. */
  history?: readonly VoiceTurn[];
  audio?: {
    /** Stops the answer as soon as this computer hears the user speak, before the model does. */
    localBargeIn?: { enabled?: boolean; thresholdDb?: number; minSpeechMs?: number };
    deviceId?: string;
    createPlayer?: (options: PlayerOptions) => PcmPlayer;
    createCapture?: (options: CaptureOptions) => MicrophoneCapture;
  };
  /** Zero turns the idle close or the rotation off. */
  connection?: { idleCloseMs?: number; rotateAfterMs?: number; preRollMs?: number };
  connectTimeoutMs?: number;
  webSocketFactory?: (address: string, protocols: string[]) => VoiceSocket;
  slowToolNoticeMs?: number;
};

export type VoiceSessionState =
  "idle" | "connecting" | "listening" | "user-speaking" | "thinking" | "speaking" | "reconnecting" | "ended" | "error";

/** Why a connection opens. */
export type ConnectReason = "start" | "recover" | "rotation" | "note" | "wake" | "deliver";

export type BargeInCause = "local" | "manual" | "model";

/** How much sound went each way; `provider` is the model's own account, unread. */
export type AudioUsage = { inputAudioMs: number; outputAudioMs: number; provider?: unknown };

export type VoiceSessionEvent = {
  state: { state: VoiceSessionState; previous: VoiceSessionState };
  connection: /** `repeats` when it is to hear again what was said into a lost one. */
    | { status: "reopening"; reason: Exclude<ConnectReason, "start">; repeats: boolean }
    | { status: "open"; reason: ConnectReason }
    | { status: "dormant"; reason: "idle" };
  turn: { role: VoiceRole; turnId: string; phase: "start" | "end"; interrupted?: boolean };
  /**
   * `cumulative` on live words only: they hold all that was heard of the turn so far. `beganAt` on the final words of
   * somebody who has spoken: when their first sound was heard.
   */
  transcript: { role: VoiceRole; turnId: string; text: string; final: boolean; cumulative?: true; beganAt?: number };
  /** What the user has said brought no words, and nobody waits for them any more. */
  wordless: Record<string, never>;
  bargeIn: { cause: BargeInCause };
  tool: ToolCallEvent;
  usage: AudioUsage;
  error: { error: VoiceSessionError };
};

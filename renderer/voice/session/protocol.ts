/** What a conversation needs of the language that the gateway speaks. */
import type { VoiceErrorCode } from "./errors";
import type { ToolResult, ToolSpec } from "./tools";
import type { VoiceRole, VoiceTurn } from "./transcript";

/** How long a pause may be before the model takes it for the end of what the user says. */
export type Endpointing = "fast" | "balanced" | "relaxed";

export type VoiceSessionSetup = {
  instructions: string;
  voice?: string;
  tools: readonly ToolSpec[];
  endpointing: Endpointing;
  /** All turns so far; the protocol sends the newest part of them. */
  history: readonly VoiceTurn[];
};

export type VoiceProtocolEvent =
  /** The setup is on its way. */
  | { type: "ready" }
  | { type: "turn-start"; role: VoiceRole; turnId: string }
  /** A cumulative text holds all that was heard of its turn so far. */
  | { type: "transcript"; role: VoiceRole; turnId: string; text: string; final: boolean; cumulative?: boolean }
  | { type: "audio"; turnId: string; pcm: Uint8Array }
  | { type: "turn-end"; role: VoiceRole; turnId: string; interrupted: boolean }
  | { type: "tool-call"; toolUseId: string; name: string; input: unknown }
  | { type: "usage"; provider: unknown }
  | { type: "error"; code: VoiceErrorCode; message: string; retryable: boolean };

export type VoiceProtocolOutput = {
  send: (frame: string) => void;
  emit: (event: VoiceProtocolEvent) => void;
};

export type VoiceProtocolConnection = {
  receive: (data: string | Uint8Array) => void;
  sendAudio: (pcm: Uint8Array) => void;
  sendText: (text: string) => void;
  sendToolResult: (toolUseId: string, result: ToolResult, toolName: string) => void;
  /** The user has spoken over the answer, which no longer sounds. */
  interrupt: () => void;
  close: () => void;
  /** The talk key was released. */
  endUserAudio?: () => void;
  /** Something for the model to know and not to answer. Without this, notes wait for a new connection. */
  sendNote?: (text: string) => void;
};

export type VoiceProtocol = {
  name: string;
  inputSampleRate: number;
  outputSampleRate: number;
  open: (setup: VoiceSessionSetup, output: VoiceProtocolOutput) => VoiceProtocolConnection;
};

/**
 * Speaks Amazon Nova Sonic's event format, which the gateway passes on to the model, and reads the gateway's own
 * event with the words of a user who is still speaking.
 */
import { isRecord } from "../../../shared/is-record";
import { textOrEmpty } from "../../../shared/text/text-or-empty";
import { base64ToBytes } from "../../platform/bytes";
import { MICROPHONE_RATE, SPEECH_RATE } from "../audio/pcm";
import { LiveUserWords } from "./live-words";
import { type NovaSettings, novaWriter } from "./nova-writer";
import type { VoiceProtocol, VoiceProtocolConnection, VoiceProtocolOutput, VoiceSessionSetup } from "./protocol";
import type { ToolResult } from "./tools";
import { historyWindow } from "./transcript";

export type NovaSonicOptions = Partial<NovaSettings> & {
  maxHistoryChars?: number;
  /** The model ends the user's turn when it hears silence; this much follows a released talk key. */
  releaseSilenceMs?: number;
  newId?: () => string;
};

const SILENCE_PIECE_MS = 32;
const NOVA_LIVE_WORDS_EVENT = "tolvoUserTranscript";
/** What the gateway plays while a tool keeps the user waiting. */
const NOVA_HOLD_CONTENT = "hold";

/**
 * Keeps nothing between connections: each open() has its own turns, blocks and calls, so the
 * numbering of answers starts again at assistant-1.
 */
export const novaSonicProtocol = (options: NovaSonicOptions = {}): VoiceProtocol => ({
  name: "nova-sonic",
  inputSampleRate: MICROPHONE_RATE,
  outputSampleRate: SPEECH_RATE,
  open: (setup, output) => openNova(options, setup, output),
});

type Body = Record<string, unknown>;
type Block = { role: string; type: string; stage: string };

/**
 * The handlers in events change the state below as frames come in, and the returned methods write
 * through the same writer. At most one user turn and one assistant turn are open at a time, and
 * undefined stands for none.
 */
function openNova(
  options: NovaSonicOptions,
  setup: VoiceSessionSetup,
  output: VoiceProtocolOutput,
): VoiceProtocolConnection {
  const { maxHistoryChars = 20_000, releaseSilenceMs = 800 } = options;
  const { emit } = output;
  const write = novaWriter(options, output.send);

  // Type and stage are told only when a block starts, so they are kept by content id until
  // contentEnd for the events in between.
  const blocks = new Map<string, Block>();
  /** Which answer each open piece of sound belongs to. */
  const voiced = new Map<string, string>();
  // Calls heard on this connection. None is ever taken out, because the size also numbers the hold
  // lines.
  const calls = new Set<string>();
  let liveTurns = 0;
  const liveWords = new LiveUserWords(() => `user-live-${++liveTurns}`);
  let userTurn: string | undefined;
  let finalUserTurn: string | undefined;
  let assistantTurn: string | undefined;
  let lastAssistantTurn: string | undefined;
  // Counts answers, and also user turns that come without an id.
  let turns = 0;

  const openAssistantTurn = (): string => {
    if (assistantTurn === undefined) {
      assistantTurn = `assistant-${++turns}`;
      emit({ type: "turn-start", role: "assistant", turnId: assistantTurn });
    }
    return assistantTurn;
  };
  // Does nothing when no answer is open, so an interruption told both in the text and by a stop
  // reason ends the turn once. The state changes before emit, so whoever listens finds the turn
  // closed already.
  const endAssistantTurn = (interrupted: boolean) => {
    if (assistantTurn === undefined) return;
    const turnId = assistantTurn;
    lastAssistantTurn = turnId;
    assistantTurn = undefined;
    emit({ type: "turn-end", role: "assistant", turnId, interrupted });
  };

  const hearUser = (id: string, text: string) => {
    if (!text.trim()) return;
    const turnId = userTurn ?? `user-${id || ++turns}`;
    finalUserTurn = turnId;
    emit({ type: "transcript", role: "user", turnId, text, final: true });
    // Marks these words as used, so that later live words show only what follows them: after
    // "Draft the letter." a live "draft the letter now" gives "now".
    liveWords.finalized(turnId, text);
  };
  const hearAssistant = (text: string, stage: string) => {
    // Comes before the transcript, or the JSON would show as words of the answer.
    if (isInterruption(text)) return endAssistantTurn(true);
    if (!text.trim()) return;
    // A block with no stage counts as final too.
    const isFinal = stage !== "SPECULATIVE";
    // The last words of an answer may come in writing when its sound has ended.
    const turnId = assistantTurn ?? (isFinal ? lastAssistantTurn : undefined) ?? openAssistantTurn();
    emit({ type: "transcript", role: "assistant", turnId, text, final: isFinal });
  };

  const events: Record<string, (body: Body) => void> = {
    contentStart(body) {
      const id = contentId(body);
      if (!id) return;
      const block = { role: textOrEmpty(body.role), type: textOrEmpty(body.type), stage: generationStage(body) };
      blocks.set(id, block);
      if (block.role === "USER" && block.type === "TEXT") {
        // An answer still open ends before the user's turn starts, and is not marked as
        // interrupted.
        endAssistantTurn(false);
        if (userTurn !== undefined) return;
        // Takes over the turn under which live words already show; with a new id the same words
        // would stand in two turns.
        userTurn = liveWords.takeReserved() ?? `user-${id}`;
        emit({ type: "turn-start", role: "user", turnId: userTurn });
      } else if (block.role === "ASSISTANT" && id !== NOVA_HOLD_CONTENT) {
        // The written form of an answer that has ended opens no turn, and hearAssistant gives its
        // words to the last one. A turn opened here would show the answer twice.
        const isLateText = block.type === "TEXT" && block.stage === "FINAL" && assistantTurn === undefined;
        if (isLateText) return;
        const turnId = openAssistantTurn();
        if (block.type === "AUDIO") voiced.set(id, turnId);
      }
    },
    textOutput(body) {
      const id = contentId(body);
      const block = blocks.get(id);
      const role = block?.role ?? textOrEmpty(body.role);
      const text = textOrEmpty(body.content);
      if (role === "USER") hearUser(id, text);
      else if (role === "ASSISTANT") hearAssistant(text, block?.stage ?? "");
    },
    [NOVA_LIVE_WORDS_EVENT](body) {
      const utteranceId = textOrEmpty(body.utteranceId);
      if (!utteranceId) return;
      // Once the open turn has its final words, further live words belong to the next turn, for
      // which update then reserves an id.
      const openTurn = userTurn === finalUserTurn ? undefined : userTurn;
      const heard = liveWords.update(utteranceId, textOrEmpty(body.text), openTurn);
      if (heard) emit({ type: "transcript", role: "user", ...heard, final: false, cumulative: true });
    },
    audioOutput(body) {
      const id = contentId(body);
      const sound = textOrEmpty(body.content);
      if (!sound) return;
      const isHold = id === NOVA_HOLD_CONTENT;
      // Hold sound opens no answer and gets a new id after each new call: hold-0 before the first,
      // hold-1 after it. Other sound stays with the turn its block began in, even when that turn
      // has ended since.
      const turnId = isHold ? `hold-${calls.size}` : (voiced.get(id) ?? openAssistantTurn());
      if (!isHold) voiced.set(id, turnId);
      emit({ type: "audio", turnId, pcm: base64ToBytes(sound) });
    },
    toolUse(body) {
      const toolUseId = textOrEmpty(body.toolUseId);
      const name = textOrEmpty(body.toolName);
      // Without an id the result could not be matched to its call, and without a name there is no
      // tool to run.
      if (!toolUseId || !name) return;
      calls.add(toolUseId);
      emit({ type: "tool-call", toolUseId, name, input: toolInput(body.content) });
    },
    contentEnd(body) {
      const id = contentId(body);
      if (!id) return;
      const block = blocks.get(id);
      blocks.delete(id);
      if (body.stopReason === "INTERRUPTED") endAssistantTurn(true);
      if (block?.role === "USER" && block.type === "TEXT" && userTurn !== undefined) {
        const turnId = userTurn;
        userTurn = undefined;
        emit({ type: "turn-end", role: "user", turnId, interrupted: false });
      }
      if (block?.role === "ASSISTANT" && block.type === "AUDIO") {
        voiced.delete(id);
        // Sound that stops for another reason leaves the answer open for further blocks.
        if (body.stopReason === "END_TURN") endAssistantTurn(false);
      }
    },
    usageEvent: (provider) => emit({ type: "usage", provider }),
  };

  // The order matters: settings and instructions, then the history, then the microphone's block.
  // The "ready" comes last, when sound has a block to go into.
  write.start(setup);
  for (const { role, text } of historyWindow(setup.history, maxHistoryChars)) {
    // Not interactive, as these words were said before and ask for no answer.
    write.text(role === "user" ? "USER" : "ASSISTANT", text, false);
  }
  write.startAudio();
  emit({ type: "ready" });

  return {
    sendAudio: write.audio,
    endUserAudio() {
      // Zeros are silence in PCM, at two bytes a sample: at 16 kHz, 32 ms make 32 × 16000 × 2 /
      // 1000 = 1024 bytes.
      const silence = new Uint8Array((SILENCE_PIECE_MS * MICROPHONE_RATE * 2) / 1000);
      // Rounds up to whole pieces, so 810 ms would take 26. They are written at once, not at the
      // pace of speech.
      for (let ms = 0; ms < releaseSilenceMs; ms += SILENCE_PIECE_MS) write.audio(silence);
    },
    sendText: (text) => write.text("USER", text, true),
    sendToolResult(toolUseId, result, toolName) {
      const content = resultText(result);
      if (calls.has(toolUseId)) write.toolResult(toolUseId, content);
      // The call came over an earlier connection, of which this model knows nothing but the history.
      else write.text("USER", `(The result of the earlier ${toolName} request: ${content})`, true);
    },
    interrupt() {
      // The model hears in the sound that the user speaks over it.
    },
    close: write.end,
    // Takes text or bytes. A frame that is not JSON is reported as an error, while JSON without an
    // event object is passed over. Several events in one frame are handled one after another.
    receive(data) {
      const frame = parsed(typeof data === "string" ? data : new TextDecoder().decode(data));
      if (frame === undefined) {
        emit({
          type: "error",
          code: "protocol",
          message: "the gateway sent a frame that is not JSON",
          retryable: false,
        });
      } else if (isRecord(frame) && isRecord(frame.event)) {
        for (const [name, body] of Object.entries(frame.event)) {
          // Object.hasOwn keeps out inherited names: an event called "constructor" would otherwise
          // find a function to call.
          if (isRecord(body) && Object.hasOwn(events, name)) events[name]?.(body);
        }
      }
    },
  };
}
const contentId = (body: Body): string => textOrEmpty(body.contentId) || textOrEmpty(body.contentName);

/** Nothing for a text that is not JSON. */
function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

/**
 * The fields come as an object or as JSON in a string. Anything but the two known stages becomes
 * empty, which hearAssistant takes as final but contentStart does not take as late text.
 */
function generationStage({ additionalModelFields: fields }: Body): string {
  const read = typeof fields === "string" ? parsed(fields) : fields;
  const stage = isRecord(read) ? read.generationStage : undefined;
  return stage === "FINAL" || stage === "SPECULATIVE" ? stage : "";
}

/** The model says in its text, as JSON, that the user has spoken over it. */
function isInterruption(text: string): boolean {
  // Only text that begins with a brace is parsed. If it is not JSON, or lacks interrupted: true,
  // it stays part of the answer.
  const said = text.trim().startsWith("{") ? parsed(text) : undefined;
  return isRecord(said) && said.interrupted === true;
}

/**
 * JSON text is parsed, other text such as "the lease" stays a string, and missing content becomes
 * an empty object.
 */
function toolInput(content: unknown): unknown {
  if (typeof content !== "string") return isRecord(content) ? content : {};
  const input = parsed(content);
  return input === undefined ? content : input;
}

/**
 * The result is always wrapped into an object when it is not one: the list ["a"] becomes
 * {"result":["a"]}.
 */
function resultText(result: ToolResult): string {
  if (result.status === "error") return JSON.stringify({ error: result.message });
  return JSON.stringify(isRecord(result.content) ? result.content : { result: result.content });
}

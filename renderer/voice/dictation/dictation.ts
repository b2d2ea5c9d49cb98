/** One dictation: from the microphone to the gateway, and as words into the field where the caret was. */
import { shorten } from "../../../shared/text/cut-text";
import { errName, notify, reportCaught, reportError, tellFailure } from "../../kit";
import { sleepUntilOnline } from "../../platform/session/token-refresh-rules";
import { createMicrophoneCapture } from "../audio/capture";
import { readVoiceDeviceId } from "../audio/microphone-choice";
import { meterMic } from "../audio/microphone-meter";
import { MICROPHONE_RATE } from "../audio/pcm";
import { micError } from "../session/errors";
import { vlog } from "../voice-log";
import { stripWakePhrase } from "../words/requests-to-the-app";
import { fieldInbox } from "./field-inbox";

/** How long the last words may take after the user has stopped: the gateway tells its own troubles sooner. */
const DRAIN_MS = 15_000;
/** Ten minutes of sound, kept to be heard anew when a connection breaks off. */
const MAX_KEPT_BYTES = 10 * 60_000 * 32;
const MAX_LOSSES = 2;
/** A network that has changed is back by then. */
const OUTAGE_MS = 10_000;
const OUTAGE_CHECK_MS = 1000;
const NORMAL_CLOSE = 1000;
/** From here on the gateway itself says why. */
const FIRST_REFUSAL = 4000;
/** Of words that a notice gives back. */
const SHOWN_CHARS = 200;
const AREA = "voice-dictation";
const LOST = "Dictation ended: the connection was lost. What was heard is in the text.";
const REFUSED = "Dictation needs the microphone. Allow Tolvo Law to use it, then try again.";
const LATE = "The last words may be missing: the speech service took too long. Check the end of the text.";
const PLACELESS = "These words could not be put into the text:";
const NO_MICROPHONE = "The microphone doesn't work. Choose another one in Settings, under Voice.";

/** Sound of a microphone that is open already. */
export type DictationSource = {
  /** What was heard just before somebody was noticed to speak. */
  replay: readonly Uint8Array[];
  subscribe: (take: (pcm: Uint8Array) => void) => () => void;
};
export type DictationHandle = {
  stop: () => void;
  /** Settles when all its words are in the text. */
  placed: Promise<void>;
};
type DictationOptions = {
  source?: DictationSource;
  matterId?: string;
  /** An earlier dictation into the same text: a short word is written down sooner than the long sentence before it. */
  after?: Promise<void> | undefined;
};

/** What a test gives in place of this computer's sound and the network. */
type DictationEquipment = {
  createCapture?: typeof createMicrophoneCapture;
  createSocket?: (address: string, protocols: string[]) => WebSocket;
};

export function startDictation(
  element: HTMLElement,
  { source, matterId, after }: DictationOptions = {},
  equipment: DictationEquipment = {},
): DictationHandle {
  const { createCapture = createMicrophoneCapture, createSocket = (...to) => new WebSocket(...to) } = equipment;
  const inbox = fieldInbox(element);
  const startedAt = performance.now();
  let socket: WebSocket | undefined;
  let isStopped = false;
  let isFinished = false;
  let isNext = after === undefined;
  let words = "";
  let updates = 0;
  const sound: Uint8Array[] = [];
  let soundBytes = 0;
  let losses = 0;
  let lostAt = 0;
  let drain: ReturnType<typeof setTimeout> | undefined;

  const isOpen = () => socket?.readyState === WebSocket.OPEN;
  const take = (pcm: Uint8Array) => {
    if (isStopped || isFinished) return;
    // Nobody sees any more that it listens.
    if (!element.isConnected) return stop();
    soundBytes += pcm.byteLength;
    if (soundBytes <= MAX_KEPT_BYTES) sound.push(pcm.slice());
    if (isOpen()) socket?.send(pcm.slice());
  };

  const failMicrophone = (error: unknown) => {
    const { code } = micError(error);
    fail(errName(error), code === "mic-permission" ? REFUSED : NO_MICROPHONE);
  };
  const listen = (): (() => void) => {
    if (source) {
      source.replay.forEach(take);
      return source.subscribe(take);
    }
    const deviceId = readVoiceDeviceId();
    const onAudio = (pcm: Uint8Array) => {
      meterMic(pcm);
      take(pcm);
    };
    const options = { sampleRate: MICROPHONE_RATE, ...(deviceId && { deviceId }), onAudio };
    const microphone = createCapture({ ...options, onError: failMicrophone });
    microphone.start().catch(failMicrophone);
    return () => void microphone.stop();
  };

  const finish = (reason: string) => {
    if (isFinished) return;
    isFinished = true;
    clearTimeout(drain);
    stopListening();
    inbox.setVoice("off");
    if (isNext) place();
    vlog("dictation", { reason, chars: words.length, updates, ms: Math.round(performance.now() - startedAt) });
    socket?.close();
  };

  let tellPlaced = () => {};
  const placed = new Promise<void>((done) => {
    tellPlaced = done;
  });
  const place = () => {
    try {
      if (!words) inbox.clear();
      else if (!inbox.keep(words)) handBack(words);
    } catch (error) {
      reportError(AREA, error);
      handBack(words);
    }
    inbox.release();
    tellPlaced();
  };
  after?.then(() => {
    isNext = true;
    inbox.comeNext();
    if (isFinished) place();
    else if (words) inbox.show(words);
  });

  /** What was heard until then stays. */
  const fail = (reason: string, told: string) => {
    if (isFinished) return;
    reportCaught(AREA, reason);
    finish(reason);
    notify(told, { tone: "bad" });
  };

  const hear = (message: unknown) => {
    const { text, done } = readAnswer(message);
    // Heard anew, the words begin again at the first; those that stand there already stay meanwhile.
    const isBehind = losses > 0 && !done && (text?.length ?? 0) < words.length;
    if (text && !isBehind) {
      words = source ? stripWakePhrase(text) : text;
      updates += 1;
      if (isNext) inbox.show(words);
    }
    if (done) finish("done");
  };

  const connect = async (): Promise<void> => {
    const pass = await api.voice.getSessionPass();
    if (isFinished) return;
    if ("error" in pass) {
      const isOutage = pass.code === "network" && Date.now() - lostAt < OUTAGE_MS;
      if (!isOutage) return fail(pass.code || "no-pass", pass.error);
      await sleepUntilOnline(OUTAGE_CHECK_MS);
      return connect();
    }
    const address = pass.url.replace(/\/session$/, "/dictate");
    const matter = matterId ? `?matter=${encodeURIComponent(matterId)}` : "";
    const opened = createSocket(address + matter, ["bearer", pass.ticket]);
    socket = opened;
    opened.binaryType = "arraybuffer";
    opened.onopen = () => {
      for (const pcm of sound) opened.send(pcm.slice());
      if (isStopped) opened.send("end");
    };
    opened.onmessage = ({ data }) => {
      if (!isFinished) hear(data);
    };
    opened.onclose = ({ code, reason }) => {
      if (isFinished) return;
      if (code === NORMAL_CLOSE) return finish("closed");
      const isRefused = code >= FIRST_REFUSAL || reason !== "";
      if (isRefused || losses === MAX_LOSSES || soundBytes > MAX_KEPT_BYTES) {
        return fail(`closed-${code}`, reason || LOST);
      }
      losses++;
      lostAt = Date.now();
      open();
    };
  };
  const open = () => void connect().catch((error) => fail(errName(error), LOST));

  const stop = () => {
    if (isStopped || isFinished) return;
    isStopped = true;
    stopListening();
    inbox.setVoice("off");
    if (isOpen()) socket?.send("end");
    drain = setTimeout(() => fail("drain-timeout", LATE), DRAIN_MS);
  };

  let stopListening = () => {};
  inbox.setVoice("hearing");
  vlog("dictation", { source: source ? "open-mic" : "mic" });
  stopListening = listen();
  open();

  return { stop, placed };
}

/** What was said can't be said again from memory. */
function handBack(words: string): void {
  const copy = () => navigator.clipboard.writeText(words).catch(tellFailure(AREA));
  notify(`${PLACELESS} “${shorten(words, SHOWN_CHARS)}”`, { tone: "bad", action: { label: "Copy", run: copy } });
}

/** Everything heard so far, and whether that is all. */
function readAnswer(message: unknown): { text?: string; done?: boolean } {
  if (typeof message !== "string") return {};
  try {
    const { text, done } = Object(JSON.parse(message)) as { text?: unknown; done?: unknown };
    return { ...(typeof text === "string" && { text: text.trim() }), done: done === true };
  } catch {
    return {};
  }
}

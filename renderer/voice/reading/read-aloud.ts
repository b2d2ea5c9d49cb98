/**
 * Reads texts aloud, one after the other, and holds the place to which spoken words go. One a window: `chatSpeaker`.
 * A halt makes all that was begun stale; it stops at its next step.
 */
import { errKind, reportCaught } from "../../kit";
import { createValueStore } from "../../kit/value-store";
import { vlog } from "../voice-log";
import { setVoiceMuted, useReadAloudOn, useVoiceLive } from "../voice-switches";
import { speechChunks } from "./speech-chunks";

export type InboxOptions = { keep?: boolean; acknowledged?: boolean };

/** Where the window's current screen takes spoken words. */
export type ChatInbox = {
  /** Words that were begun in a chat still reach it when another screen is shown. */
  chatId?: string | undefined;
  /** True when the words were taken. */
  send: (text: string, options?: InboxOptions) => boolean;
  keep: (text: string) => boolean;
  /** The user begins to talk: what is asked only later is not what the words answer. */
  begin?: () => void;
  /** Removes kept words that were not meant for this place after all, unless they have been changed since. */
  takeBack?: (text: string) => void;
  show: (text: string) => void;
  clear: () => void;
  setVoice: (state: "off" | "ready" | "hearing", hint?: string, label?: string) => void;
  names: readonly string[];
  cancel?: () => void;
};

/** After the user has stopped talking, before what waited is read. */
const AFTER_USER_MS = 1200;

type Playback = { play: (text: Promise<AudioBuffer>, isStale: () => boolean) => Promise<void>; halt: () => void };
type Dependencies = {
  fetchSpeech: (text: string) => Promise<AudioBuffer>;
  playback: Playback;
};

export function createChatSpeaker({ fetchSpeech, playback }: Dependencies) {
  const speaking = createValueStore(false);
  const inbox = createValueStore<ChatInbox | undefined>(undefined);
  /** The newest takes the words; what it covers may be gone before it. */
  let inboxes: ChatInbox[] = [];
  let generation = 0;
  let queue: Promise<unknown> = Promise.resolve();
  let pending = 0;
  const userTalking = createValueStore(false);
  let held: string | undefined;
  let holdTimer: ReturnType<typeof setTimeout> | undefined;

  const halt = () => {
    generation++;
    queue = Promise.resolve();
    pending = 0;
    playback.halt();
    speaking.set(false);
  };

  const read = async (text: string, isStale: () => boolean) => {
    const chunks = speechChunks(text);
    if (chunks.length === 0 || isStale()) return;
    speaking.set(true);
    vlog("read", { chunks: chunks.length, chars: text.length });
    const fetchAt = (at: number) => {
      const chunk = chunks[at];
      if (chunk === undefined) return undefined;
      const speech = fetchSpeech(chunk);
      speech.catch(() => {}); // It counts when its turn comes.
      return speech;
    };
    let next = fetchAt(0);
    try {
      for (let at = 0; next; at++) {
        const speech: Promise<AudioBuffer> = next;
        await speech;
        if (isStale()) return;
        next = fetchAt(at + 1);
        await playback.play(speech, isStale);
        if (isStale()) return;
      }
      vlog("read-done");
    } catch (error) {
      vlog("read-failed", { why: errKind(error), stale: isStale() });
      if (!isStale()) throw error;
    }
  };

  const speak = (text: string, options: { queue?: boolean } = {}): Promise<void> => {
    if (userTalking.get() && inbox.get()) {
      vlog("read-held", { chars: text.length, replaced: held !== undefined });
      held = text;
      return Promise.resolve();
    }
    if (!options.queue) stop();
    const own = generation;
    const isStale = () => own !== generation;
    pending++;
    const reading = queue.then(() => read(text, isStale));
    queue = reading.catch(() => {});
    return reading.finally(() => {
      if (isStale()) return;
      pending = Math.max(0, pending - 1);
      if (pending === 0) speaking.set(false);
    });
  };

  const stop = () => {
    held = undefined;
    clearTimeout(holdTimer);
    halt();
  };

  const readHeld = () => {
    const text = held;
    held = undefined;
    if (text === undefined) return;
    vlog("read-after-hold", { chars: text.length });
    speak(text, { queue: true }).catch((error) => reportCaught("chat-voice-speak", errKind(error)));
  };

  return {
    speak,
    stop,
    useSpeaking: speaking.use,
    isSpeaking: speaking.get,
    /** Returns its end. */
    addInbox(added: ChatInbox): () => void {
      inboxes = [...inboxes, added];
      inbox.set(added);
      return () => {
        inboxes = inboxes.filter((one) => one !== added);
        inbox.set(inboxes.at(-1));
      };
    },
    inbox: inbox.get,
    useInbox: inbox.use,
    useUserTalking: userTalking.use,
    /** While somebody talks into a chat nothing is read; the newest text waits. */
    setUserTalking(on: boolean): void {
      if (on === userTalking.get()) return;
      userTalking.set(on);
      clearTimeout(holdTimer);
      if (on && inbox.get()) halt();
      if (!on && held !== undefined) holdTimer = setTimeout(readHeld, AFTER_USER_MS);
    },
  };
}

function createPlayback(): Playback & { decode: (audio: Uint8Array) => Promise<AudioBuffer> } {
  let context: AudioContext | undefined;
  let source: AudioBufferSourceNode | undefined;
  const output = () => {
    if (!context || context.state === "closed") context = new AudioContext();
    return context;
  };
  return {
    decode: (audio) => output().decodeAudioData(audio.slice().buffer),
    async play(speech, isStale) {
      const buffer = await speech;
      if (isStale()) return;
      const to = output();
      const playing = new AudioBufferSourceNode(to, { buffer });
      playing.connect(to.destination);
      source = playing;
      if (to.state === "suspended") to.resume().catch(() => {});
      await new Promise<void>((done) => {
        playing.onended = () => done();
        playing.start();
      });
    },
    halt() {
      try {
        source?.stop();
      } catch {
        // It had not begun.
      }
      source = undefined;
    },
  };
}

const playback = createPlayback();

const speaker = createChatSpeaker({
  playback,
  fetchSpeech: async (text) => {
    const answer = await api.voice.speak(text);
    if (!("audio" in answer)) throw new Error(answer.error || "Couldn't read that aloud.");
    return playback.decode(answer.audio);
  },
});

/** The chat speaker as the screens reach it. */
export const chatSpeaker = {
  ...speaker,
  useReadAloud: useReadAloudOn,
  setReadAloud: (on: boolean): void => setVoiceMuted(!on),
  useTalkLive: useVoiceLive,
};

/** Plays the far side of a spoken conversation in tests: the gateway, the microphone, the speakers and the screen. */
import { arrayBufferToBase64 } from "../platform/bytes";
import type { CaptureOptions, MicrophoneCapture } from "./audio/capture";
import type { PcmPlayer, PlayerOptions } from "./audio/player";
import { noteDrawn, pendingConfirm } from "./confirmation/pending";
import type { VoiceSocket } from "./session/connection";

/** 200 ms of it: as much as it takes to be noticed. */
export const SPEECH = new Uint8Array(new Int16Array(3200).fill(9000).buffer);

/** The gateway's end of one connection, which a test accepts, feeds and breaks. */
export class PlayedGateway implements VoiceSocket {
  readyState = 0;
  binaryType = "";
  onopen: VoiceSocket["onopen"] = null;
  onmessage: VoiceSocket["onmessage"] = null;
  onclose: VoiceSocket["onclose"] = null;
  /** What reached it: names of events, and the text of those that carry any. */
  heard: string[] = [];
  closedWith: number | undefined;
  readonly token: string | undefined;

  constructor(
    readonly address: string,
    [, token]: string[],
  ) {
    this.token = token;
  }
  accept() {
    this.readyState = 1;
    this.onopen?.();
  }
  send = (frame: string) => {
    const [[name, body]] = Object.entries<Record<string, string>>(JSON.parse(frame).event) as [
      [string, Record<string, string>],
    ];
    if (name === "textInput" || name === "toolResult") this.heard.push(`${name} ${body.content}`);
    else if (name === "audioInput") this.heard.push(/^A*=*$/.test(body.content ?? "") ? "silence" : "sound");
  };
  close = (code: number) => {
    this.readyState = 3;
    this.closedWith = code;
  };
  says(event: Record<string, object>) {
    this.onmessage?.({ data: JSON.stringify({ event }) });
  }
  drops(code = 1006, reason = "") {
    this.readyState = 3;
    this.onclose?.({ code, reason });
  }
  hears(text: string, id = text) {
    this.says({ contentStart: { contentId: id, role: "USER", type: "TEXT" } });
    this.says({ textOutput: { contentId: id, content: text } });
    this.says({ contentEnd: { contentId: id } });
  }
  answers(text: string, isWhole = true) {
    this.says({ contentStart: { contentId: "text", role: "ASSISTANT", type: "TEXT" } });
    this.says({ textOutput: { contentId: "text", content: text } });
    this.says({ contentStart: { contentId: "sound", role: "ASSISTANT", type: "AUDIO" } });
    this.sounds();
    if (isWhole) this.says({ contentEnd: { contentId: "sound", stopReason: "END_TURN" } });
  }
  sounds() {
    this.says({ audioOutput: { contentId: "sound", content: arrayBufferToBase64(new Uint8Array(480)) } });
  }
}

/** Where a test has no screen: the question that waits can be seen from now on. */
export function drawQuestion() {
  const request = pendingConfirm();
  if (request) noteDrawn(request);
}

/** Give `createCapture` and `createPlayer` to a conversation; speak through `microphone`, listen to `speakers`. */
export function playedSound() {
  const microphone = { isOpen: false, hear: (_frame: Uint8Array) => {} };
  const speakers = { isPlaying: false, finish: () => {} };
  return {
    microphone,
    speakers,
    createCapture: ({ onAudio, sampleRate = 16_000 }: CaptureOptions): MicrophoneCapture => ({
      get isCapturing() {
        return microphone.isOpen;
      },
      sampleRate,
      start: async () => {
        microphone.isOpen = true;
        microphone.hear = (frame) => microphone.isOpen && onAudio(frame);
      },
      stop: async () => {
        microphone.isOpen = false;
      },
    }),
    createPlayer: ({ onDrained }: PlayerOptions): PcmPlayer => ({
      get isPlaying() {
        return speakers.isPlaying;
      },
      enqueue() {
        speakers.isPlaying = true;
        speakers.finish = () => {
          speakers.isPlaying = false;
          onDrained?.();
        };
      },
      stop() {
        speakers.isPlaying = false;
      },
      close: async () => {},
    }),
  };
}

/** Writes the events that the window sends over one connection: each in a frame of its own. */
import { arrayBufferToBase64 } from "../../platform/bytes";
import { MICROPHONE_RATE, SPEECH_RATE } from "../audio/pcm";
import type { Endpointing, VoiceSessionSetup } from "./protocol";

export type NovaSettings = {
  maxTokens: number;
  topP: number;
  temperature: number;
  /** Instead of the voice that the conversation asks for. */
  voiceId: string;
  newId: () => string;
};

/**
 * High sensitivity takes a shorter pause for the end of a turn, hence "fast". The Record type
 * makes a new kind of endpointing fail to compile until it has an entry.
 */
const NOVA_ENDPOINTING: Record<Endpointing, string> = { fast: "HIGH", balanced: "MEDIUM", relaxed: "LOW" };
const DEFAULT_VOICE = "matthew";
const PLAIN_TEXT = { mediaType: "text/plain" };
/**
 * Describes sound in both directions, which differ here only in their sample rate.
 */
const speech = (sampleRateHertz: number) => ({
  mediaType: "audio/lpcm",
  sampleRateHertz,
  sampleSizeBits: 16,
  channelCount: 1,
  audioType: "SPEECH",
  encoding: "base64",
});

/**
 * The names of the prompt and of the microphone's block are drawn once, because later events must
 * repeat them. Callers use start first, then the texts of the history, then startAudio, and end
 * last.
 */
export function novaWriter(settings: Partial<NovaSettings>, send: (frame: string) => void) {
  const { maxTokens = 1024, topP = 0.9, temperature = 0.7, newId = () => crypto.randomUUID() } = settings;
  const promptName = newId();
  const audioName = newId();
  let isClosed = false;

  const write = (name: string, body: object) => {
    // Drops whatever comes after end without an error, so a late tool result needs no check by its
    // caller.
    if (!isClosed) send(JSON.stringify({ event: { [name]: body } }));
  };
  const writeBlock = (start: object, content: string, value: string) => {
    // A fresh name ties the three events together and keeps them apart from the microphone's
    // block, which may be open meanwhile.
    const block = { promptName, contentName: newId() };
    write("contentStart", { ...block, ...start });
    write(content, { ...block, content: value });
    write("contentEnd", block);
  };
  // Interactive marks words that the model should answer now; instructions and history go without
  // it.
  const text = (role: "SYSTEM" | "USER" | "ASSISTANT", value: string, interactive: boolean) =>
    writeBlock({ type: "TEXT", interactive, role, textInputConfiguration: PLAIN_TEXT }, "textInput", value);

  return {
    start({ instructions, voice, tools, endpointing }: VoiceSessionSetup) {
      write("sessionStart", {
        inferenceConfiguration: { maxTokens, topP, temperature },
        turnDetectionConfiguration: { endpointingSensitivity: NOVA_ENDPOINTING[endpointing] },
      });
      // A voice in the settings wins over the one the conversation asks for, and the default comes
      // last. With no tools, spreading false adds nothing, so both tool entries are left out.
      write("promptStart", {
        promptName,
        textOutputConfiguration: PLAIN_TEXT,
        audioOutputConfiguration: { ...speech(SPEECH_RATE), voiceId: settings.voiceId ?? voice ?? DEFAULT_VOICE },
        ...(tools.length > 0 && {
          toolUseOutputConfiguration: { mediaType: "application/json" },
          toolConfiguration: {
            tools: tools.map(({ name, description, inputSchema }) => ({
              toolSpec: { name, description, inputSchema: { json: JSON.stringify(inputSchema) } },
            })),
          },
        }),
      });
      text("SYSTEM", instructions, false);
    },
    text,
    /** Stays open as long as the connection: all that the microphone hears goes into it. */
    startAudio: () =>
      write("contentStart", {
        promptName,
        contentName: audioName,
        type: "AUDIO",
        interactive: true,
        role: "USER",
        audioInputConfiguration: speech(MICROPHONE_RATE),
      }),
    // Needs startAudio before it, which opens the block named here.
    audio: (pcm: Uint8Array) =>
      write("audioInput", { promptName, contentName: audioName, content: arrayBufferToBase64(pcm) }),
    // The call's id goes into the start of the block, where the model finds which call is
    // answered.
    toolResult(toolUseId: string, content: string) {
      const configuration = { toolUseId, type: "TEXT", textInputConfiguration: PLAIN_TEXT };
      const start = { interactive: false, type: "TOOL", role: "TOOL", toolResultInputConfiguration: configuration };
      writeBlock(start, "toolResult", content);
    },
    // Closes from the inside out: sound, prompt, session. The flag is set last, or these three
    // would be dropped themselves; a second call writes nothing.
    end() {
      write("contentEnd", { promptName, contentName: audioName });
      write("promptEnd", { promptName });
      write("sessionEnd", {});
      isClosed = true;
    },
  };
}

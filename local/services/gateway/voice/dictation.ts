/** Dictation: turns what a person says into text while they speak, with one last version at the end. */
import type { Ear, Partner } from "./partner";
import { BYTES_A_MS } from "./sound";

/** Writes down what arrives, everything anew with each answer, until the window says that it was all. */
export function createDictation(options: {
  partner: Partner;
  answer: (answer: { text: string; done: boolean }) => void;
  note: (what: object) => void;
}) {
  const { partner, answer, note } = options;
  const ear: Ear = partner.listen((text) => answer({ text, done: false }));
  let bytes = 0;
  return {
    take(pcm: Buffer): void {
      bytes += pcm.length;
      ear.take(pcm);
    },
    async end(): Promise<void> {
      const text = await ear.finish();
      note({ dictatedMs: Math.round(bytes / BYTES_A_MS), words: text });
      answer({ text, done: true });
    },
  };
}

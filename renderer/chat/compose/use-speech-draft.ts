import { type RefObject, useRef, useState } from "react";
import { focusAtEnd } from "../../kit";

/** Where the chat's voice control stands: it may be off, ready to listen, or hear somebody speak. */
export type ComposerVoiceState = { state: "off" | "ready" | "hearing"; hint?: string; label?: string };

/** Spoken words in the composer: shown while they are heard, then sent, kept or withdrawn. */
export function useSpeechDraft(options: {
  text: string;
  change: (text: string) => void;
  canSend: boolean;
  send: (text: string) => void;
  field: RefObject<HTMLTextAreaElement | null>;
}) {
  const { text, change, field } = options;
  const [voice, setVoice] = useState<ComposerVoiceState>({ state: "off" });
  /** The draft as it stood before the words that are being heard. */
  const base = useRef<string>(undefined);
  const settle = (words: string): string => {
    const settled = `${base.current ?? text}${words}`.trim();
    base.current = undefined;
    change(settled);
    return settled;
  };
  return {
    voice,
    handle: {
      showSpeech(words: string) {
        base.current ??= text && !text.endsWith(" ") ? `${text} ` : text;
        change(`${base.current}${words}`.trimStart());
      },
      /** False, with the words left in the draft, when they can't be sent now. */
      sendSpeech(words: string): boolean {
        const settled = settle(words);
        if (!settled || !options.canSend) return false;
        options.send(settled);
        return true;
      },
      keepSpeech(words: string) {
        settle(words);
        requestAnimationFrame(() => focusAtEnd(field.current));
      },
      clearSpeech() {
        if (base.current === undefined) return;
        change(base.current.trimEnd());
        base.current = undefined;
      },
      setVoice: (state: ComposerVoiceState["state"], hint?: string, label?: string) => setVoice({ state, hint, label }),
    },
  };
}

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
  const { change, field } = options;
  const [voice, setVoice] = useState<ComposerVoiceState>({ state: "off" });
  /** Words come faster than the draft is drawn. */
  const text = useRef(options.text);
  text.current = options.text;
  /** The words that are being heard, as they stand in the draft. */
  const shown = useRef<string>(undefined);

  const write = (draft: string) => {
    text.current = draft;
    change(draft);
  };
  /** What is typed meanwhile stays as it is; words that the user has changed are theirs. */
  const place = (words: string) => {
    const draft = text.current;
    if (shown.current === undefined) write(draft + (draft && !/\s$/.test(draft) ? " " : "") + words);
    else {
      const at = draft.lastIndexOf(shown.current);
      if (at < 0) return;
      write(draft.slice(0, at) + words + draft.slice(at + shown.current.length));
    }
    shown.current = words;
  };
  const settle = (words: string): string => {
    place(words);
    shown.current = undefined;
    return text.current.trim();
  };
  return {
    voice,
    handle: {
      showSpeech: place,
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
      takeBackSpeech(words: string) {
        if (text.current.endsWith(words)) write(text.current.slice(0, -words.length).trimEnd());
      },
      clearSpeech() {
        if (shown.current === undefined) return;
        place("");
        shown.current = undefined;
        write(text.current.trimEnd());
      },
      setVoice: (state: ComposerVoiceState["state"], hint?: string, label?: string) => setVoice({ state, hint, label }),
    },
  };
}

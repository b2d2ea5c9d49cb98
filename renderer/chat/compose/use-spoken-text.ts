/** Spoken words in the composer: shown while they are heard, then sent, kept or withdrawn. */
import { type RefObject, useLayoutEffect, useRef, useState } from "react";
import { focusAtEnd } from "../../kit";
import { chatDraftKey, readDraft } from "../../platform/unsent-text";

/** Where the chat's voice control stands: it may be off, ready to listen, or hear somebody speak. */
export type ComposerVoiceState = { state: "off" | "ready" | "hearing"; hint?: string; label?: string };

export function useSpeechDraft(options: {
  chatId: string | undefined;
  text: string;
  change: (text: string) => void;
  canSend: boolean;
  send: (text: string) => void;
  field: RefObject<HTMLTextAreaElement | null>;
}) {
  const { change, field, chatId } = options;
  const [voice, setVoice] = useState<ComposerVoiceState>({ state: "off" });
  /** Words come faster than the draft is drawn. */
  const text = useRef(options.text);
  text.current = options.text;
  /** The words that are being heard, as they stand in the draft, after those that the user has made their own. */
  const shown = useRef<{ words: string; taken: number }>(undefined);
  const heardIn = useRef(chatId);
  useLayoutEffect(() => {
    // A chat that was begun from here has taken them along; another chat's draft holds none of them.
    const moved = heardIn.current === undefined && chatId ? readDraft(chatDraftKey(chatId)) : "";
    heardIn.current = chatId;
    if (!shown.current?.words || !moved.endsWith(shown.current.words)) shown.current = undefined;
  }, [chatId]);

  const write = (draft: string) => {
    text.current = draft;
    change(draft);
  };
  /** What is typed meanwhile stays as it is; behind words that the user has changed come only those said since. */
  const place = (heard: string) => {
    const draft = text.current;
    const before = shown.current ?? { words: "", taken: 0 };
    const at = before.words ? draft.lastIndexOf(before.words) : -1;
    const taken = before.taken + (at < 0 ? countWords(before.words) : 0);
    const words = taken > 0 ? heard.split(/\s+/).slice(taken).join(" ") : heard;
    if (at >= 0) write(draft.slice(0, at) + words + draft.slice(at + before.words.length));
    else if (words) write(draft + (draft && !/\s$/.test(draft) ? " " : "") + words);
    shown.current = { words, taken };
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

const countWords = (text: string): number => text.split(/\s+/).filter(Boolean).length;

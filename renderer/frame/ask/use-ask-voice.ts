import { useEffect, useRef, useState } from "react";
import { useLatest } from "../../kit";
import { type ChatInbox, chatSpeaker } from "../../voice/reading/read-aloud";

export type AskVoice = { state: "off" | "ready" | "hearing"; label?: string | undefined };

const MOST_NAME_WORDS = 5;

/** Puts the user's spoken words into the ask palette for as long as it is open. */
export function useAskVoice(options: {
  text: string;
  setText: (text: string) => void;
  ask: () => void;
  close: () => void;
  /** Nobody has typed anything that would be lost with the palette. */
  byVoice: boolean;
  names: readonly string[];
}): AskVoice {
  const [voice, setVoice] = useState<AskVoice>({ state: "off" });
  const [toSend, setToSend] = useState<string>();
  const latest = useLatest(options);
  /** Words come faster than the field is drawn. */
  const field = useRef(options.text);
  field.current = options.text;
  useEffect(() => {
    /** The spoken words at the end of the field: the next take their place, and what was typed before them stays. */
    let spoken = "";
    const place = (words: string): string => {
      const { current } = field;
      const typed = current.endsWith(spoken) ? current.slice(0, current.length - spoken.length) : current;
      spoken = words && (/\S$/.test(typed) ? ` ${words}` : words);
      field.current = typed + spoken;
      latest.current.setText(field.current);
      return field.current;
    };
    const inbox: ChatInbox = {
      send(text) {
        setToSend(place(text));
        return true;
      },
      keep(text) {
        place(text);
        // A name that was misheard is said again; a question is gone on with.
        if (text.split(" ").length > MOST_NAME_WORDS) spoken = "";
        return true;
      },
      takeBack(text) {
        if (!spoken && field.current.endsWith(text)) spoken = text;
        place("");
      },
      show: (text) => void place(text),
      clear() {
        place("");
        if (latest.current.byVoice) latest.current.close();
      },
      setVoice: (state, _hint, label) => setVoice({ state, label }),
      cancel() {
        latest.current.setText("");
        latest.current.close();
      },
      get names() {
        return latest.current.names;
      },
    };
    return chatSpeaker.addInbox(inbox);
  }, [latest]);
  // Where a question goes depends on its words, so it is asked once the field shows them.
  const isDue = toSend !== undefined && toSend === options.text;
  useEffect(() => {
    if (!isDue) return;
    setToSend(undefined);
    latest.current.ask();
  }, [isDue, latest]);
  return voice;
}

/*
 * Gives one element the calls that a dictation makes, and hands them on to the words of a plain
 * field or of a formatted text, chosen once at the start. Interim words and clearing reach only a
 * plain field. The listening state goes out as an event before the stamp is used.
 */
import { VOICE_FIELD_EVENT } from "../../chat/compose/voice-field";
import type { ChatInbox } from "../reading/read-aloud";
import { createEditableWords } from "./editable-text";
import { listeningStamp } from "./listening-stamp";
import { isTextField } from "./target";
import { createFieldWords } from "./text-field";

type FieldInbox = ChatInbox & { comeNext: () => void; release: () => void };

/** Takes the words of one dictation like a chat does, but sends nothing: they stay in the field. */
export function fieldInbox(element: HTMLElement): FieldInbox {
  const field = isTextField(element) ? createFieldWords(element) : undefined;
  const text = field ? undefined : createEditableWords(element);
  const stamp = listeningStamp(element);
  const place = (words: string): boolean => field?.place(words) ?? text?.place(words) ?? false;
  return {
    send: place,
    keep: place,
    show: (words) => void field?.show(words),
    clear: () => field?.clear(),
    setVoice(state) {
      const event = new CustomEvent(VOICE_FIELD_EVENT, { cancelable: true, detail: { state } });
      // False from dispatchEvent means that a listener called preventDefault: the field shows its
      // state itself, and the stamp stays hidden.
      const showsItself = !element.dispatchEvent(event);
      if (state === "hearing" && !showsItself) stamp.show();
      else stamp.hide();
    },
    names: [],
    comeNext: () => text?.comeNext(),
    release: () => (field ?? text)?.release(),
  };
}

/** Which element takes spoken words instead of the assistant. */
import { useEffect, useState } from "react";

const TYPES = ["text", "search", "url", "tel"];

export type TextField = HTMLTextAreaElement | HTMLInputElement;
export const isTextField = (element: Element): element is TextField =>
  element instanceof HTMLTextAreaElement || element instanceof HTMLInputElement;

/** The element, when words can be dictated into it. A chat's message box is given its words in another way. */
export function dictationTarget(element: Element | null = document.activeElement): HTMLElement | undefined {
  if (!(element instanceof HTMLElement) || element.closest("[data-voice-chat]")) return undefined;
  if (!isTextField(element)) return element.isContentEditable ? element : undefined;
  const isWritable = !element.readOnly && !element.disabled;
  return isWritable && (element instanceof HTMLTextAreaElement || TYPES.includes(element.type)) ? element : undefined;
}

/** Whether somebody writes in a field that takes dictation. */
export function useEditingField(): boolean {
  const [isEditing, setIsEditing] = useState(() => dictationTarget() !== undefined);
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const look = () => setIsEditing(dictationTarget() !== undefined);
    // Between two fields nothing has the focus for a moment.
    const lookLater = () => {
      clearTimeout(timer);
      timer = setTimeout(look);
    };
    look();
    document.addEventListener("focusin", look);
    document.addEventListener("focusout", lookLater);
    return () => {
      clearTimeout(timer);
      document.removeEventListener("focusin", look);
      document.removeEventListener("focusout", lookLater);
    };
  }, []);
  return isEditing;
}

/** Whether an edited value of a client's record is saved, refused (no email address) or left as it was. */
import { readTyped } from "../../kit";

export type FieldKind = "text" | "email" | "date";
/** The text as it is now, and as it was when the edit began. */
export type Edit = { text: string; from: string };
export type EditResult = { step: "leave" } | { step: "refuse"; problem: string } | { step: "save"; text: string };

export function checkEdit(edit: Edit, field: { value: string; required: boolean; kind: FieldKind }): EditResult {
  const text = edit.text.trim();
  // What nobody touched here must not replace what a colleague has written meanwhile.
  const isUntouched = text === edit.from.trim() || text === field.value;
  if (isUntouched || (text === "" && field.required)) return { step: "leave" };
  if (field.kind === "email" && text !== "" && !isEmail(text)) {
    return { step: "refuse", problem: "That is not an email address." };
  }
  const problem = field.kind === "date" ? readTyped({ value: text, lies: "birth" })?.problem : undefined;
  return problem ? { step: "refuse", problem } : { step: "save", text };
}

const isEmail = (text: string): boolean => /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(text);

/** What a phone field shows while somebody types in it. */
import { formatPhone, typedLook } from "../../../shared/text/phone-number";

export { EXT, formatPhone, usDigits } from "../../../shared/text/phone-number";

export const normalizePhone = formatPhone;

/** The number while it is being typed. */
export function formatPhoneInput(typed: string): string {
  const text = typed.trimStart();
  if (text === "+" || text === "+1" || (text.startsWith("+") && !text.startsWith("+1"))) return text;
  const [, number, extension] = /^(.*?\d)\s*(?:extension|ext\.?|x)\s*(\d*)$/i.exec(text) ?? [];
  if (number !== undefined) {
    const look = formatPhoneInput(number);
    return look ? `${look} x${extension}` : text;
  }
  return typedLook(nationalDigits(text).slice(0, 10));
}

/** Whoever types in front of a number leaves the country's code in its middle. */
const nationalDigits = (text: string): string => text.replace("+1", "").replace(/\D/g, "").replace(/^1/, "");

/** What a phone field shows after a key. The caret stays behind the digit that was typed, not at the end. */
export function typePhone(field: HTMLInputElement): string {
  const caret = field.selectionStart ?? field.value.length;
  const text = formatPhoneInput(field.value);
  if (caret === field.value.length) return text;
  const digits = nationalDigits(field.value.slice(0, caret)).length;
  requestAnimationFrame(() => {
    if (field.value !== text || document.activeElement !== field) return;
    const at = placeBehind(text, digits);
    field.setSelectionRange(at, at);
  });
  return text;
}

function placeBehind(text: string, digits: number): number {
  let at = text.startsWith("+1") ? 2 : 0;
  for (let left = digits; left > 0 && at < text.length; at++) if (/\d/.test(text[at] ?? "")) left--;
  return at;
}

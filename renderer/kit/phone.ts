/**
 * How phone numbers are shown and stored, both alike: "+1 (555) 123-4567 x89"; foreign ones stay as they were typed.
 */

/** The number part up to its last digit, a marker, and the extension's digits. */
export const EXT = /^(.*?\d)\s*(?:extension|ext\.?|x|#)\s*(\d+)$/i;

/** The ten national digits of a US number; nothing for foreign numbers and for texts. */
export function usDigits(number: string): string | undefined {
  const text = number.trim();
  if ((text.startsWith("+") && !text.startsWith("+1")) || /[a-z]/i.test(text)) return undefined;
  const digits = text.replace(/\D/g, "");
  const national = digits.length === 11 && digits.startsWith("1") ? digits.slice(1) : digits;
  return national.length === 10 ? national : undefined;
}

export function formatPhone(stored = ""): string {
  const text = stored.replace(/\s+/g, " ").trim();
  const [, number = text, extension] = EXT.exec(text) ?? [];
  const national = usDigits(number);
  const look = national ? typedLook(national) : number;
  return extension ? `${look} x${extension}` : look;
}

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

function typedLook(digits: string): string {
  if (!digits) return "";
  if (digits.length <= 3) return `+1 (${digits}`;
  const start = `+1 (${digits.slice(0, 3)}) ${digits.slice(3, 6)}`;
  return digits.length <= 6 ? start : `${start}-${digits.slice(6)}`;
}

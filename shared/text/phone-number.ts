/**
 * How phone numbers are shown, stored and printed, all alike: "+1 (555) 123-4567 x89"; foreign ones stay as they were typed.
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

/** Of a number that may still lack digits. */
export function typedLook(digits: string): string {
  if (!digits) return "";
  if (digits.length <= 3) return `+1 (${digits}`;
  const start = `+1 (${digits.slice(0, 3)}) ${digits.slice(3, 6)}`;
  return digits.length <= 6 ? start : `${start}-${digits.slice(6)}`;
}

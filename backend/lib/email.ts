import { invalid } from "./errors";

/** The address as it is stored and compared; refuses what can't be one. */
export function cleanEmail(text: string): string {
  const email = text.trim().toLowerCase();
  return /^[^\s@<>"]+@[^\s@<>"]+\.[^\s@<>".]+$/.test(email) ? email : invalid("That is not an e-mail address.");
}

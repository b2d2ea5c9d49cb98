import { ConvexError, type Value } from "convex/values";

/**
 * Refuses a call with a code for the program and a whole sentence for the person, who reads it unchanged.
 * Anything else that is thrown counts as a passing fault, and callers try again.
 */
export function refuse(code: string, message: string, more: Record<string, Value> = {}): never {
  const refusal = new ConvexError({ code, message, ...more });
  // The console and reports of errors show this line: what else is told, such as a colleague's text, isn't theirs.
  refusal.message = JSON.stringify({ code, message });
  throw refusal;
}

export const invalid = (message: string): never => refuse("INVALID", message);
export const notFound = (message = "This is no longer there."): never => refuse("NOT_FOUND", message);

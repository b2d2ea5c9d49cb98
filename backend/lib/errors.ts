import { ConvexError, type Value } from "convex/values";

/**
 * Refuses a call with a code for the program and a whole sentence for the person, who reads it unchanged.
 * Anything else that is thrown counts as a passing fault, and callers try again.
 */
export function refuse(code: string, message: string, more: Record<string, Value> = {}): never {
  throw new ConvexError({ code, message, ...more });
}

export const invalid = (message: string): never => refuse("INVALID", message);
export const notFound = (message = "This is no longer there."): never => refuse("NOT_FOUND", message);

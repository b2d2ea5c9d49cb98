/** How a failed call is told to its caller: a refusal keeps its data, a fault only its number in our log. */
import { randomUUID } from "node:crypto";
import type { JSONValue } from "convex/values";
import { messageOf } from "../../../shared/reports";
import { StoreError } from "./store";

/** The caller's mistake: no such function, or arguments it does not take. Trying again would not help. */
export class BadCall extends Error {}

export type Failure = { errorMessage: string; errorData?: JSONValue };

export function toFailure(functionName: string, error: unknown): Failure {
  if (isRefusal(error)) return { errorMessage: error.message, errorData: error.data };
  if (error instanceof BadCall) return { errorMessage: error.message };
  const request = randomUUID().slice(0, 8);
  console.error(`${functionName} failed (request ${request}):`, error);
  const reason = error instanceof StoreError ? `: ${error.message}` : "";
  return { errorMessage: `[Request ID: ${request}] Server Error${reason}` };
}

/** The official API hands a refusal's data over as JSON text when it leaves a function. */
export function fromFunction(error: unknown): unknown {
  // Other errors may carry data too, but it is not meant for callers.
  if (!isRefusal(error)) return new Error(messageOf(error), { cause: error });
  if (typeof error.data === "string") error.data = JSON.parse(error.data);
  return error;
}

function isRefusal(error: unknown): error is Error & { data: JSONValue } {
  return typeof error === "object" && error !== null && Symbol.for("ConvexError") in error && "data" in error;
}

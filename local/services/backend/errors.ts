/** How a failed call is told to its caller: a refusal keeps its data, a fault only its number in our log. */
import { randomUUID } from "node:crypto";
import type { JSONValue } from "convex/values";
import { StoreError } from "./store";

/** The caller's mistake: no such function, or arguments it does not take. Trying again would not help. */
export class BadCall extends Error {}

export type Failure = { errorMessage: string; errorData?: JSONValue };

export function toFailure(functionName: string, error: unknown): Failure {
  const data = errorData(error);
  if (data !== undefined) return { errorMessage: messageOf(error), errorData: data };
  if (error instanceof BadCall) return { errorMessage: error.message };
  const request = randomUUID().slice(0, 8);
  console.error(`${functionName} failed (request ${request}):`, error);
  const reason = error instanceof StoreError ? `: ${error.message}` : "";
  return { errorMessage: `[Request ID: ${request}] Server Error${reason}` };
}

/** What a function refused with, or undefined for every other error. */
export function errorData(error: unknown): JSONValue | undefined {
  return typeof error === "object" && error !== null && "data" in error ? (error.data as JSONValue) : undefined;
}

export function messageOf(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}

/** The official API hands a refusal's data over as JSON text when it leaves a function. */
export function withReadableData(error: unknown): unknown {
  if (typeof error === "object" && error !== null && Symbol.for("ConvexError") in error && "data" in error) {
    if (typeof error.data === "string") error.data = JSON.parse(error.data);
  }
  return error;
}

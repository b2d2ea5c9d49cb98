/** The messages of the official client's live connection; `convex/browser` holds the other end. */
import type { JSONValue } from "convex/values";

export type ClientMessage =
  | { type: "Connect"; sessionId: string; clientTs?: number }
  | { type: "Authenticate"; tokenType: "User" | "Admin"; value: string; baseVersion: number }
  | { type: "Authenticate"; tokenType: "None"; baseVersion: number }
  | { type: "ModifyQuerySet"; baseVersion: number; newVersion: number; modifications: QueryChange[] }
  | { type: "Mutation" | "Action"; requestId: number; udfPath: string; args: JSONValue[] }
  | { type: "Event" };

type QueryChange =
  | { type: "Add"; queryId: number; udfPath: string; args: JSONValue[]; journal?: string | null }
  | { type: "Remove"; queryId: number };

/** Where a client stands. It refuses a transition that does not begin where the last one ended. */
export type StateVersion = { querySet: number; identity: number; ts: number };

/** Versions travel as unsigned 64-bit numbers, lowest byte first. */
export function encodeVersion(version: number): string {
  const bytes = Buffer.alloc(8);
  bytes.writeBigUInt64LE(BigInt(version));
  return bytes.toString("base64");
}

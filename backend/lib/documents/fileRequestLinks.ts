import { hex } from "../../../shared/sha256";
import type { Id } from "../../_generated/dataModel";
import { services } from "../backendSettings";

/**
 * The secret of an upload link. It is made from the request and a key that only the backend has, so that it can be
 * mailed by a later step without ever being stored: the record holds its hash.
 */
export async function dropSecret(requestId: Id<"fileRequests">, linkNumber: number): Promise<string> {
  const encoder = new TextEncoder();
  const algorithm = { name: "HMAC", hash: "SHA-256" };
  const secretKey = encoder.encode(services().storageKeys.secretAccessKey);
  const key = await crypto.subtle.importKey("raw", secretKey, algorithm, false, ["sign"]);
  return hex(await crypto.subtle.sign("HMAC", key, encoder.encode(`file-request ${requestId} ${linkNumber}`)));
}

export const dropUrl = (secret: string): string => `${services().web}/drop/${secret}`;

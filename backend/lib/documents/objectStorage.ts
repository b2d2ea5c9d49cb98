/** Reads, writes and deletes stored files, each in the folder of its matter or client. */
import type { Doc } from "../../_generated/dataModel";
import { signedAddress } from "./fileAddresses";
import { cleanFileName } from "./paths";

export const MIB = 1024 * 1024;

/**
 * Each run of characters other than ASCII letters, digits, underscores, dots, hyphens and spaces
 * becomes one underscore: "Müller & Co.pdf" ends as "M_ller _ Co.pdf". The random UUID keeps files
 * of one name apart, and cutting from the front to 120 characters spares the extension.
 */
export function newKey(folder: string, filename: string): string {
  const name = cleanFileName(filename).replace(/[^\w.\- ]+/g, "_");
  return `${folder}/${crypto.randomUUID()}/${name.slice(-120)}`;
}

export const matterFolder = (matter: Doc<"projects">) => `org_${matter.organizationId}/matter_${matter._id}`;
export const libraryFolder = (party: Doc<"parties">) => `org_${party.organizationId}/client_${party._id}`;

/**
 * Ranges include their last byte, so `firstBytes` 1000 asks for "bytes=0-999". Left out or 0, it
 * reads the whole file.
 */
export async function readObject(key: string, firstBytes?: number): Promise<ArrayBuffer> {
  const headers: Record<string, string> = firstBytes ? { range: `bytes=0-${firstBytes - 1}` } : {};
  const response = await fetch(await signedAddress({ method: "GET", key }), { headers });
  if (!response.ok) throw new Error(`The storage answered ${response.status} when a file was read.`);
  return response.arrayBuffer();
}

export async function writeObject(key: string, body: ArrayBuffer | string, contentType: string): Promise<void> {
  // The same headers go into the signature and the request; a content type that differs from the
  // signed one would not match.
  const headers = { "content-type": contentType };
  const response = await fetch(await signedAddress({ method: "PUT", key, headers }), { method: "PUT", headers, body });
  if (!response.ok) throw new Error(`The storage answered ${response.status} when a file was written.`);
}

export async function deleteObject(key: string): Promise<void> {
  const response = await fetch(await signedAddress({ method: "DELETE", key }), { method: "DELETE" });
  // A file that is already gone counts as removed, so a deletion can be repeated.
  if (!response.ok && response.status !== 404) {
    throw new Error(`The storage answered ${response.status} when a file was removed.`);
  }
}

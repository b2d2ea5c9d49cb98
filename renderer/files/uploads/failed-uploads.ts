/** How often a failed upload is tried again, and what its row says in the end. */
import { ConvexError } from "convex/values";
import { isNativeRef, type UploadFile } from "./transfer";

export const MAX_ATTEMPTS = 4;
export const RETRY_DELAYS_MS = [2000, 4000, 8000];

export const FILE_GONE = "This file was changed, moved or deleted since it was chosen — choose it again.";

/** Files of the desktop process are looked at there. */
export async function isReadable(file: UploadFile): Promise<boolean> {
  if (isNativeRef(file)) return true;
  return file
    .slice(0, 1)
    .arrayBuffer()
    .then(
      () => true,
      () => false,
    );
}

/** What a failed row says. */
export function messageOf(error: unknown): string {
  if (error instanceof ConvexError) {
    if (typeof error.data === "string") return error.data;
    const message: unknown = error.data?.message;
    return (typeof message === "string" && message) || error.message || "Upload rejected";
  }
  return (error instanceof Error && error.message) || "Upload failed";
}

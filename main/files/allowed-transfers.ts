/**
 * The transfers whose addresses the window or the backend names. Each address passes the guard before anything is
 * sent there, and so does every address that a download is redirected to.
 */
import { filterPutHeaders } from "../account/address-guard";
import { assertAllowedPutUrl, assertAllowedUrl } from "../account/endpoints";
import { fetchAllBytes, streamToFile } from "./resumable-download";
import type { TransferOptions } from "./transfer-attempts";
import { putBytes, putFile, putFileRange } from "./upload";

const MAX_IN_MEMORY_BYTES = 4 * 1024 ** 3;

export async function fetchAllowedBytes(url: string): Promise<Buffer> {
  assertAllowedUrl(url);
  return fetchAllBytes(url, { maxBytes: MAX_IN_MEMORY_BYTES, checkRedirect: assertAllowedUrl });
}

export async function downloadAllowed(
  url: string,
  path: string,
  options: Omit<TransferOptions, "checkRedirect"> = {},
): Promise<{ bytes: number }> {
  assertAllowedUrl(url);
  return streamToFile(url, path, { ...options, checkRedirect: assertAllowedUrl });
}

export const uploadBytes = intoBucket(putBytes);
export const uploadFile = intoBucket(putFile);
export const uploadFileRange = intoBucket(putFileRange);

type Headers = Record<string, string>;

/** Only presigned addresses of the documents bucket, with only the headers that a signature may cover. */
function intoBucket<Source extends unknown[], Result>(
  put: (url: string, headers: Headers, ...source: Source) => Promise<Result>,
) {
  return async (url: string, headers: Headers, ...source: Source): Promise<Result> => {
    assertAllowedPutUrl(url);
    return put(url, filterPutHeaders(headers), ...source);
  };
}

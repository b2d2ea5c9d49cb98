/** Addresses under which a file can be fetched or sent for a while. */
import { type PresignRequest, presign } from "../../../shared/presign";
import { storageAccess } from "../backendSettings";
import { type FileType, fileTypeOf } from "./fileTypes";

export const ADDRESS_LIFETIME_S = 3600;

/**
 * The answer to an upload request: one PUT to a signed address, which then takes nothing more. Otherwise whoever sent a
 * file could put another one in its place after it was read. It takes as many bytes as were asked for and no others: the
 * length is signed, too, and every program that sends a file tells it by itself.
 */
export async function uploadTicket(
  storageKey: string,
  { contentType, sizeBytes }: { contentType: string; sizeBytes: number },
): Promise<UploadTicket> {
  const requiredHeaders = { "content-type": contentType, "if-none-match": "*" };
  const headers = { ...requiredHeaders, "content-length": String(sizeBytes) };
  const uploadUrl = await signedAddress({ method: "PUT", key: storageKey, headers });
  return { uploadUrl, requiredHeaders, storageKey, fileType: fileTypeOf(storageKey) };
}

/** A download address; with `saveAs` a browser saves the file under that name in place of showing it. */
export function downloadAddress(key: string, saveAs?: string): Promise<string> {
  const disposition = saveAs && `attachment; filename*=UTF-8''${encodeURIComponent(saveAs)}`;
  return signedAddress({
    method: "GET",
    key,
    query: disposition ? { "response-content-disposition": disposition } : {},
  });
}

export function signedAddress(request: PresignRequest): Promise<string> {
  return presign(storageAccess(), { expiresInSeconds: ADDRESS_LIFETIME_S, ...request });
}

export type UploadTicket = {
  uploadUrl: string;
  requiredHeaders: Record<string, string>;
  storageKey: string;
  fileType: FileType;
};

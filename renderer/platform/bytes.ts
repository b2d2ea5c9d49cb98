/** A file from another server as an address of this page; whoever asks for it revokes it. */
export async function fetchAsAddress(url: string, mimeType?: string): Promise<string> {
  const bytes = new Uint8Array(await api.file.fetch(url));
  return URL.createObjectURL(new Blob([bytes], mimeType ? { type: mimeType } : {}));
}

const PIECE = 32_768; // more arguments at once than this overflow the stack

/** Standard base64, as the bridge takes the bytes of a file. */
export function arrayBufferToBase64(buffer: ArrayBuffer | Uint8Array): string {
  const bytes = buffer instanceof Uint8Array ? buffer : new Uint8Array(buffer);
  let text = "";
  for (let start = 0; start < bytes.length; start += PIECE) {
    text += String.fromCharCode(...bytes.subarray(start, start + PIECE));
  }
  return btoa(text);
}

export const blobToBase64 = async (blob: Blob): Promise<string> => arrayBufferToBase64(await blob.arrayBuffer());

export const base64ToBytes = (text: string): Uint8Array<ArrayBuffer> =>
  Uint8Array.from(atob(text), (character) => character.charCodeAt(0));

import { open } from "node:fs/promises";

/** The first bytes of a file tell what it is, whatever its name says. */
export async function readHead(path: string): Promise<Buffer> {
  const file = await open(path);
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(8000), 0, 8000, 0);
    return buffer.subarray(0, bytesRead);
  } finally {
    await file.close();
  }
}

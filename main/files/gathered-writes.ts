/** Writes small pieces in few large steps: one is written while the next fills up. */
import type { FileHandle } from "node:fs/promises";

const STEP_BYTES = 1024 ** 2;

export function gatherWrites(file: FileHandle) {
  let pieces: Uint8Array[] = [];
  let bytes = 0;
  let writing = Promise.resolve();

  async function startStep(): Promise<void> {
    const step = pieces;
    [pieces, bytes] = [[], 0];
    await writing;
    writing = writeAll(file, step);
    writing.catch(() => undefined); // Thrown at the next step, or at the end.
  }

  return {
    async write(piece: Uint8Array): Promise<void> {
      pieces.push(piece);
      bytes += piece.length;
      if (bytes >= STEP_BYTES) await startStep();
    },
    /** Everything is in the file afterwards, or this throws. */
    async finish(): Promise<void> {
      await startStep();
      await writing;
    },
  };
}

async function writeAll(file: FileHandle, pieces: Uint8Array[]): Promise<void> {
  const { bytesWritten } = await file.writev(pieces);
  const expected = pieces.reduce((sum, piece) => sum + piece.length, 0);
  // A disk that is nearly full takes what fits, and says only to the rest that it is full.
  if (bytesWritten < expected) await file.writeFile(Buffer.concat(pieces).subarray(bytesWritten));
}

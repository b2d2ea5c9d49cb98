import { spawn } from "node:child_process";
import type { Readable } from "node:stream";
import { text } from "node:stream/consumers";
import { errorCode } from "../http";

const PACKAGES: Record<string, string> = {
  pdftotext: "poppler-utils",
  pdftoppm: "poppler-utils",
  tesseract: "tesseract-ocr",
};

/** Runs a program that reads text from files; `input` goes to its standard input. */
export async function runProgram(
  program: string,
  args: string[],
  input?: Readable,
): Promise<{ code: number | null; output: string; problem: string }> {
  // One thread each: several documents are read at once while somebody works on this machine.
  const child = spawn(program, args, { stdio: "pipe", env: { ...process.env, OMP_THREAD_LIMIT: "1" } });
  const ended = new Promise<number | null>((done, fail) => child.on("error", fail).on("close", done));
  // A damaged file may end the program before it has read everything; its exit code tells.
  child.stdin.on("error", () => {});
  if (input) input.pipe(child.stdin);
  else child.stdin.end();
  try {
    const [code, output, problem] = await Promise.all([ended, text(child.stdout), text(child.stderr)]);
    return { code, output, problem };
  } catch (error) {
    if (errorCode(error) !== "ENOENT") throw error;
    throw new Error(`The program ${program} is missing. Install it (Debian: ${PACKAGES[program]}).`);
  }
}

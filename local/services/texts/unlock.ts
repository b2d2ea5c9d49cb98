/*
 * Makes a copy of a password-protected PDF that opens without one. The stored file is written to a
 * new temporary folder, a Python process decrypts it there, and the result is stored under the
 * target key. That process's output is ignored, so its exit code alone decides between success and
 * each refusal.
 */
import { spawn } from "node:child_process";
import { createReadStream, createWriteStream } from "node:fs";
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { pipeline } from "node:stream/promises";
import { HttpError } from "../http";
import type { Objects } from "../storage/objects";

/**
 * Ends with 3 if the file needs no password and with 4 if the password doesn't fit.
 */
const SCRIPT = `
import json, sys, fitz
request = json.load(sys.stdin)
document = fitz.open(request["source"], filetype="pdf")
if not document.needs_pass: sys.exit(3)
if not document.authenticate(request["password"]): sys.exit(4)
document.save(request["target"], encryption=fitz.PDF_ENCRYPT_NONE)
`;

/** Stores a readable copy of a locked PDF under another key. */
export async function unlockPdf(
  objects: Objects,
  { storageKey, targetKey, password }: { storageKey: string; targetKey: string; password: string },
): Promise<void> {
  if (!(await objects.find(storageKey))) throw new HttpError(404, "The file does not exist.", "not_found");
  const folder = await mkdtemp(join(tmpdir(), "tolvo-unlock-"));
  try {
    const [source, target] = [join(folder, "locked.pdf"), join(folder, "open.pdf")];
    await pipeline(objects.read(storageKey), createWriteStream(source));
    const code = await runScript(JSON.stringify({ source, target, password }));
    if (code === 3) throw new HttpError(422, "The file is not locked.", "not_locked");
    if (code === 4) throw new HttpError(422, "The password is wrong.", "wrong_password");
    // Also takes in 1, after an uncaught Python error, and null, when a signal ended the process.
    if (code !== 0) throw new HttpError(422, "The file cannot be unlocked here.", "unsupported");
    await objects.put(targetKey, createReadStream(target), "application/pdf");
  } finally {
    // Runs after a refusal too, so that no decrypted copy stays on the disk.
    await rm(folder, { recursive: true, force: true });
  }
}

/** The password goes in by standard input: arguments of a program can be read by everybody on the machine. */
function runScript(input: string): Promise<number | null> {
  return new Promise((done, fail) => {
    const child = spawn("/usr/bin/python3", ["-c", SCRIPT], { stdio: ["pipe", "ignore", "ignore"] });
    child.on("error", fail).on("close", done);
    // A child that ends before it has read its input breaks the pipe, and without a listener that
    // error would end this process.
    child.stdin.on("error", () => {}).end(input);
  });
}

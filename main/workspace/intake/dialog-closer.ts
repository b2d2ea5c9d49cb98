/** Closes the dialogs of a window on Windows, which outlive it otherwise: another program has to tell them to. */
import { type ChildProcess, spawn } from "node:child_process";
import type { ReportCaught } from "../../../shared/reports";

/**
 * Long, because the program first has to start and compile the class in the script.
 */
const READY_LIMIT_MS = 15_000;
const CLOSE_LIMIT_MS = 3_000;
const WM_CLOSE = "0x0010";
const GW_OWNER = 4;

/**
 * Speaks with this process by lines: it prints "ready", waits for "close", asks each window owned
 * by the given one to close, prints "closed" with their number and ends. The end of its input also
 * ends the loop. The visitor returns true so that the enumeration goes on to further dialogs.
 */
const script = (owner: string) => `
Add-Type @"
using System;
using System.Runtime.InteropServices;
public static class Owned {
  delegate bool Visit(IntPtr window, IntPtr data);
  [DllImport("user32.dll")] static extern bool EnumWindows(Visit visit, IntPtr data);
  [DllImport("user32.dll")] static extern IntPtr GetWindow(IntPtr window, uint relation);
  [DllImport("user32.dll")] static extern bool PostMessage(IntPtr window, uint message, IntPtr a, IntPtr b);
  public static int Close(IntPtr owner) {
    int count = 0;
    EnumWindows((window, data) => {
      if (GetWindow(window, ${GW_OWNER}) == owner) { PostMessage(window, ${WM_CLOSE}, IntPtr.Zero, IntPtr.Zero); count++; }
      return true;
    }, IntPtr.Zero);
    return count;
  }
}
"@
Write-Output "ready"
while (($line = [Console]::In.ReadLine()) -ne $null) {
  if ($line -eq "close") { Write-Output "closed $([Owned]::Close([IntPtr]${owner}))"; break }
}`;

export type DialogCloser = { closeDialogs: () => Promise<void>; stop: () => void };

/** Started ahead of need, because the program takes a while to begin. */
export function startDialogCloser(
  windowHandle: Buffer,
  reportCaught: ReportCaught,
  program = "powershell.exe",
): DialogCloser | undefined {
  const owner = handleNumber(windowHandle);
  // Without a usable handle no program is started, and the caller has to do without a closer.
  if (owner === undefined) return undefined;
  const order = ["-NoProfile", "-NonInteractive", "-ExecutionPolicy", "Bypass", "-Command", script(String(owner))];
  const child = spawn(program, order, { stdio: ["pipe", "pipe", "ignore"], windowsHide: true });
  // Writing to a program that has already ended raises an error on the pipe, which would be thrown
  // as uncaught if nobody listened.
  child.stdin.on("error", () => undefined);
  child.on("error", (error: NodeJS.ErrnoException) => reportCaught("intake-close-dialog", error.code ?? "unknown"));
  child.on("exit", (code) => {
    // A clean end has code 0 and a killed program has null, so stop() is not reported as a
    // failure.
    if (code) reportCaught("intake-close-dialog", `exit-${code}`);
  });
  // Listening begins at once and not in closeDialogs, since the word may be printed long before
  // anybody asks.
  const ready = waitForWord(child, "ready", READY_LIMIT_MS);
  return {
    async closeDialogs() {
      await ready;
      // Listens before it writes, so that a quick answer is not missed. The wait ends after the
      // limit without an error, so a return does not prove that the dialogs are gone.
      const closed = waitForWord(child, "closed", CLOSE_LIMIT_MS);
      child.stdin.write("close\n");
      await closed;
    },
    stop() {
      child.stdin.end();
      child.kill();
    },
  };
}

/**
 * A handle is as wide as a pointer: 8 bytes in a 64-bit process, 4 in a 32-bit one. It stays a
 * bigint because a number is exact only up to 53 bits.
 */
export function handleNumber(bytes: Buffer): bigint | undefined {
  if (bytes.length >= 8) return bytes.readBigUInt64LE();
  return bytes.length >= 4 ? BigInt(bytes.readUInt32LE()) : undefined;
}

/** Ends also when the program does, and in any case after the limit. */
function waitForWord(child: ChildProcess, word: string, limitMs: number): Promise<void> {
  return new Promise((done) => {
    // A program that has ended may have sent its last event already, and the wait would then run
    // to its limit.
    if (child.exitCode !== null) return done();
    let output = "";
    const end = () => {
      clearTimeout(limit);
      done();
    };
    const limit = setTimeout(end, limitMs);
    child.stdout?.on("data", (text) => {
      output += text;
      // The whole output is searched and not the latest piece, since a word may arrive split, as
      // "clo" and "sed".
      if (output.includes(word)) end();
    });
    child.once("close", end);
    child.once("error", end);
  });
}

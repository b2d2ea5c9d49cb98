/** Raises the limit of open files, which watching many matters needs, and reports helper processes that have died. */
import { app } from "electron";
import { reportCaught, reportError } from "./report";

const OPEN_FILES = 8192;

/** Watching many matters takes more open files than most systems allow a program at first. */
export function raiseFileLimit(): void {
  if (process.platform === "win32") return;
  try {
    process.setFdLimit(OPEN_FILES);
  } catch (error) {
    reportError("fd-limit", error, undefined, { message: true });
  }
}

export function reportLostProcesses(): void {
  app.on("child-process-gone", (_event, { type, reason, exitCode }) => {
    if (type !== "GPU" && type !== "Utility") return;
    reportCaught("child-process-gone", `${type}:${reason}`, { exitCode: String(exitCode ?? "") });
    console.error("[main] child process gone:", type, reason);
  });
}

/** Keeps the process alive: one stream or promise that nobody listened to must not take every open matter with it. */
import { reportError } from "./report";

/** Only once the application has started: before that an error means that it can't. */
export function outliveStrayErrors(): void {
  const goOn = (error: unknown) => {
    console.error("[stray]", error);
    reportError("stray-error", error, undefined, { message: true });
  };
  process.on("uncaughtException", goOn);
  process.on("unhandledRejection", goOn);
}

/** The application's windows share what they store. Here they learn of each other. */
import { reportOnly } from "../kit/errors";

const LOCK = "tolvo.window";

/** Runs once no window is left that was opened before this one. */
export function whenFirstWindow(begin: () => void): void {
  const hold = () => {
    begin();
    return new Promise(() => {}); // held for as long as the window lives
  };
  navigator.locks.request(LOCK, hold).catch(reportOnly("storage", { key: "windows" }));
}

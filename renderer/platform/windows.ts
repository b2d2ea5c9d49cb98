/** Which of the application's open windows counts as the first: all of them share what they store. */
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

/** Which of the application's open windows counts as the first: all of them share what they store. */
import { reportOnly } from "../kit/errors";

const LOCK = "tolvo.window";

/** Begins once no window is left that was opened before this one. Until then it waits, which is told at once. */
export function whenFirstWindow({ begin, wait }: { begin: () => void; wait: () => void }): void {
  const hold = () => {
    begin();
    return new Promise(() => {}); // held for as long as the window lives
  };
  const holdIfFree = (lock: Lock | null) => {
    if (lock) return hold();
    wait();
    return navigator.locks.request(LOCK, hold);
  };
  navigator.locks.request(LOCK, { ifAvailable: true }, holdIfFree).catch(reportOnly("storage", { key: "windows" }));
}

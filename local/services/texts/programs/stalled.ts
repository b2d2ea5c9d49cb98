/** Tells when a program waits for what never comes. */
import { readdirSync, readFileSync } from "node:fs";

const LOOK_MS = 5000;
/** Even where many others work, a program gets more of the processor than this in the time that it is given. */
const HARDLY_ANY = 5;

/** Calls back once when the program, with all that it has started, has not worked for so long. Answers how to end that. */
export function watchForStall(group: number, seconds: number, onStall: () => void): () => void {
  // Elsewhere the clock on the wall has to do.
  if (process.platform !== "linux") return () => undefined;
  let [used, since] = [timeUsed(group), performance.now()];
  const timer = setInterval(
    () => {
      const now = timeUsed(group);
      // The time also falls: when a program has ended that nobody waited for.
      if (Math.abs(now - used) > HARDLY_ANY) [used, since] = [now, performance.now()];
      else if (performance.now() - since >= seconds * 1000) {
        clearInterval(timer);
        onStall();
      }
    },
    Math.min(LOOK_MS, (seconds * 1000) / 2),
  );
  return () => clearInterval(timer);
}

/** Of the processor, in hundredths of a second. */
function timeUsed(group: number): number {
  let used = 0;
  for (const id of readdirSync("/proc").filter((name) => /^\d+$/.test(name))) {
    try {
      const stat = readFileSync(`/proc/${id}/stat`, "latin1");
      // Its name stands in brackets, and may hold any sign.
      const fields = stat
        .slice(stat.lastIndexOf(")") + 2)
        .split(" ")
        .map(Number);
      // Its own time, and that of what it started and has ended since.
      if (fields[2] === group) for (const time of fields.slice(11, 15)) used += time;
    } catch {
      // It has ended meanwhile.
    }
  }
  return used;
}

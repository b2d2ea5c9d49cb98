/** Whether another program has a file open, as office programs show by a file of their own beside it. */
import { statSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { DAY_MS } from "../../../shared/day-ms";

/** A program that crashed leaves its mark behind. */
const LEFT_BEHIND_MS = 3 * DAY_MS;
const SHORT_NAME = 6;
const MIDDLE_NAME = 7;

export function isOpenElsewhere(file: string, now = Date.now()): boolean {
  return ownerFiles(basename(file)).some((name) => {
    const mark = statSync(join(dirname(file), name), { throwIfNoEntry: false });
    return mark !== undefined && now - mark.mtimeMs < LEFT_BEHIND_MS;
  });
}

/** Word puts "~$" before a short name, and in the place of the first one or two letters of a longer one. */
function ownerFiles(name: string): string[] {
  const stemLength = name.replace(/\.[^.]*$/, "").length;
  const replaced = stemLength <= SHORT_NAME ? 0 : stemLength === MIDDLE_NAME ? 1 : 2;
  // Excel and PowerPoint keep the whole name.
  return [`~$${name.slice(replaced)}`, `~$${name}`, `.~lock.${name}#`];
}

/** Hands the reading of folders to a thread, so that neither a large disk nor one that hangs holds up the window. */
import { existsSync } from "node:fs";
import { fileURLToPath } from "node:url";
import type { ReportCaught } from "../../../shared/reports";
import { runInWorker } from "../../shell/in-worker";
import { describeFolders, listCaseFolder, listPicked } from "./read-folders";

const READERS = { describeFolders, listCaseFolder, listPicked };
type Readers = typeof READERS;
type Name = keyof Readers;
type Args<N extends Name> = Parameters<Readers[N]> extends [unknown, ...infer Rest] ? Rest : never;
type Work<N extends Name = Name> = { name: N; args: Args<N> };
type Done<N extends Name> = { result: ReturnType<Readers[N]>; caught: [area: string, code: string][] };

export function runDiskWork<N extends Name>({ name, args }: Work<N>): Done<N> {
  const caught = new Map<string, [string, string]>();
  // A disk that went away fails at every single file: once is enough to know it.
  const report = (area: string, code: string) => void caught.set(`${area} ${code}`, [area, code]);
  const read = READERS[name] as (...all: unknown[]) => ReturnType<Readers[N]>;
  return { result: read(report, ...args), caught: [...caught.values()] };
}

const thread = new URL("./disk-thread.js", import.meta.url);
// Programs that were not built, such as unit tests, have no file for the thread.
const hasThread = existsSync(fileURLToPath(thread));

export async function readDisk<N extends Name>(
  reportCaught: ReportCaught,
  name: N,
  ...args: Args<N>
): Promise<ReturnType<Readers[N]>> {
  const work: Work<N> = { name, args };
  const { result, caught } = hasThread ? await runInWorker<Done<N>>(thread, work) : runDiskWork(work);
  for (const [area, code] of caught) reportCaught(area, code);
  return result;
}

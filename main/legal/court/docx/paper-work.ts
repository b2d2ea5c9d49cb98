/** Checks and repairs papers beside the desktop process: a long one takes longer than the window may wait. */
import { errorCode } from "../../../../shared/reports";
import { reportError } from "../../../shell/report";
import { runInWorker } from "../../in-worker";
import { conformCourtDocx } from "./conform";
import { courtFormatGate } from "./gate";

type Values = { check: Parameters<typeof courtFormatGate>; conform: Parameters<typeof conformCourtDocx> };
type Results = { check: ReturnType<typeof courtFormatGate>; conform: ReturnType<typeof conformCourtDocx> };
type Task = keyof Values;
export type PaperWork<Name extends Task = Task> = { task: Name; values: Values[Name] };

const TASKS: { [Name in Task]: (...values: Values[Name]) => Results[Name] } = {
  check: courtFormatGate,
  conform: conformCourtDocx,
};

/** Built beside the program that runs this; named apart, so that the bundler takes it for no asset. */
const WORKER_FILE = "./paper-worker.js";

/** `courtFormatGate` and `conformCourtDocx` without holding anything up. */
export function createPaperWork(worker = new URL(WORKER_FILE, import.meta.url)) {
  return {
    courtFormatGate: (...values: Values["check"]) => doAside(worker, { task: "check", values }),
    conformCourtDocx: (...values: Values["conform"]) => doAside(worker, { task: "conform", values }),
  };
}

export function doPaperWork<Name extends Task>({ task, values }: PaperWork<Name>): Results[Name] {
  return TASKS[task](...values);
}

async function doAside<Name extends Task>(worker: URL, work: PaperWork<Name>): Promise<Results[Name]> {
  try {
    return await runInWorker<Results[Name]>(worker, work);
  } catch (error) {
    // Here the same paper would take the whole program with it.
    if (errorCode(error) === "ERR_WORKER_OUT_OF_MEMORY") throw error;
    reportError("court-paper-worker", error);
    return doPaperWork(work);
  }
}

/** Runs tasks one after the other, in the order they were handed in; a failed one stops nobody. */
export type Queue = <Result>(task: () => Promise<Result>) => Promise<Result>;

export function createQueue(): Queue {
  let last: Promise<unknown> = Promise.resolve();
  return (task) => {
    const run = last.then(task);
    last = run.catch(() => undefined);
    return run;
  };
}

/** So many of the tasks that somebody waits for go first, then one of the others, however busy people are. */
const URGENT_IN_A_ROW = 10;

/** Runs tasks one at a time, too, but lets those that can wait wait. */
export function createPatientQueue() {
  const urgent: (() => Promise<void>)[] = [];
  const patient: (() => Promise<void>)[] = [];
  let isRunning = false;
  let inARow = 0;

  function takeNext() {
    const isPatients = urgent.length === 0 || (patient.length > 0 && inARow >= URGENT_IN_A_ROW);
    inARow = isPatients ? 0 : inARow + 1;
    return (isPatients ? patient : urgent).shift();
  }

  async function run(): Promise<void> {
    if (isRunning) return;
    isRunning = true;
    await undefined; // Nothing begins while the caller is still at work.
    for (let task = takeNext(); task; task = takeNext()) await task();
    isRunning = false;
  }

  return <Result>(task: () => Promise<Result>, canWait = false): Promise<Result> =>
    new Promise((done, fail) => {
      (canWait ? patient : urgent).push(() => task().then(done, fail));
      void run();
    });
}

/** Fails when the task takes longer; what it still does then has to be stopped by the caller. */
export async function withinTime<Result>(limitMs: number, task: Promise<Result>): Promise<Result> {
  let timer: NodeJS.Timeout | undefined;
  const tooLong = new Promise<never>((_, fail) => {
    timer = setTimeout(() => fail(new Error(`This took longer than ${limitMs / 1000} seconds.`)), limitMs);
  });
  try {
    return await Promise.race([task, tooLong]);
  } finally {
    clearTimeout(timer);
  }
}

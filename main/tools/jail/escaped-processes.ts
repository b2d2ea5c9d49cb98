/**
 * Follows the processes of a run on macOS, where one that starts a session of its own leaves the run's group
 * and would outlive it.
 */
import { type ProcessRow, processTable, processTableSync, sigkill } from "./processes";

/**
 * A child is recognised by a parent or group that is already known, so the table has to be read
 * while that tie still stands.
 */
const TRACK_POLL_MS = 200;
const SWEEP_ROUNDS = 6;
const SWEEP_SETTLE_MS = 40;
const EXIT_SWEEP_ROUNDS = 3;

/** `clean`: the table was read and nobody was left. */
export type SweepOutcome = { killed: boolean; clean: boolean };

/**
 * Remembers groups as well as processes: a child whose parent has ended can still be known by its
 * group.
 */
export class RunTracker {
  readonly #members: Set<number>;
  readonly #groups: Set<number>;
  readonly #readTable: typeof processTable;
  readonly #readTableSync: typeof processTableSync;
  #timer: NodeJS.Timeout | undefined;
  #isPolling = false;
  #lastSnapshot: Promise<unknown> = Promise.resolve();

  /**
   * The root counts as process and group alike, which presumes that it leads a group of its own.
   */
  constructor(rootId: number, readTable = processTable, readTableSync = processTableSync) {
    this.#members = new Set([rootId]);
    this.#groups = new Set([rootId]);
    this.#readTable = readTable;
    this.#readTableSync = readTableSync;
  }

  get size(): number {
    return this.#members.size;
  }

  has(processId: number): boolean {
    return this.#members.has(processId);
  }

  /** Forgets who has gone, and adopts the children and group-mates of those who have not. */
  absorb(rows: ProcessRow[]): void {
    const processes = new Set(rows.map(({ pid }) => pid));
    const groups = new Set(rows.map(({ pgid }) => pgid));
    for (const pid of this.#members) if (!processes.has(pid)) this.#members.delete(pid);
    // A number whose group is gone may be given to a stranger, who must not be adopted.
    for (const pgid of this.#groups) if (!groups.has(pgid)) this.#groups.delete(pgid);

    const others = rows.filter(({ pid }) => pid > 1 && pid !== process.pid);
    // Rows come in no useful order, so passes repeat until nothing is added. With 100 known, and
    // 102 (child of 101) listed before 101 (child of 100), the first pass adopts 101 and the
    // second 102.
    for (let known = -1; known !== this.#members.size + this.#groups.size; ) {
      known = this.#members.size + this.#groups.size;
      for (const { pid, ppid, pgid } of others) {
        const isOurs = this.#members.has(pid) || (ppid > 1 && this.#members.has(ppid)) || this.#groups.has(pgid);
        if (!isOurs) continue;
        this.#members.add(pid);
        this.#groups.add(pgid);
      }
    }
  }

  /** One after another, so that an old table never overwrites a newer one. */
  snapshot(): Promise<ProcessRow[] | null> {
    const taken = this.#lastSnapshot.then(async () => {
      const rows = await this.#readTable();
      if (rows) this.absorb(rows);
      return rows;
    });
    // A failed reading reaches its caller through `taken`, but must not block the snapshots queued
    // behind it.
    this.#lastSnapshot = taken.catch(() => undefined);
    return taken;
  }

  start(): void {
    const poll = async () => {
      if (this.#isPolling) return;
      this.#isPolling = true;
      await this.snapshot().finally(() => {
        this.#isPolling = false;
      });
    };
    void poll();
    this.#timer = setInterval(poll, TRACK_POLL_MS);
    this.#timer.unref();
  }

  stop(): void {
    clearInterval(this.#timer);
  }

  killAll(): boolean {
    const ids = [...[...this.#groups].map((id) => -id), ...this.#members];
    // To kill, -1 means every process it may signal and 0 the caller's own group, so both are left
    // out.
    const others = ids.filter((id) => Math.abs(id) > 1 && Math.abs(id) !== process.pid);
    return others.map(sigkill).includes(true);
  }

  async sweep(): Promise<SweepOutcome> {
    let killed = false;
    for (let round = 0; round < SWEEP_ROUNDS; round++) {
      const rows = await this.snapshot();
      if (!rows) return { killed, clean: false };
      if (this.size === 0) return { killed, clean: true };
      // The call stands first, for `killed || this.killAll()` would kill nobody after the first
      // success.
      killed = this.killAll() || killed;
      await new Promise((settled) => setTimeout(settled, SWEEP_SETTLE_MS));
    }
    // The last kill is followed by no reading, so nothing proves that it was enough.
    return { killed, clean: false };
  }

  sweepSync(): void {
    for (let round = 0; round < EXIT_SWEEP_ROUNDS; round++) {
      const rows = this.#readTableSync();
      if (!rows) return;
      this.absorb(rows);
      if (this.size === 0) return;
      this.killAll();
    }
  }
}

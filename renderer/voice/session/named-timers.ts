/** A few named timers, of which each runs at most once at a time. */
export class Timers<Name extends string> {
  readonly #running = new Map<Name, ReturnType<typeof setTimeout>>();

  /** Starts it anew. */
  set(name: Name, ms: number, onEnd: () => void): void {
    this.clear(name);
    const timer = setTimeout(() => {
      this.#running.delete(name);
      onEnd();
    }, ms);
    this.#running.set(name, timer);
  }

  isRunning(name: Name): boolean {
    return this.#running.has(name);
  }

  clear(name: Name): void {
    clearTimeout(this.#running.get(name));
    this.#running.delete(name);
  }

  clearAll(): void {
    for (const name of Array.from(this.#running.keys())) this.clear(name);
  }
}

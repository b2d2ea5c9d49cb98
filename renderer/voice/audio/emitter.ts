/** Named events with typed payloads. One listener that throws does not keep the others from hearing. */
export class TypedEmitter<Events extends object> {
  readonly #listeners = new Map<keyof Events, Set<(payload: never) => void>>();

  /** Returns what takes the listener off again. */
  on<Name extends keyof Events>(event: Name, listener: (payload: Events[Name]) => void): () => void {
    const listeners = this.#listeners.get(event) ?? new Set();
    this.#listeners.set(event, listeners.add(listener));
    return () => this.off(event, listener);
  }

  once<Name extends keyof Events>(event: Name, listener: (payload: Events[Name]) => void): () => void {
    const stop = this.on(event, (payload) => {
      stop();
      listener(payload);
    });
    return stop;
  }

  off<Name extends keyof Events>(event: Name, listener: (payload: Events[Name]) => void): void {
    const listeners = this.#listeners.get(event);
    listeners?.delete(listener);
    if (listeners?.size === 0) this.#listeners.delete(event);
  }

  /** Throws the first error of a listener, after all have heard. */
  emit<Name extends keyof Events>(event: Name, payload: Events[Name]): void {
    const errors: unknown[] = [];
    for (const listener of Array.from(this.#listeners.get(event) ?? [])) {
      try {
        (listener as (payload: Events[Name]) => void)(payload);
      } catch (error) {
        errors.push(error);
      }
    }
    if (errors.length > 0) throw errors[0];
  }

  removeAllListeners(): void {
    this.#listeners.clear();
  }

  listenerCount(event: keyof Events): number {
    return this.#listeners.get(event)?.size ?? 0;
  }
}

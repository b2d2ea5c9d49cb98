/** Named events with typed payloads. One listener that throws does not keep the others from hearing. */
export class TypedEmitter<Events extends object> {
  readonly #listeners = new Map<keyof Events, Set<(payload: never) => void>>();

  /** Returns what takes the listener off again. */
  on<Name extends keyof Events>(event: Name, listener: (payload: Events[Name]) => void): () => void {
    const listeners = this.#listeners.get(event) ?? new Set();
    this.#listeners.set(event, listeners.add(listener));
    return () => void listeners.delete(listener);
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
}

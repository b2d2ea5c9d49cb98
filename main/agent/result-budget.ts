/** The most characters one tool result may hold. */
export const TOOL_RESULT_MAX_CHARS = 60_000;

/**
 * Counts the characters of a result that is collected item by item. The first item that does not fit
 * closes the budget, so that a smaller one further on cannot slip in and leave a gap before it.
 */
export class ResultBudget {
  readonly #max: number;
  #used = 0;
  #isClosed = false;

  constructor(max = TOOL_RESULT_MAX_CHARS) {
    this.#max = max;
  }

  take(chars: number): boolean {
    if (this.#isClosed || this.#used + chars > this.#max) {
      this.#isClosed = true;
      return false;
    }
    this.#used += chars;
    return true;
  }

  get remaining(): number {
    return this.#max - this.#used;
  }

  get exhausted(): boolean {
    return this.#isClosed;
  }
}

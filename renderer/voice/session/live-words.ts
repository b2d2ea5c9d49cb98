import { withoutPoints } from "../words/plain-words";

/**
 * The gateway sends words while the user still speaks, in utterances of its own; the model hears the same words in
 * turns. This finds the turn that live words belong to, and leaves out those that a turn has had already.
 */
export class LiveUserWords {
  readonly #nextTurnId: () => string;
  readonly #now: () => number;
  readonly #utterances = new Map<string, Utterance>();
  #reserved: string | undefined;
  #lastFinal: string[] = [];
  #lastFinalAt = Number.NEGATIVE_INFINITY;

  constructor(nextTurnId: () => string, now: () => number = Date.now) {
    this.#nextTurnId = nextTurnId;
    this.#now = now;
  }

  /** The turn under which live words already show, for the model's own turn to take over. */
  takeReserved(): string | undefined {
    const reserved = this.#reserved;
    this.#reserved = undefined;
    return reserved;
  }

  /** All words of an utterance so far; answers with what its turn shows now, when that is anything new. */
  update(utteranceId: string, text: string, openTurn?: string): { turnId: string; text: string } | undefined {
    const utterance = this.#utterances.get(utteranceId) ?? this.#begin(utteranceId);
    utterance.words = wordsOf(text);
    if (utterance.mayBeEcho) {
      utterance.consumed = commonPrefix(utterance.words.map(withoutPoints), this.#lastFinal);
      if (utterance.consumed === utterance.words.length) return undefined;
      utterance.mayBeEcho = false;
    }
    if (utterance.consumed >= utterance.words.length) return undefined;
    if (utterance.turn === undefined) {
      if (openTurn === undefined) this.#reserved ??= this.#nextTurnId();
      utterance.turn = openTurn ?? this.#reserved;
    }
    const turnId = utterance.turn;
    return turnId === undefined ? undefined : { turnId, text: this.textOf(turnId) };
  }

  /** The model's own text of a turn: its words are spoken for, whatever the gateway still adds to them. */
  finalized(turnId: string, text: string): void {
    this.#lastFinal = wordsOf(text).map(withoutPoints);
    this.#lastFinalAt = this.#now();
    if (this.#reserved === turnId) this.#reserved = undefined;
    const own = this.#of(turnId);
    let left = this.#lastFinal.length;
    for (const [at, utterance] of own.entries()) {
      const open = Math.max(0, utterance.words.length - utterance.consumed);
      const isLast = at === own.length - 1;
      const spent = isLast ? Math.max(open, left) : Math.min(open, left);
      utterance.consumed += spent;
      left = Math.max(0, left - spent);
      utterance.turn = undefined;
      utterance.mayBeEcho = false;
    }
  }

  textOf(turnId: string): string {
    return this.#of(turnId)
      .map(({ words, consumed }) => words.slice(consumed).join(" "))
      .join(" ");
  }

  #of(turnId: string): Utterance[] {
    return Array.from(this.#utterances.values()).filter(({ turn }) => turn === turnId);
  }

  #begin(utteranceId: string): Utterance {
    const isSoonAfter = this.#now() - this.#lastFinalAt <= ECHO_MS;
    const utterance: Utterance = { consumed: 0, words: [], mayBeEcho: isSoonAfter && this.#lastFinal.length > 0 };
    this.#utterances.set(utteranceId, utterance);
    const [oldest] = this.#utterances.keys();
    if (this.#utterances.size > MAX_UTTERANCES && oldest !== undefined) this.#utterances.delete(oldest);
    return utterance;
  }
}

type Utterance = {
  turn?: string;
  /** How many of its words a turn has had already. */
  consumed: number;
  words: string[];
  /** It began so soon after the last final text that it may only repeat it. */
  mayBeEcho: boolean;
};

const MAX_UTTERANCES = 16;
const ECHO_MS = 2000;

const wordsOf = (text: string): string[] => text.split(/\s+/).filter(Boolean);

function commonPrefix(words: readonly string[], others: readonly string[]): number {
  const differs = words.findIndex((word, at) => word !== others[at]);
  return differs === -1 ? words.length : differs;
}

/** What was said in a conversation: turns that are finished, and those whose words still arrive. */

export type VoiceRole = "user" | "assistant";

export type VoiceTurn = {
  role: VoiceRole;
  turnId: string;
  text: string;
  /** Something that the application let the model know; nobody said it. */
  note?: true;
  /** The user spoke over this answer. */
  interrupted?: true;
};

export type VoiceInterim = Record<VoiceRole, string>;

/** The words of one turn while they arrive. Final text takes the place of what came before it. */
type TurnDraft = {
  role: VoiceRole;
  segments: string[];
  /** How many of the segments final text has replaced. */
  finals: number;
  finalText: string;
  /** Segments that no final text replaced, kept as they were heard. */
  folded: string;
  /** The newest live words; each replace those before. */
  live: string;
};

const MAX_DRAFTS = 8;
const MAX_CUT_TURNS = 32;

export class Transcript {
  readonly #turns: VoiceTurn[];
  readonly #drafts = new Map<string, TurnDraft>();
  readonly #cut = new Set<string>();
  #texts = 0;
  #notes = 0;

  constructor(history: readonly VoiceTurn[] = []) {
    this.#turns = history.map((turn) => ({ ...turn }));
  }

  /** All turns, notes in their places: what the model is given. */
  get history(): VoiceTurn[] {
    return this.#turns.map((turn) => ({ ...turn }));
  }

  get spoken(): VoiceTurn[] {
    return this.history.filter(({ note }) => !note);
  }

  /** What each side is saying now and is not final yet. */
  get interim(): VoiceInterim {
    const interim = { user: "", assistant: "" };
    for (const draft of this.#drafts.values()) {
      const text = joined(unfinalSegments(draft), draft.live);
      if (text) interim[draft.role] = text;
    }
    return interim;
  }

  get noteCount(): number {
    return this.#notes;
  }

  addText(text: string): VoiceTurn {
    const turn: VoiceTurn = { role: "user", turnId: `text-${++this.#texts}`, text };
    this.#turns.push(turn);
    return { ...turn };
  }

  addNote(text: string): void {
    this.#turns.push({ role: "user", turnId: `note-${++this.#notes}`, text, note: true });
  }

  /** False for live words that come too late: the turn has its final text. */
  addSegment(role: VoiceRole, turnId: string, received: string, isFinal: boolean, isCumulative: boolean): boolean {
    const text = received.trim();
    if (!text) return true;
    const draft = this.#drafts.get(turnId) ?? this.#begin(role, turnId);
    if (isFinal) {
      draft.finalText = joined(draft.finalText, text);
      draft.finals++;
      draft.live = "";
      draft.folded = "";
      this.#write(turnId, draft);
    } else if (!isCumulative) {
      draft.segments.push(text);
    } else if (draft.finalText) {
      return false;
    } else {
      draft.live = text;
    }
    return true;
  }

  /** Other turns get no more words once a new one starts: they stay as they were heard. */
  foldOthers(turnId?: string): void {
    for (const other of this.#drafts.keys()) if (other !== turnId) this.#fold(other);
  }

  /** The connection is gone, and with it whatever final text was still to come. */
  closeDrafts(): void {
    for (const draft of this.#drafts.values()) draft.live = "";
    this.foldOthers();
  }

  isCut(turnId: string): boolean {
    return this.#cut.has(turnId);
  }

  /** The answer ends where the user spoke over it. */
  cut(turnId: string): void {
    this.#cut.add(turnId);
    const [oldest] = this.#cut;
    if (this.#cut.size > MAX_CUT_TURNS && oldest !== undefined) this.#cut.delete(oldest);
    this.#fold(turnId);
    this.#turn("assistant", turnId).interrupted = true;
  }

  #begin(role: VoiceRole, turnId: string): TurnDraft {
    const draft: TurnDraft = { role, segments: [], finals: 0, finalText: "", folded: "", live: "" };
    this.#drafts.set(turnId, draft);
    const [oldest] = this.#drafts.keys();
    if (this.#drafts.size > MAX_DRAFTS && oldest !== undefined) this.#drafts.delete(oldest);
    return draft;
  }

  #fold(turnId: string): void {
    const draft = this.#drafts.get(turnId);
    const open = draft && unfinalSegments(draft);
    if (!open) return;
    draft.folded = joined(draft.folded, open);
    draft.finals = draft.segments.length;
    this.#write(turnId, draft);
  }

  #write(turnId: string, draft: TurnDraft): void {
    this.#turn(draft.role, turnId).text = joined(draft.finalText, draft.folded);
  }

  #turn(role: VoiceRole, turnId: string): VoiceTurn {
    const found = this.#turns.find((turn) => turn.turnId === turnId && turn.role === role);
    if (found) return found;
    const turn: VoiceTurn = { role, turnId, text: "" };
    this.#turns.push(turn);
    return turn;
  }
}

/** The newest turns that fit, oldest first. The first that does not fit ends the walk back. */
export function historyWindow(history: readonly VoiceTurn[], maxChars: number): VoiceTurn[] {
  const kept: VoiceTurn[] = [];
  let chars = 0;
  for (const turn of history.toReversed()) {
    if (!turn.text.trim()) continue;
    chars += turn.text.length;
    if (chars > maxChars) break;
    kept.unshift(turn);
  }
  return kept;
}

const unfinalSegments = ({ segments, finals }: TurnDraft): string => segments.slice(finals).join(" ");
const joined = (...texts: string[]): string => texts.filter(Boolean).join(" ");

/**
 * What the assistant has said and the backend does not hold yet, turn by turn. One window writes a turn's replies into
 * the chat. When it is loaded anew, it reads here what there is to write; when it has closed, another one does.
 */
import type { KeptTurn } from "../../bridge/records";
import type { AgentUpdate } from "../../shared/chat";
import { shownResult } from "../../shared/chats/shown-result";

/** Heard when they happen, and no part of the reply. */
const PASSING: AgentUpdate["type"][] = ["model_activity", "tool-progress", "compaction"];

type Entry = { number: number; update: AgentUpdate };
type UnstoredTurn<Window> = {
  chatId: string;
  /** The stored message that the first entry belongs to. */
  replyId: string;
  writer: Window;
  entries: Entry[];
  /** The number of the last event. */
  last: number;
  stored: Promise<void>;
  noteStored: () => void;
};

export function createKeptTurns<Window extends { isDestroyed(): boolean }>() {
  const turns = new Map<string, UnstoredTurn<Window>>();
  const windows = new Set<Window>();

  /** The turn's window, or any other once that one is gone. */
  function writerOf(turn: UnstoredTurn<Window>): Window {
    if (turn.writer.isDestroyed()) {
      for (const window of Array.from(windows)) if (window.isDestroyed()) windows.delete(window);
      turn.writer = [...windows][0] ?? turn.writer;
    }
    return turn.writer;
  }

  return {
    begin(writer: Window, turn: { chatId: string; turnId: string; replyId: string }): void {
      let noteStored = () => {};
      const stored = new Promise<void>((resolve) => (noteStored = resolve));
      const { chatId, turnId, replyId } = turn;
      windows.add(writer);
      turns.set(turnId, { chatId, replyId, writer, entries: [], last: 0, stored, noteStored });
    },

    /** Answers who is to hear of it, and under which number; nothing for a turn that is not kept. */
    note(turnId: string, update: AgentUpdate): { writer: Window; number: number } | undefined {
      const turn = turns.get(turnId);
      if (!turn) return undefined;
      turn.last += 1;
      if (!PASSING.includes(update.type)) keep(turn.entries, { number: turn.last, update });
      return { writer: writerOf(turn), number: turn.last };
    },

    /** The backend holds the turn's reply: the last one, or the one that ended at a note and was followed by `next`. */
    noteStored(turnId: string, next?: { replyId: string; after: number }): void {
      const turn = turns.get(turnId);
      if (!turn) return;
      if (next) {
        turn.replyId = next.replyId;
        turn.entries = turn.entries.filter(({ number }) => number > next.after);
        return;
      }
      turns.delete(turnId);
      turn.noteStored();
    },

    /** What this window has to write, in the order in which it was begun. */
    takeUp(window: Window): KeptTurn[] {
      windows.add(window);
      return [...turns].flatMap(([turnId, turn]) => {
        if (writerOf(turn).isDestroyed()) turn.writer = window;
        if (turn.writer !== window) return [];
        const { chatId, replyId, entries, last } = turn;
        return [{ conversationId: chatId, turnId, replyId, events: Array.from(entries), last }];
      });
    },

    /** Whether a newer turn of the chat runs, or has just run. */
    isOvertaken(chatId: string, turnId: string): boolean {
      const newest = [...turns].findLast(([, turn]) => turn.chatId === chatId);
      return newest !== undefined && newest[0] !== turnId;
    },

    has: (chatId: string): boolean => [...turns.values()].some((turn) => turn.chatId === chatId),

    /** Resolves when the backend holds what the chat's other turns have said. */
    async othersStored(chatId: string, turnId: string | undefined): Promise<void> {
      const others = [...turns].filter(([id, turn]) => turn.chatId === chatId && id !== turnId);
      await Promise.all(others.map(([, turn]) => turn.stored));
    },

    clear(): void {
      for (const turn of turns.values()) turn.noteStored();
      turns.clear();
    },
  };
}

function keep(entries: Entry[], entry: Entry): void {
  const { number, update } = entry;
  const before = entries.at(-1);
  // A long answer comes in tens of thousands of pieces.
  if (update.type === "token" && before?.update.type === "token") {
    entries[entries.length - 1] = {
      number,
      update: { type: "token", content: before.update.content + update.content },
    };
  } else if (update.type === "tool-result") {
    entries.push({ number, update: { ...update, result: shownResult(update.result) } });
  } else entries.push(entry);
}

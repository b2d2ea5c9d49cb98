/** One connection of a spoken conversation: what the window sends, and when the partner hears, answers and is silent. */
import { randomUUID } from "node:crypto";
import { isRecord } from "../../../../shared/is-record";
import type { Ear, Partner, Setup, ToolResult } from "./partner";
import { createReply, type Send, sendWords } from "./reply";
import { BYTES_A_MS, createReleaseWatch, isLoud, isSilent } from "./sound";

/** So much speech means that the person wants the word; a cough does not. */
const INTERRUPTION_MS = 200;

/**
 * What a conversation may do with its connection. `close` ends it with a code, `cut` drops it
 * without one, and `fail` takes whatever was thrown in the chains of turns and replies, where no
 * caller is left to catch it.
 */
export type Line = {
  send: Send;
  close(code: number, reason?: string): void;
  cut(): void;
  fail(error: unknown): void;
};

/**
 * Sound runs from `hear` through `endTurn` and `takeUp` to `answer`; typed words join at `answer`.
 * Two promise chains keep the order: `turns` for what was heard, `replies` for what is said back.
 * Interrupting works outside both chains, so it takes effect at once.
 */
export function createConversation(options: {
  line: Line;
  partner: Partner;
  wantsLiveWords: boolean;
  /** Tells a test's script what arrived. */
  note: (what: object) => void;
}) {
  const { line, partner, wantsLiveWords, note } = options;
  const { send } = line;
  const setup: Setup = { tools: [], history: [] };
  // Later events carry only a content name, so the role and the tool request announced in
  // `contentStart` are looked up here until `contentEnd`.
  const blocks = new Map<string, { role: unknown; isInteractive: boolean; toolUseId: string | undefined }>();
  const calls = new Map<string, (content: string) => void>();
  const isReleased = createReleaseWatch();
  let ear: { ear: Ear; bytes: number } | undefined;
  let replying: { interrupt: () => void } | undefined;
  let turns = Promise.resolve();
  let replies = Promise.resolve();
  // The moment, on the clock of `performance.now()`, at which all sound sent so far would have
  // been played. Sound is sent faster than it plays, so a reply can be finished here and still be
  // audible.
  let playsUntil = 0;
  let loudMs = 0;
  let hasInterrupted = false;
  let isOver = false;

  const hear = (pcm: Buffer) => {
    if (isReleased(pcm)) return endTurn();
    const ms = pcm.length / BYTES_A_MS;
    // Loud sound fills this count and quiet sound drains it, never below zero. 150 ms loud, 100 ms
    // quiet and 160 ms loud make 210, which interrupts; scattered clicks drain away.
    loudMs = Math.max(0, loudMs + (isLoud(pcm) ? ms : -ms));
    if (loudMs >= INTERRUPTION_MS) interrupt();
    // Silence opens no ear, but once one is open it gets the silence too, because pauses tell it
    // where a piece ends.
    if (!ear && isSilent(pcm)) return;
    ear ??= { ear: listen(), bytes: 0 };
    ear.bytes += pcm.length;
    ear.ear.take(pcm);
  };

  const listen = () => {
    const utteranceId = randomUUID();
    return partner.listen((text) => {
      if (wantsLiveWords && !isOver) send("tolvoUserTranscript", { utteranceId, text });
    });
  };

  const interrupt = () => {
    // This has to be read before `playsUntil` is reset below. `||=` keeps an earlier interruption
    // until the next reply has reported it.
    hasInterrupted ||= replying !== undefined || performance.now() < playsUntil;
    playsUntil = 0;
    replying?.interrupt();
  };

  const endTurn = () => {
    const heard = ear;
    // Let go before the words are ready, so that sound arriving meanwhile opens a new ear and
    // isn't added to the finished turn.
    ear = undefined;
    loudMs = 0;
    if (!heard) return;
    // A short word is written down sooner than the long question before it.
    turns = Promise.all([heard.ear.finish(), turns])
      .then(([words]) => takeUp(words, heard.bytes))
      .catch(line.fail);
  };

  const takeUp = (words: string, bytes: number) => {
    note({ heardMs: Math.round(bytes / BYTES_A_MS), words });
    if (!words) return answerNothing();
    if (isOver) return;
    // A word shorter than `INTERRUPTION_MS` hasn't stopped the running reply yet. Without this its
    // answer would queue behind that reply.
    interrupt();
    sendWords(send, "USER", words, "FINAL");
    answer(words);
  };

  /**
   * A cough is no question. The window, which heard something too, would wait, take the connection for lost, and hold
   * the next words for the cough's.
   */
  const answerNothing = () => {
    // Queued like a reply, so that the empty exchange can't land in the middle of one that is
    // still being spoken.
    replies = replies.then(() => {
      if (isOver) return;
      sendWords(send, "USER", "", "FINAL");
      createReply(send, partner, AbortSignal.abort(), () => {}).end("END_TURN");
    });
  };

  /** One reply after the other: what the application types waits until the partner has finished. */
  const answer = (said: string) => {
    // The `catch` also keeps the chain usable: a rejected `replies` would skip every later reply.
    replies = replies.then(() => reply(said)).catch(line.fail);
  };

  const reply = async (said: string) => {
    if (isOver) return;
    const stop = new AbortController();
    const { signal } = stop;
    const spoken = createReply(send, partner, signal, (ms) => {
      // New sound plays after what is still waiting, or from now if nothing is. At 1000 with
      // `playsUntil` 3000, 500 ms more give 3500; with `playsUntil` 800 they give 1500.
      playsUntil = Math.max(playsUntil, performance.now()) + ms;
    });
    replying = {
      interrupt() {
        // Aborting comes first, so that no more sound follows the end, which is sent without
        // waiting for the partner to notice.
        stop.abort();
        if (!isOver) spoken.end("INTERRUPTED");
      },
    };
    const turn = { said, hasInterrupted, setup, signal, callTool: callTool(signal) };
    // The turn above has its own copy; clearing it here tells each interruption to one turn only.
    hasInterrupted = false;
    try {
      for await (const deed of partner.answer(turn)) {
        if (signal.aborted) break;
        if ("say" in deed) await spoken.say(deed.say);
        else if ("hold" in deed) await spoken.hold(deed.hold);
        else if ("close" in deed) return line.close(deed.close, deed.reason);
        else return line.cut();
      }
      if (!signal.aborted) spoken.end("END_TURN");
    } catch (error) {
      // After an abort an error is taken as its consequence and dropped; any other reaches
      // `line.fail` through `answer`.
      if (!signal.aborted) throw error;
    } finally {
      replying = undefined;
    }
  };

  // The promise settles once, by the result or by the abort, whichever is first. A result that
  // comes after the abort has no caller left, so it is queued as words for a new reply.
  const callTool = (signal: AbortSignal) => (name: string, input: unknown) =>
    new Promise<ToolResult>((done) => {
      const toolUseId = randomUUID();
      calls.set(toolUseId, (content) => {
        if (signal.aborted) answer(`(The result of the earlier ${name} request: ${content})`);
        else done({ content, isDone: true });
      });
      // Without this a partner waiting for its tool would never return, and the replies queued
      // behind it would never start.
      signal.addEventListener("abort", () =>
        done({ content: "Still running. Its result will follow.", isDone: false }),
      );
      send("toolUse", { toolUseId, toolName: name, content: JSON.stringify(input) });
    });

  const events: Record<string, (body: Record<string, unknown>) => void> = {
    promptStart({ toolConfiguration }) {
      const tools =
        isRecord(toolConfiguration) && Array.isArray(toolConfiguration.tools) ? toolConfiguration.tools : [];
      // The schema arrives as JSON text inside the JSON frame, hence the second parse.
      setup.tools = tools.map(({ toolSpec: { name, description, inputSchema } }) => ({
        name,
        description,
        inputSchema: JSON.parse(inputSchema.json),
      }));
      note({ tools: setup.tools.map(({ name }) => name) });
    },
    contentStart({ contentName, role, interactive, toolResultInputConfiguration: result }) {
      const toolUseId = isRecord(result) ? String(result.toolUseId) : undefined;
      blocks.set(String(contentName), { role, isInteractive: interactive === true, toolUseId });
    },
    textInput({ contentName, content }) {
      const block = blocks.get(String(contentName));
      const text = String(content);
      // The window's own instructions only hold the place of the partner's.
      if (!block || block.role === "SYSTEM") return;
      note(block.isInteractive ? { typed: text } : { history: text, role: block.role });
      if (block.isInteractive) answer(text);
      else setup.history.push({ role: block.role === "USER" ? "user" : "assistant", text });
    },
    audioInput: ({ content }) => hear(Buffer.from(String(content), "base64")),
    toolResult({ contentName, content }) {
      const toolUseId = blocks.get(String(contentName))?.toolUseId ?? "";
      const text = String(content);
      note({ result: text });
      calls.get(toolUseId)?.(text);
      // Forgotten after use, so a repeated result does nothing.
      calls.delete(toolUseId);
    },
    contentEnd: ({ contentName }) => void blocks.delete(String(contentName)),
    sessionEnd: () => line.close(1000),
  };

  return {
    receive(frame: string): void {
      const { event } = JSON.parse(frame);
      for (const [name, body] of Object.entries(event ?? {})) if (isRecord(body)) events[name]?.(body);
    },
    end(): void {
      // Set before interrupting, so that the stopped reply sends no end and the queued ones return
      // without asking the partner.
      isOver = true;
      replying?.interrupt();
    },
  };
}

/**
 * What a partner in a spoken conversation has to do (hear, answer, speak), and how long it may take before that counts
 * as trouble.
 */

/**
 * Whatever a partner waits for has to come by then, or its trouble is told: after 15 s without a sign the window takes
 * the connection for lost, and asks the person to say everything again.
 */
export const PATIENCE_MS = 12_000;

/** Whoever the person talks with: services that hear, think and speak, or a test's script. One for each connection. */
export type Partner = {
  /** Hears one turn of the person. `onWords` gets everything understood so far. */
  listen(onWords: (text: string) => void): Ear;
  answer(turn: Turn): AsyncIterable<Deed>;
  /** The words as sound for the window. */
  speak(text: string, signal: AbortSignal): AsyncIterable<Buffer>;
};

export type Ear = { take(pcm: Buffer): void; finish(): Promise<string> };

export type Turn = {
  said: string;
  /** The person began to speak before the last reply was played to its end. */
  hasInterrupted: boolean;
  setup: Setup;
  callTool(name: string, input: unknown): Promise<ToolResult>;
  signal: AbortSignal;
};

export type Deed =
  | { say: string }
  /** Said while a tool works; it is no part of the reply. */
  | { hold: string }
  | { close: number; reason?: string }
  | { cut: true };

export type AnnouncedTool = { name: string; description: string; inputSchema: Record<string, unknown> };
export type Said = { role: "user" | "assistant"; text: string };
export type Setup = { tools: AnnouncedTool[]; history: Said[] };

/** Without `isDone` the person spoke on before the tool had finished; its result then comes as words. */
export type ToolResult = { content: string; isDone: boolean };

/** A reason that the window can show: it travels in the close of the connection, which holds 123 bytes. */
export class PartnerTrouble extends Error {}

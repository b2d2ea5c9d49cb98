/**
 * The partner that a test scripts: through POST /local/script it lays out what is heard, done, said and broken, each
 * entry used once and in order:
 *
 *   {"voice": {"heard": "Open the lease matter", "steps": [{"tool": "go_to", "input": {"matter": "lease"}}, {"text": "It's open."}]}}
 *   {"voice": {"steps": [{"text": "Noted."}]}}                      answers words that the application typed
 *   {"voice": {"heard": "I move to dismiss"}}                       dictated, or spoken and left without an answer
 *   {"voice": {"connect": {"wait": 3000}}}                          a slow connection; {} only opens one
 *   {"voice": {"connect": {"cutAfter": 5000}}}                      one that breaks after five seconds
 *   {"voice": {"connect": {"close": 4029, "reason": "Busy."}}}      one that is refused
 *   {"voice": {"ticket": 503}}                                      no ticket
 *
 * Steps are those of a model's reply, and {"hold": "One moment."} (a hold line), {"close": 1000, "reason": "…"}.
 * Words are heard one by one, one for each 300 ms of sound, and whole when the talk key is released. With the first
 * entry the partner is there, whatever this machine has, until DELETE /local/script. GET /local/script lists under
 * `voice` what reached it: setups, words typed, results of tools, the milliseconds of sound of each turn, texts to read.
 */
import { setTimeout as sleep } from "node:timers/promises";
import { isRecord } from "../../../../shared/is-record";
import { isStep, type Step } from "../scripted-steps";
import type { Deed, Ear, Partner } from "./partner";
import { BYTES_A_MS, SPOKEN_RATE } from "./sound";

export type VoiceStep = Step | { hold: string } | { close: number; reason?: string };
export type Connect = { wait?: number; close?: number; reason?: string; cutAfter?: number };
export type VoiceEntry = { voice: { heard?: string; steps?: VoiceStep[]; connect?: Connect; ticket?: number } };

const WORD_BYTES = 300 * BYTES_A_MS;
const MAX_RECEIVED = 500;

export function createVoiceScript() {
  let entries: VoiceEntry["voice"][] = [];
  let received: object[] = [];
  let isScripted = false;
  const take = (isMeant: (entry: VoiceEntry["voice"]) => boolean) => {
    const at = entries.findIndex(isMeant);
    return at < 0 ? undefined : entries.splice(at, 1)[0];
  };
  return {
    add(added: VoiceEntry[]): void {
      entries.push(...added.map(({ voice }) => voice));
      isScripted ||= added.length > 0;
    },
    clear(): void {
      entries = [];
      received = [];
      isScripted = false;
    },
    size: () => entries.length,
    received: () => received,
    note(what: object): void {
      if (isScripted) received = [...received, what].slice(-MAX_RECEIVED);
    },
    takeTicket: () => take(({ ticket }) => ticket !== undefined)?.ticket,
    /** How long the next connection waits before it is answered. */
    connectWait: () => entries.find(({ connect }) => connect !== undefined)?.connect?.wait ?? 0,
    takeConnect: () => take(({ connect }) => connect !== undefined)?.connect,
    /** Somebody to talk with, when a test has laid out a script. */
    partner: (): Partner | undefined => (isScripted ? scriptedPartner(take) : undefined),
  };
}

function scriptedPartner(take: (isMeant: (entry: VoiceEntry["voice"]) => boolean) => VoiceEntry["voice"] | undefined) {
  let steps: VoiceStep[] | undefined;
  const partner: Partner = {
    listen(onWords): Ear {
      const turn = take(({ heard }) => heard !== undefined);
      const words = turn?.heard?.split(" ") ?? [];
      let bytes = 0;
      let shown = 0;
      return {
        take(pcm) {
          bytes += pcm.length;
          const count = Math.min(words.length, Math.floor(bytes / WORD_BYTES));
          if (count > shown) onWords(words.slice(0, count).join(" "));
          shown = count;
        },
        async finish() {
          steps = turn?.steps ?? [];
          return words.join(" ");
        },
      };
    },
    async *answer({ callTool, signal }): AsyncGenerator<Deed> {
      const next = steps ?? take((entry) => entry.heard === undefined && entry.steps !== undefined)?.steps ?? [];
      steps = undefined;
      for (const step of next) {
        if (signal.aborted) return;
        if ("wait" in step) await sleep(step.wait, undefined, { signal }).catch(() => {});
        else if ("tool" in step) await callTool(step.tool, step.input);
        else if ("text" in step) yield { say: step.text };
        else if ("hold" in step) yield step;
        else if ("close" in step) yield step;
        else yield { cut: true };
      }
    },
    async *speak(text) {
      yield tone(text);
    },
  };
  return partner;
}

/** A soft note about as long as the words would last. */
function tone(text: string): Buffer {
  const samples = Math.round(Math.max(0.4, text.length * 0.06) * SPOKEN_RATE);
  const pcm = Buffer.alloc(samples * 2);
  for (let at = 0; at < samples; at++) {
    pcm.writeInt16LE(Math.round(3000 * Math.sin((at / SPOKEN_RATE) * 220 * 2 * Math.PI)), at * 2);
  }
  return pcm;
}

export function isVoiceEntry(value: unknown): value is VoiceEntry {
  if (!isRecord(value) || !isRecord(value.voice)) return false;
  const { heard, steps, connect, ticket } = value.voice;
  return (
    (heard === undefined || typeof heard === "string") &&
    (steps === undefined || (Array.isArray(steps) && steps.every(isVoiceStep))) &&
    (connect === undefined || isRecord(connect)) &&
    (ticket === undefined || typeof ticket === "number") &&
    [heard, steps, connect, ticket].some((part) => part !== undefined)
  );
}

const isVoiceStep = (step: unknown) =>
  isStep(step) || (isRecord(step) && (typeof step.hold === "string" || typeof step.close === "number"));

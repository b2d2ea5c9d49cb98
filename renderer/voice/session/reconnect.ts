/**
 * The connections of one conversation, one at a time. A link rests while nobody talks, is replaced now and then
 * between two turns, and is opened once more when it was lost; what is said meanwhile waits for the next one.
 */
import type { ConnectReason, VoiceSessionEvent } from "./config";
import { type Link, type LinkOptions, openLink, WS_NORMAL_CLOSURE } from "./connection";
import { asSessionError, VoiceSessionError } from "./errors";
import { Timers } from "./named-timers";
import { assertGatewayToken } from "./no-credentials";
import { PreRoll } from "./pre-roll";
import type { VoiceProtocolConnection, VoiceSessionSetup } from "./protocol";
import type { ToolResult } from "./tools";
import type { UnheardSpeech } from "./unheard-speech";

/** What the links need to know of the conversation, and what they tell it. */
type LinkHost = {
  isFinished: () => boolean;
  /** Nobody speaks and nothing is awaited, so that a new connection would cut nothing off. */
  isAtTurnBoundary: () => boolean;
  isToolRunning: () => boolean;
  /** Something sounds, runs or is being said: silence from the gateway means nothing. */
  isBusy: () => boolean;
  /** What the gateway owes: an answer to words that it heard, or a sign that it heard any. */
  owed: () => "answer" | "sign" | undefined;
  noteCount: () => number;
  /** Without the turns that are still to be sent as words of their own. */
  setup: (waitingTurns: readonly string[]) => VoiceSessionSetup;
  onConnection: (event: VoiceSessionEvent["connection"]) => void;
  /** No more comes of the turns that were under way. */
  onClosed: () => void;
  onRecovering: () => void;
  /** `repeats` when the new link hears again what was said into the lost one. */
  onReopened: (repeats: boolean) => void;
  /** Nothing comes any more of what was said. */
  giveUpWaiting: () => void;
  end: () => void;
  fail: (error: VoiceSessionError) => void;
};

type LinksOptions = Pick<LinkOptions, "address" | "protocol" | "timeoutMs" | "createSocket" | "onEvent"> & {
  tokenProvider: () => Promise<string>;
  speech: UnheardSpeech;
  idleCloseMs: number;
  rotateAfterMs: number;
  preRollMs: number;
};

const RECOVERY_WINDOW_MS = 30_000;
/**
 * A link that the network has swallowed does not close by itself for minutes; nobody is left waiting that long. After
 * a gap of some seconds it goes on by itself, and with it the answer.
 */
const ANSWER_LIMIT_MS = 15_000;

export class Links {
  readonly #host: LinkHost;
  readonly #options: LinksOptions;
  readonly #preRoll: PreRoll;
  readonly #timers = new Timers<"idle" | "rotation" | "answer">();
  #state: "none" | "opening" | "open" | "dormant" = "none";
  #link: Link | undefined;
  #isRotationDue = false;
  #notesDelivered = 0;
  #lastRecoveryAt = Number.NEGATIVE_INFINITY;
  #texts: { turnId: string; text: string }[] = [];
  #results: { toolUseId: string; result: ToolResult; toolName: string }[] = [];
  #inputBytes = 0;

  constructor(host: LinkHost, options: LinksOptions) {
    this.#host = host;
    this.#options = options;
    this.#preRoll = new PreRoll(options.protocol.inputSampleRate, options.preRollMs);
  }

  get state() {
    return this.#state;
  }
  /** Only while it is open. */
  get connection(): VoiceProtocolConnection | undefined {
    return this.#state === "open" ? this.#link?.connection : undefined;
  }
  /** Sound that went to the model. */
  get inputBytes(): number {
    return this.#inputBytes;
  }

  async open(reason: ConnectReason, repeats = false): Promise<void> {
    this.#state = "opening";
    if (reason !== "start") this.#host.onConnection({ status: "reopening", reason, repeats });
    const token = await this.#options.tokenProvider();
    if (typeof token !== "string" || !token.trim()) {
      throw new VoiceSessionError("auth", "tokenProvider() returned no token");
    }
    assertGatewayToken(token);
    if (this.#host.isFinished()) return;
    this.#link = openLink({
      ...this.#options,
      token,
      setup: () => {
        this.#notesDelivered = this.#host.noteCount();
        return this.#host.setup(this.#texts.map(({ turnId }) => turnId));
      },
      onLost: (code, error) => this.#onLost(code, error),
    });
    await this.#link.ready;
    if (this.#host.isFinished()) return;

    this.#state = "open";
    this.#isRotationDue = false;
    if (this.#options.rotateAfterMs > 0) {
      this.#timers.set("rotation", this.#options.rotateAfterMs, () => {
        this.#isRotationDue = true;
        this.refresh();
      });
    }
    this.touch();
    this.#deliverWhatWaited();
    this.#host.onConnection({ status: "open", reason });
    this.refresh();
  }

  /** Something was said or done: the link has a reason to stay open. */
  touch(): void {
    if (this.#state !== "open") return;
    const { idleCloseMs } = this.#options;
    if (idleCloseMs > 0) this.#timers.set("idle", idleCloseMs, () => this.#onIdle());
    this.watch();
  }

  /** From now on the gateway has a little while to say something, if it owes anything. */
  watch(): void {
    if (this.#state === "open") this.#timers.set("answer", ANSWER_LIMIT_MS, () => this.#onSilence());
  }

  /** Opens a resting link; any other stays as it is. */
  wake(reason: "wake" | "deliver"): void {
    if (this.#state === "dormant" && !this.#host.isFinished()) void this.#reopen(reason);
  }

  /** Replaces the link when its time has come or the model lacks a note, once that cuts nothing off. */
  refresh(): void {
    const isNoteDue = this.#host.noteCount() > this.#notesDelivered;
    if (!this.#isRotationDue && !isNoteDue) return;
    if (this.#state !== "open" || this.#host.isFinished() || !this.#host.isAtTurnBoundary()) return;
    const reason = this.#isRotationDue ? "rotation" : "note";
    this.#isRotationDue = false;
    this.#options.speech.settle();
    this.close();
    void this.#reopen(reason);
  }

  sendText(turn: { turnId: string; text: string }): void {
    this.connection?.sendText(turn.text);
    if (this.connection) return;
    this.#texts.push(turn);
    this.wake("wake");
  }

  sendResult(toolUseId: string, result: ToolResult, toolName: string): void {
    this.connection?.sendToolResult(toolUseId, result, toolName);
    if (this.connection) return;
    this.#results.push({ toolUseId, result, toolName });
    this.wake("deliver");
  }

  /** For a note that has just joined the history. */
  sendNote(text: string): void {
    const { connection } = this;
    if (connection?.sendNote) {
      connection.sendNote(text);
      this.#notesDelivered = this.#host.noteCount();
    }
    this.refresh();
  }

  /** Sound of a microphone that is always open: only its last moments wait for the next link. */
  sendSound(frame: Uint8Array): void {
    if (this.connection) this.#send(frame);
    else this.#preRoll.push(frame);
  }

  /** Sends what was said with the talk key held. All of it waits for the next link. */
  sendSpeech(): void {
    if (!this.connection) return;
    for (const piece of this.#options.speech.unsent()) {
      if (piece === "end") this.connection.endUserAudio?.();
      else this.#send(piece);
    }
  }

  #send(frame: Uint8Array): void {
    this.connection?.sendAudio(frame);
    this.#inputBytes += frame.byteLength;
  }

  close(): void {
    const link = this.#link;
    this.#forget();
    link?.close();
  }

  /** What waited for a next link will have none. */
  drop(): void {
    this.#preRoll.clear();
    this.#options.speech.clear();
    this.#texts = [];
    this.#results = [];
  }

  #deliverWhatWaited(): void {
    for (const { text } of this.#texts.splice(0)) this.connection?.sendText(text);
    for (const { toolUseId, result, toolName } of this.#results.splice(0)) {
      this.connection?.sendToolResult(toolUseId, result, toolName);
    }
    for (const frame of this.#preRoll.drain()) this.#send(frame);
    this.sendSpeech();
  }

  async #reopen(reason: Exclude<ConnectReason, "start">): Promise<void> {
    const repeats = reason === "recover" && this.#options.speech.repeat();
    try {
      await this.open(reason, repeats);
      if (!this.#host.isFinished()) this.#host.onReopened(repeats);
    } catch (error) {
      if (!this.#host.isFinished()) this.#host.fail(asSessionError(error));
    }
  }

  #onIdle(): void {
    if (this.#state !== "open" || this.#host.isFinished()) return;
    if (!this.#host.isAtTurnBoundary() || this.#host.isToolRunning()) {
      this.#timers.set("idle", this.#options.idleCloseMs, () => this.#onIdle());
      return;
    }
    this.#options.speech.settle();
    this.close();
    this.#state = "dormant";
    this.#host.onConnection({ status: "dormant", reason: "idle" });
  }

  #onSilence(): void {
    const owed = this.#host.owed();
    if (this.#host.isBusy()) {
      this.watch();
    } else if (owed === "answer" || (owed === "sign" && !this.#hasJustRecovered())) {
      this.close();
      this.#recover(new VoiceSessionError("network", "the gateway did not answer", { retryable: true }));
    } else {
      // Perhaps it was a cough: no reason to end a conversation whose link has just proved sound.
      this.#host.giveUpWaiting();
    }
  }

  #onLost(code: number, error: VoiceSessionError | undefined): void {
    if (this.#host.isFinished()) return;
    this.#forget();
    if (error) this.#host.fail(error);
    else if (code === WS_NORMAL_CLOSURE) this.#host.end();
    else this.#recover(new VoiceSessionError("network", `connection lost (${code})`, { retryable: true }));
  }

  #recover(error: VoiceSessionError): void {
    if (this.#hasJustRecovered()) {
      this.#host.fail(error);
      return;
    }
    this.#lastRecoveryAt = Date.now();
    this.#host.onRecovering();
    void this.#reopen("recover");
  }

  #hasJustRecovered(): boolean {
    return Date.now() - this.#lastRecoveryAt < RECOVERY_WINDOW_MS;
  }

  #forget(): void {
    this.#timers.clearAll();
    this.#link = undefined;
    this.#state = "none";
    this.#host.onClosed();
  }
}

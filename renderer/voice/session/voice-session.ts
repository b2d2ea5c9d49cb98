/** One spoken conversation between the user and the assistant: who speaks, what is awaited, and when it ends. */
import { TypedEmitter } from "../audio/emitter";
import { pcmMs } from "../audio/pcm";
import type {
  AudioUsage,
  BargeInCause,
  TurnTakingMode,
  VoiceSessionConfig,
  VoiceSessionEvent,
  VoiceSessionState,
} from "./config";
import { Ear } from "./ear";
import { asSessionError, isPolicyError, VoiceSessionError } from "./errors";
import { Links } from "./links";
import { novaSonicProtocol } from "./nova-sonic";
import { assertGatewayUrl, assertSessionConfigPolicy } from "./policy";
import type { VoiceProtocol, VoiceProtocolEvent } from "./protocol";
import { SessionSound } from "./sound";
import { Timers } from "./timers";
import { ToolDispatcher } from "./tool-dispatcher";
import { toolSpecs, validateTools } from "./tools";
import { Transcript, type VoiceInterim, type VoiceRole, type VoiceTurn } from "./transcript";

type ProtocolTranscript = Extract<VoiceProtocolEvent, { type: "transcript" }>;

/** After the talk key is up, until the model takes up what was said. */
const RELEASE_LIMIT_MS = 5000;

/** Throws when the settings are refused; nothing is connected yet. */
export const createVoiceSession = (config: VoiceSessionConfig): VoiceSession => new VoiceSession(config);

export class VoiceSession extends TypedEmitter<VoiceSessionEvent> {
  readonly #protocol: VoiceProtocol;
  readonly #tools: ToolDispatcher;
  readonly #transcript: Transcript;
  readonly #links: Links;
  readonly #sound: SessionSound;
  readonly #ear: Ear;
  readonly #timers = new Timers<"release">();
  #state: VoiceSessionState = "idle";
  /** The model takes what it hears for a turn of the user. */
  #isUserTurnOpen = false;
  #assistantTurn: string | undefined;
  #isStarted = false;
  #isFinished = false;
  #isStopRequested = false;

  constructor(config: VoiceSessionConfig) {
    super();
    assertSessionConfigPolicy(config);
    if (typeof config.tokenProvider !== "function") {
      throw new TypeError("createVoiceSession: tokenProvider must be an async function");
    }
    if (!config.instructions?.trim()) throw new TypeError("createVoiceSession: instructions are required");
    const url = assertGatewayUrl(config.gatewayUrl);
    if (config.liveTranscript) url.searchParams.set("transcript", "1");

    this.#protocol = config.protocol ?? novaSonicProtocol();
    const tools = validateTools(config.tools ?? []);
    const specs = toolSpecs(tools);
    this.#tools = new ToolDispatcher(tools, {
      onEvent: (event) => {
        this.#links.touch();
        this.#publish("tool", event);
      },
      onResult: (toolUseId, result, toolName) => {
        if (!this.#isFinished) this.#links.sendResult(toolUseId, result, toolName);
      },
      slowNoticeMs: config.slowToolNoticeMs,
    });
    this.#transcript = new Transcript(config.history);
    this.#ear = new Ear(config, this.#protocol.inputSampleRate);
    this.#sound = new SessionSound({
      audio: config.audio,
      inputRate: this.#protocol.inputSampleRate,
      outputRate: this.#protocol.outputSampleRate,
      onHeard: (frame) => this.#onHeard(frame),
      onDrained: () => this.#state === "speaking" && this.#settle(),
      onError: (error) => this.#fail(error),
    });

    this.#links = new Links(
      {
        isFinished: () => this.#isFinished,
        isAtTurnBoundary: () => this.#isAtTurnBoundary(),
        isToolRunning: () => this.toolsRunning > 0,
        isTalkReleased: () => this.#ear.mode === "push-to-talk" && !this.#ear.isTalkHeld,
        isBusy: () => this.#ear.isTalkHeld || this.#sound.isPlaying || this.toolsRunning > 0,
        owed: () => {
          if (this.#state === "thinking" || this.#isUserTurnOpen) return "answer";
          return this.#ear.hasSpoken ? "sign" : undefined;
        },
        noteCount: () => this.#transcript.noteCount,
        setup: (waiting) => ({
          instructions: config.instructions,
          voice: config.voice,
          tools: specs,
          endpointing: config.turnTaking?.endpointing ?? "balanced",
          history: this.history.filter(({ turnId }) => !waiting.includes(turnId)),
        }),
        onConnection: (event) => this.#publish("connection", event),
        onClosed: () => {
          this.#transcript.closeDrafts();
          this.#isUserTurnOpen = false;
          this.#ear.hasSpoken = false;
          this.#ear.forget();
          if (!this.#sound.isPlaying) this.#assistantTurn = undefined;
        },
        onRecovering: () => this.#setState("reconnecting"),
        onReopened: () => {
          if (this.#state !== "reconnecting") return;
          // What had arrived of an answer is still being heard.
          if (this.#sound.isPlaying) this.#setState("speaking");
          else this.#settle();
        },
        settle: () => this.#state !== "connecting" && this.#settle(),
        end: () => void this.stop(),
        fail: (error) => this.#fail(error),
      },
      {
        address: url.href,
        protocol: this.#protocol,
        tokenProvider: config.tokenProvider,
        timeoutMs: config.connectTimeoutMs ?? 10_000,
        createSocket: config.webSocketFactory,
        onEvent: (event) => !this.#isFinished && this.#onProtocolEvent(event),
        idleCloseMs: config.connection?.idleCloseMs ?? 270_000,
        rotateAfterMs: config.connection?.rotateAfterMs ?? 420_000,
        preRollMs: config.connection?.preRollMs ?? 2000,
      },
    );
  }

  get state(): VoiceSessionState {
    return this.#state;
  }
  /** The finished turns, without notes. */
  get transcript(): VoiceTurn[] {
    return this.#transcript.spoken;
  }
  /** What a later conversation needs to carry this one on. */
  get history(): VoiceTurn[] {
    return this.#transcript.history;
  }
  get interim(): VoiceInterim {
    return this.#transcript.interim;
  }
  get mode(): TurnTakingMode {
    return this.#ear.mode;
  }
  get isMuted(): boolean {
    return this.#ear.isMuted;
  }
  get toolsRunning(): number {
    return this.#tools.count();
  }

  /** Resolves when it listens; rejects with what the error event tells too. The microphone opens last. */
  async start(): Promise<void> {
    if (this.#isStarted) throw new Error("a voice session starts once; create a new one to retry");
    this.#isStarted = true;
    this.#setState("connecting");
    try {
      await this.#links.open("start");
      if (this.#isFinished) return;
      await this.#sound.open();
      if (!this.#isFinished) this.#settle();
    } catch (failure) {
      if (this.#isStopRequested) return;
      const error = asSessionError(failure);
      this.#fail(error);
      throw isPolicyError(failure) ? failure : error;
    }
  }

  async stop(): Promise<void> {
    if (this.#isFinished) return;
    this.#isStopRequested = true;
    this.#finish();
    await this.#tearDown();
    this.#setState("ended");
  }

  /** Nothing sounds any more when it returns. */
  interrupt(): void {
    if (this.#assistantTurn !== undefined || this.#sound.isPlaying) this.#bargeIn("manual");
  }

  pressToTalk(): void {
    if (this.#isFinished || this.#ear.mode !== "push-to-talk") return;
    this.#ear.isTalkHeld = true;
    this.#timers.clear("release");
    if (this.#sound.isPlaying) this.#bargeIn("manual");
    this.#links.wake("wake");
  }

  releaseToTalk(): void {
    if (!this.#ear.isTalkHeld) return;
    this.#ear.isTalkHeld = false;
    this.#links.connection?.endUserAudio?.();
    this.#links.watch();
    // A new connection now would cut off the sentence that the model is about to take up.
    this.#timers.set("release", RELEASE_LIMIT_MS, () => {
      // Pressed only to silence an answer, the key is followed by nothing.
      if (this.#state === "user-speaking" && !this.#ear.hasSpoken && !this.#isUserTurnOpen) this.#settle();
      else this.#links.refresh();
    });
  }

  setMode(mode: TurnTakingMode): void {
    this.#ear.mode = mode;
    this.#ear.isTalkHeld = false;
  }

  setMuted(isMuted: boolean): void {
    this.#ear.isMuted = isMuted;
  }

  /** As if the user had said it. */
  sendText(received: string): void {
    const text = received.trim();
    if (!text || this.#isFinished || this.#links.state === "none") return;
    const turn = this.#transcript.addText(text);
    this.#links.sendText(turn);
    this.#publish("transcript", { role: "user", turnId: turn.turnId, text, final: true });
    this.#links.touch();
    if (this.#state !== "speaking") this.#setState("thinking");
  }

  /** Something for the model to know and not to answer. */
  sendNote(received: string): void {
    const text = received.trim();
    if (!text || this.#isFinished) return;
    this.#transcript.addNote(text);
    this.#links.sendNote(text);
  }

  #onHeard(frame: Uint8Array): void {
    const heard = this.#isFinished ? undefined : this.#ear.hear(frame, this.#sound.isPlaying);
    if (!heard) return;
    if (heard.isBargeIn) this.#bargeIn("local");
    this.#links.sendSound(frame);
    if (this.#links.state === "dormant" && heard.isSpeech) {
      this.#setState("user-speaking");
      this.#links.wake("wake");
    }
  }

  /** The user must never wait on the network: it is silent before anything is sent. */
  #bargeIn(cause: BargeInCause): void {
    const turn = this.#assistantTurn;
    if (turn !== undefined && this.#transcript.isCut(turn)) return;
    this.#sound.silence();
    this.#ear.forget();
    if (turn !== undefined) this.#transcript.cut(turn);
    if (cause !== "model") this.#links.connection?.interrupt();
    this.#publish("bargeIn", { cause });
    this.#setState(cause === "local" || this.#ear.isTalkHeld ? "user-speaking" : "listening");
    this.#links.refresh();
  }

  #onProtocolEvent(event: VoiceProtocolEvent): void {
    // What still arrives of an answer that the user spoke over is neither heard nor a sign of life.
    if (event.type === "audio" && this.#transcript.isCut(event.turnId)) return;
    if (event.type !== "usage" && event.type !== "error") {
      this.#ear.hasSpoken = false;
      this.#links.touch();
    }
    switch (event.type) {
      case "turn-start":
        this.#onTurnStart(event.role, event.turnId);
        break;
      case "transcript":
        this.#onTranscript(event);
        break;
      case "audio":
        this.#assistantTurn = event.turnId;
        this.#sound.play(event.pcm);
        this.#setState("speaking");
        break;
      case "turn-end":
        this.#onTurnEnd(event.role, event.turnId, event.interrupted);
        break;
      case "tool-call":
        this.#tools.dispatch(event.toolUseId, event.name, event.input);
        if (this.#state !== "speaking" && this.#tools.count("blocking") > 0) this.#setState("thinking");
        break;
      case "usage":
        this.#publish("usage", { ...this.#usage(), provider: event.provider });
        break;
      case "error":
        this.#fail(new VoiceSessionError(event.code, event.message, { retryable: event.retryable }));
    }
  }

  #onTranscript({ role, turnId, text, final, cumulative = false }: ProtocolTranscript): void {
    if (!this.#transcript.addSegment(role, turnId, text, final, cumulative)) return;
    const isLive = cumulative && !final;
    this.#publish("transcript", { role, turnId, text, final, ...(isLive && { cumulative: true }) });
    if (final && role === "user" && this.#state === "user-speaking") this.#setState("thinking");
  }

  #onTurnStart(role: VoiceRole, turnId: string): void {
    this.#timers.clear("release");
    this.#transcript.foldOthers(turnId);
    this.#publish("turn", { role, turnId, phase: "start" });
    if (role === "user") {
      this.#isUserTurnOpen = true;
      if (!this.#sound.isPlaying) this.#setState("user-speaking");
    } else {
      this.#assistantTurn = turnId;
      if (this.#state !== "speaking") this.#setState("thinking");
    }
  }

  #onTurnEnd(role: VoiceRole, turnId: string, wasInterrupted: boolean): void {
    if (role === "user") {
      this.#timers.clear("release");
      this.#isUserTurnOpen = false;
      this.#publish("turn", { role, turnId, phase: "end" });
      if (this.#state === "user-speaking") this.#setState("thinking");
      return;
    }
    if (wasInterrupted && !this.#transcript.isCut(turnId)) {
      this.#assistantTurn = turnId;
      this.#bargeIn("model");
    }
    const interrupted = wasInterrupted || this.#transcript.isCut(turnId);
    this.#publish("turn", { role, turnId, phase: "end", interrupted });
    if (this.#assistantTurn === turnId) this.#assistantTurn = undefined;
    if (!this.#sound.isPlaying) this.#settle();
  }

  /** What the conversation comes to once nothing sounds any more. */
  #settle(): void {
    if (this.#isFinished) return;
    const isWaiting = this.#tools.count("blocking") > 0;
    this.#setState(this.#isUserTurnOpen ? "user-speaking" : isWaiting ? "thinking" : "listening");
    this.#links.refresh();
  }

  #isAtTurnBoundary(): boolean {
    const isTalking = this.#ear.isTalkHeld || this.#timers.isRunning("release") || this.#isUserTurnOpen;
    const isAnswering = this.#sound.isPlaying || this.#tools.count("blocking") > 0;
    return this.#state === "listening" && !isTalking && !isAnswering;
  }

  #fail(error: VoiceSessionError): void {
    if (this.#isFinished) return;
    this.#finish();
    void this.#tearDown();
    this.#setState("error");
    this.#publish("error", { error });
  }

  #finish(): void {
    this.#isFinished = true;
    this.#ear.isTalkHeld = false;
    this.#timers.clearAll();
    this.#tools.stop();
    this.#links.close();
  }

  async #tearDown(): Promise<void> {
    this.#links.drop();
    await this.#sound.close();
    this.#publish("usage", this.#usage());
  }

  #usage(): AudioUsage {
    const { inputSampleRate, outputSampleRate } = this.#protocol;
    return {
      inputAudioMs: Math.round(pcmMs(this.#links.inputBytes, inputSampleRate)),
      outputAudioMs: Math.round(pcmMs(this.#sound.outputBytes, outputSampleRate)),
    };
  }

  #setState(state: VoiceSessionState): void {
    const previous = this.#state;
    if (state === previous) return;
    this.#state = state;
    this.#publish("state", { state, previous });
  }

  /** A listener that fails surfaces on its own; the conversation goes on. */
  #publish<Name extends keyof VoiceSessionEvent>(event: Name, payload: VoiceSessionEvent[Name]): void {
    try {
      this.emit(event, payload);
    } catch (error) {
      setTimeout(() => {
        throw error;
      });
    }
  }
}

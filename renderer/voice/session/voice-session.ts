/** One spoken conversation between the user and the assistant, from its start to its end. */
import { TypedEmitter } from "../audio/emitter";
import { pcmMs } from "../audio/pcm";
import type { AudioUsage, TurnTakingMode, VoiceSessionConfig, VoiceSessionEvent, VoiceSessionState } from "./config";
import { Ear } from "./ear";
import { asSessionError, isPolicyError, VoiceSessionError } from "./errors";
import { assertGatewayUrl, assertSessionConfigPolicy } from "./no-credentials";
import { novaSonicProtocol } from "./nova-sonic";
import type { VoiceProtocol, VoiceProtocolEvent } from "./protocol";
import { Links } from "./reconnect";
import { SessionSound } from "./sound";
import { ToolDispatcher } from "./tool-dispatcher";
import { toolSpecs, validateTools } from "./tools";
import { Transcript, type VoiceInterim, type VoiceTurn } from "./transcript";
import { Turns } from "./turns";
import { UnheardSpeech } from "./unheard-speech";

/** Throws when the settings are refused; nothing is connected yet. */
export const createVoiceSession = (config: VoiceSessionConfig): VoiceSession => new VoiceSession(config);

/**
 * Ties the parts together and holds little itself. Microphone frames come in through `#onHeard`,
 * pass the ear and leave over the links; what the gateway sends comes in through
 * `#onProtocolEvent` and goes on to the tools or the turns. The turns keep the state, which they
 * read from and report to the others through the callbacks given in the constructor. A session
 * runs once: it ends through `stop` or `#fail`, and both go through `#finish` and `#tearDown`.
 */
export class VoiceSession extends TypedEmitter<VoiceSessionEvent> {
  readonly #protocol: VoiceProtocol;
  readonly #tools: ToolDispatcher;
  readonly #transcript: Transcript;
  readonly #links: Links;
  readonly #sound: SessionSound;
  readonly #ear: Ear;
  readonly #turns: Turns;
  readonly #speech = new UnheardSpeech();
  #isStarted = false;
  /**
   * Set once and never taken back. Callbacks that come late look at it and do nothing.
   */
  #isFinished = false;
  /**
   * Tells a start that was cut short by stop() from one that failed.
   */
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
    // The callbacks here and below use parts that are only made further down, so none of them may
    // be called before the constructor is through.
    this.#tools = new ToolDispatcher(tools, {
      onEvent: (event) => {
        this.#links.touch();
        this.#publish("tool", event);
      },
      onResult: (toolUseId, result, toolName) => {
        // A tool may finish after the conversation has; its result is dropped then.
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
      // Running dry means the end of an answer only while one is being spoken. In another state,
      // such as "user-speaking", it must not change anything.
      onDrained: () => this.#turns.state === "speaking" && this.#turns.settle(),
      onError: (error) => this.#fail(error),
    });
    this.#turns = new Turns({
      ear: this.#ear,
      sound: this.#sound,
      transcript: this.#transcript,
      speech: this.#speech,
      publish: (event, payload) => this.#publish(event, payload),
      isToolAwaited: () => this.#tools.count("blocking") > 0,
      interruptGateway: () => this.#links.connection?.interrupt(),
      onPause: () => this.#links.refresh(),
    });

    this.#links = new Links(
      {
        isFinished: () => this.#isFinished,
        isAtTurnBoundary: () => this.#turns.isAtBoundary,
        isToolRunning: () => this.toolsRunning > 0,
        isBusy: () => this.#ear.isTalkHeld || this.#sound.isPlaying || this.toolsRunning > 0,
        owed: () => this.#turns.owed,
        noteCount: () => this.#transcript.noteCount,
        // Turns in `waiting` are left out of the history because they are still to be sent
        // themselves; the model would get them twice otherwise.
        setup: (waiting) => ({
          instructions: config.instructions,
          voice: config.voice,
          tools: specs,
          endpointing: config.turnTaking?.endpointing ?? "balanced",
          history: this.history.filter(({ turnId }) => !waiting.includes(turnId)),
        }),
        onConnection: (event) => this.#publish("connection", event),
        onClosed: () => this.#turns.drop(),
        onRecovering: () => this.#turns.enter("reconnecting"),
        onReopened: (repeats) => {
          if (repeats) this.#turns.repeated();
          // Only a recovery has put "reconnecting" in place of the state; in another state the
          // reopening leaves it alone.
          if (this.#turns.state !== "reconnecting") return;
          // What had arrived of an answer is still being heard.
          if (this.#sound.isPlaying) this.#turns.enter("speaking");
          else this.#turns.settle();
        },
        giveUpWaiting: () => {
          this.#ear.hasSpoken = false;
          this.#speech.settle();
          this.#publish("wordless", {});
          // While connecting, start() decides when listening begins, once the microphone is open.
          if (this.#turns.state !== "connecting") this.#turns.settle();
        },
        end: () => void this.stop(),
        fail: (error) => this.#fail(error),
      },
      {
        address: url.href,
        protocol: this.#protocol,
        tokenProvider: config.tokenProvider,
        speech: this.#speech,
        timeoutMs: config.connectTimeoutMs ?? 10_000,
        createSocket: config.webSocketFactory,
        // Events that arrive after the end are dropped here, so `#onProtocolEvent` need not check
        // for it.
        onEvent: (event) => !this.#isFinished && this.#onProtocolEvent(event),
        idleCloseMs: config.connection?.idleCloseMs ?? 270_000,
        rotateAfterMs: config.connection?.rotateAfterMs ?? 420_000,
        preRollMs: config.connection?.preRollMs ?? 2000,
      },
    );
  }

  get state(): VoiceSessionState {
    return this.#turns.state;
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
  /** The user has said something and nothing has come back yet, or the connection is being made anew. */
  get isOwed(): boolean {
    return this.#turns.owed !== undefined || this.#turns.state === "reconnecting";
  }
  get toolsRunning(): number {
    return this.#tools.count();
  }

  /** Resolves when it listens; rejects with what the error event tells too. The microphone opens last. */
  async start(): Promise<void> {
    if (this.#isStarted) throw new Error("a voice session starts once; create a new one to retry");
    this.#isStarted = true;
    this.#turns.enter("connecting");
    try {
      await this.#links.open("start");
      // stop() or a failure may have come while the link was opening. Without this check the
      // microphone would open for a conversation that is over.
      if (this.#isFinished) return;
      await this.#sound.open();
      if (!this.#isFinished) this.#turns.settle();
    } catch (failure) {
      // Stopping closes the links, which may make the opening above fail. That is no error to the
      // caller, and start() resolves.
      if (this.#isStopRequested) return;
      const error = asSessionError(failure);
      this.#fail(error);
      // `#fail` tells the error event, unless the session has already failed. A policy error is
      // thrown as it is, and not in its converted form.
      throw isPolicyError(failure) ? failure : error;
    }
  }

  async stop(): Promise<void> {
    if (this.#isFinished) return;
    this.#isStopRequested = true;
    // Finishes before the first wait, so that frames and events arriving during the teardown are
    // ignored. A second stop() returns at once and does not wait for the first.
    this.#finish();
    await this.#tearDown();
    this.#turns.enter("ended");
  }

  /** Nothing sounds any more when it returns. */
  interrupt(): void {
    this.#turns.interrupt();
  }

  /** `leadMs`: how far back sound reaches that is replayed next. */
  pressToTalk(leadMs?: number): void {
    if (this.#isFinished || this.#ear.mode !== "push-to-talk") return;
    this.#ear.isTalkHeld = true;
    // The utterance has to exist before the link is woken and before the next frame arrives, for
    // frames are added to the newest one.
    this.#speech.begin(leadMs);
    this.#turns.pressed();
    this.#links.wake("wake");
  }

  releaseToTalk(): void {
    if (!this.#ear.isTalkHeld) return;
    this.#ear.isTalkHeld = false;
    this.#speech.end();
    // After `end()`, since only an utterance that is over yields its "end". That is what tells the
    // gateway that the user is done.
    this.#links.sendSpeech();
    this.#links.watch();
    this.#turns.released();
  }

  setMode(mode: TurnTakingMode): void {
    this.#ear.mode = mode;
    this.#ear.isTalkHeld = false;
    this.#speech.end();
  }

  setMuted(isMuted: boolean): void {
    this.#ear.isMuted = isMuted;
  }

  /** As if the user had said it. */
  sendText(received: string): void {
    const text = received.trim();
    // In the state "none" there is no link that could take the text, so it is dropped.
    if (!text || this.#isFinished || this.#links.state === "none") return;
    // Entered into the transcript first, because the links are given the turn with its id; `setup`
    // knows by that id what not to repeat as history.
    const turn = this.#transcript.addText(text);
    this.#links.sendText(turn);
    this.#publish("transcript", { role: "user", turnId: turn.turnId, text, final: true });
    this.#links.touch();
    // An answer that is being spoken goes on, and the state with it.
    if (this.#turns.state !== "speaking") this.#turns.enter("thinking");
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
    // Comes before the frame is sent, so that the answer is cut before the gateway hears the new
    // words.
    if (heard.isBargeIn) this.#turns.bargeIn("local");
    if (this.#ear.isTalkHeld) {
      // With the key held, a frame is kept first and sent from there, so a lost connection can be
      // made good. Other sound goes straight out and is not kept here.
      this.#speech.add(frame);
      this.#links.sendSpeech();
    } else this.#links.sendSound(frame);
    // Speech wakes a resting link. Silence does not, or an open microphone would keep it from
    // resting.
    if (this.#links.state === "dormant" && heard.isSpeech) {
      this.#turns.enter("user-speaking");
      this.#links.wake("wake");
    }
  }

  #onProtocolEvent(event: VoiceProtocolEvent): void {
    // What still arrives of an answer that the user spoke over is neither heard nor a sign of life.
    if (event.type === "audio" && this.#transcript.isCut(event.turnId)) return;
    // Usage and errors say nothing about whether the user's words got through; other events do,
    // and the wait for an answer starts afresh.
    if (event.type !== "usage" && event.type !== "error") {
      this.#ear.hasSpoken = false;
      this.#links.touch();
    }
    switch (event.type) {
      case "tool-call":
        this.#tools.dispatch(event.toolUseId, event.name, event.input);
        // Counted after the dispatch, so that the new call is included. A background tool alone
        // does not make the user wait, and the state stays.
        if (this.#turns.state !== "speaking" && this.#tools.count("blocking") > 0) this.#turns.enter("thinking");
        break;
      case "usage":
        this.#publish("usage", { ...this.#usage(), provider: event.provider });
        break;
      case "error":
        this.#fail(new VoiceSessionError(event.code, event.message, { retryable: event.retryable }));
        break;
      case "ready":
        break;
      default:
        this.#turns.take(event);
    }
  }

  /**
   * Only the first failure counts, and none after stop(). The state is "error" before the error
   * event is published, so a listener finds it already changed. The teardown runs on without being
   * waited for.
   */
  #fail(error: VoiceSessionError): void {
    if (this.#isFinished) return;
    this.#finish();
    void this.#tearDown();
    this.#turns.enter("error");
    this.#publish("error", { error });
  }

  /**
   * Runs without waiting, so that the key, the tools and the links are all at an end before
   * anything else gets a turn.
   */
  #finish(): void {
    this.#isFinished = true;
    this.#ear.isTalkHeld = false;
    this.#turns.finish();
    this.#tools.stop();
    this.#links.close();
  }

  async #tearDown(): Promise<void> {
    this.#links.drop();
    await this.#sound.close();
    // The totals of the whole session, told once the sound is closed. Unlike usage events of the
    // gateway, they carry no `provider`.
    this.#publish("usage", this.#usage());
  }

  #usage(): AudioUsage {
    const { inputSampleRate, outputSampleRate } = this.#protocol;
    return {
      inputAudioMs: Math.round(pcmMs(this.#links.inputBytes, inputSampleRate)),
      outputAudioMs: Math.round(pcmMs(this.#sound.outputBytes, outputSampleRate)),
    };
  }

  /** A listener that fails surfaces on its own; the conversation goes on. */
  #publish<Name extends keyof VoiceSessionEvent>(event: Name, payload: VoiceSessionEvent[Name]): void {
    try {
      this.emit(event, payload);
    } catch (error) {
      // Thrown again from a timer, the error reaches the global handler instead of the code that
      // published, which would otherwise stop halfway, as in `#fail` or `stop`.
      setTimeout(() => {
        throw error;
      });
    }
  }
}

/** Whose turn it is in a conversation, what the user is told of that, and how an answer is cut off. */
import type { BargeInCause, VoiceSessionEvent, VoiceSessionState } from "./config";
import type { Ear } from "./ear";
import { Timers } from "./named-timers";
import type { VoiceProtocolEvent } from "./protocol";
import type { SessionSound } from "./sound";
import type { Transcript, VoiceRole } from "./transcript";
import type { UnheardSpeech } from "./unheard-speech";

type Event<Type extends VoiceProtocolEvent["type"]> = Extract<VoiceProtocolEvent, { type: Type }>;
type TurnEvent = Event<"turn-start" | "transcript" | "audio" | "turn-end">;

type Surroundings = {
  ear: Ear;
  sound: SessionSound;
  transcript: Transcript;
  speech: UnheardSpeech;
  publish: <Name extends keyof VoiceSessionEvent>(event: Name, payload: VoiceSessionEvent[Name]) => void;
  /** The user waits for what a tool finds. */
  isToolAwaited: () => boolean;
  /** Tells the gateway that its answer is not heard any more. */
  interruptGateway: () => void;
  /** Comes whenever a turn may have ended. */
  onPause: () => void;
};

/** After the talk key is up, until it is clear that nothing was said. */
const RELEASE_LIMIT_MS = 5000;
/** The same until the model takes up words that were said: a long sentence is not written down at once. */
const WORDS_LIMIT_MS = 15_000;

export class Turns {
  readonly #around: Surroundings;
  readonly #timers = new Timers<"release" | "words">();
  #state: VoiceSessionState = "idle";
  /** The model takes what it hears for a turn of the user. */
  #isUserTurnOpen = false;
  /** Since when the user has said the words of their last turn; none while it has no words. */
  #userBeganAt: number | undefined;
  #assistantTurn: string | undefined;
  #isFinished = false;

  constructor(around: Surroundings) {
    this.#around = around;
  }

  get state(): VoiceSessionState {
    return this.#state;
  }

  /** Nobody speaks and nothing is awaited. */
  get isAtBoundary(): boolean {
    const { ear, sound, isToolAwaited } = this.#around;
    const isAwaited = this.#timers.isRunning("release") || this.#timers.isRunning("words");
    const isTalking = ear.isTalkHeld || isAwaited || this.#isUserTurnOpen;
    return this.#state === "listening" && !isTalking && !sound.isPlaying && !isToolAwaited();
  }

  /** What the gateway owes: an answer to words that it heard, or a sign that it heard any. */
  get owed(): "answer" | "sign" | undefined {
    if (this.#state === "thinking" || this.#isUserTurnOpen) return "answer";
    return this.#around.ear.hasSpoken || this.#timers.isRunning("words") ? "sign" : undefined;
  }

  enter(state: VoiceSessionState): void {
    const previous = this.#state;
    if (state === previous) return;
    this.#state = state;
    this.#around.publish("state", { state, previous });
  }

  /** What the conversation comes to once nothing sounds any more. */
  settle(): void {
    if (this.#isFinished) return;
    this.enter(this.#isUserTurnOpen ? "user-speaking" : this.#around.isToolAwaited() ? "thinking" : "listening");
    this.#around.onPause();
  }

  pressed(): void {
    this.#timers.clear("release");
    if (this.#around.sound.isPlaying) this.bargeIn("manual");
  }

  released(): void {
    if (this.#around.ear.hasSpoken || this.#around.transcript.interim.user) this.#awaitWords();
    // A new connection now would cut off the sentence that the model is about to take up.
    this.#timers.set("release", RELEASE_LIMIT_MS, () => {
      // Pressed only to silence an answer, the key is followed by nothing.
      if (this.#state === "user-speaking" && !this.#around.ear.hasSpoken && !this.#isUserTurnOpen) this.settle();
      else this.#around.onPause();
    });
  }

  /** A new connection hears again what was said into the lost one. */
  repeated(): void {
    this.#around.ear.hasSpoken = true;
    if (!this.#around.ear.isTalkHeld) this.#awaitWords();
  }

  #awaitWords(): void {
    this.#timers.set("words", WORDS_LIMIT_MS, () => this.#around.onPause());
  }

  interrupt(): void {
    if (this.#assistantTurn !== undefined || this.#around.sound.isPlaying) this.bargeIn("manual");
  }

  /** The user must never wait on the network: it is silent before anything is sent. */
  bargeIn(cause: BargeInCause): void {
    const { ear, sound, transcript, interruptGateway, publish, onPause } = this.#around;
    const turn = this.#assistantTurn;
    if (turn !== undefined && transcript.isCut(turn)) return;
    sound.silence();
    ear.forget();
    if (turn !== undefined) transcript.cut(turn);
    if (cause !== "model") interruptGateway();
    publish("bargeIn", { cause });
    this.enter(cause === "local" || ear.isTalkHeld ? "user-speaking" : "listening");
    onPause();
  }

  take(event: TurnEvent): void {
    if (event.type === "turn-start") this.#start(event.role, event.turnId);
    else if (event.type === "transcript") this.#hearWords(event);
    else if (event.type === "turn-end") this.#end(event);
    else {
      this.#assistantTurn = event.turnId;
      this.#around.sound.play(event.pcm);
      this.enter("speaking");
    }
  }

  /** The connection is gone: no more comes of the turns that were under way. */
  drop(): void {
    const { ear, sound, transcript } = this.#around;
    transcript.closeDrafts();
    this.#timers.clear("words");
    this.#isUserTurnOpen = false;
    ear.hasSpoken = false;
    ear.forget();
    if (!sound.isPlaying) this.#assistantTurn = undefined;
  }

  finish(): void {
    this.#isFinished = true;
    this.#timers.clearAll();
  }

  #hearWords({ role, turnId, text, final, cumulative = false }: Event<"transcript">): void {
    if (!this.#around.transcript.addSegment(role, turnId, text, final, cumulative)) return;
    const isLive = cumulative && !final;
    if (isLive && this.#timers.isRunning("words")) this.#awaitWords();
    const isSaid = final && role === "user" && text.trim() !== "";
    if (isSaid) this.#userBeganAt ??= this.#around.speech.written();
    const beganAt = isSaid ? { beganAt: this.#userBeganAt } : {};
    this.#around.publish("transcript", { role, turnId, text, final, ...(isLive && { cumulative: true }), ...beganAt });
    if (final && role === "user" && this.#state === "user-speaking") this.enter("thinking");
  }

  #start(role: VoiceRole, turnId: string): void {
    const { sound, transcript, publish } = this.#around;
    this.#timers.clear("release");
    this.#timers.clear("words");
    transcript.foldOthers(turnId);
    publish("turn", { role, turnId, phase: "start" });
    if (role === "user") {
      this.#isUserTurnOpen = true;
      this.#userBeganAt = undefined;
      if (!sound.isPlaying) this.enter("user-speaking");
    } else {
      this.#assistantTurn = turnId;
      if (this.#state !== "speaking") this.enter("thinking");
    }
  }

  #end({ role, turnId, interrupted: wasInterrupted }: Event<"turn-end">): void {
    const { sound, transcript, publish } = this.#around;
    if (role === "user") {
      this.#timers.clear("release");
      this.#isUserTurnOpen = false;
      const isWordless = this.#userBeganAt === undefined;
      if (isWordless) this.#around.speech.wordless();
      publish("turn", { role, turnId, phase: "end" });
      if (isWordless) publish("wordless", {});
      if (this.#state === "user-speaking") this.enter("thinking");
      return;
    }
    if (wasInterrupted && !transcript.isCut(turnId)) {
      this.#assistantTurn = turnId;
      this.bargeIn("model");
    }
    const interrupted = wasInterrupted || transcript.isCut(turnId);
    publish("turn", { role, turnId, phase: "end", interrupted });
    if (this.#assistantTurn === turnId) this.#assistantTurn = undefined;
    if (!sound.isPlaying) this.settle();
  }
}

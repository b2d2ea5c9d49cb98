/**
 * Decides where the words go that the user has spoken: to the chat on screen, to the application itself, or to the
 * assistant of the conversation. Whoever gets them, only one answers.
 */
import { errKind, reportCaught } from "../../kit";
import { createValueStore } from "../../kit/value-store";
import { setHoldWithoutCut, setSquelch, squelched } from "../audio/when-silenced";
import { answerVoiceConfirm, isAnswerTo, pendingConfirm, questionOf } from "../confirmation/pending";
import { isAppNote } from "../conversation/lines";
import type { useTolvoVoiceConversation } from "../conversation/use-tolvo-voice-conversation";
import { playStartCue, playStopCue, primeCueAudio } from "../cues";
import { type ChatInbox, chatSpeaker } from "../reading/read-aloud";
import type { SaidWords } from "../tools/world";
import { vlog } from "../voice-log";
import { voiceMuted } from "../voice-switches";
import type { WakePhase } from "../wake/wake-pauses";
import { confirmAnswer, rejectsConfirm } from "../words/answers";
import { correctNames } from "../words/compare-heard-names";
import { asksForNewNote, asksToOpen, isAppRequest, stripWakePhrase } from "../words/requests-to-the-app";
import { createHeardWords, keepIn, voiceTakesWords, whereWordsWait } from "./heard-words";
import { createOwnVoice } from "./own-voice";

export type Conversation = ReturnType<typeof useTolvoVoiceConversation>;

export type Surroundings = {
  /** None before the screen is first drawn. */
  talk: { readonly current: Conversation | undefined };
  /** The user's last three utterances, the oldest first. */
  said: { current: readonly SaidWords[] };
  /** Answers with the line to say. */
  openNewNote: (text: string) => string;
  wakePhase: () => WakePhase | undefined;
  endWake: () => void;
};

const SETTLE_MS = 900;
/** Without a key that says when somebody has finished, they may go on after a pause. */
const CHAT_PAUSE_MS = 5000;
const LATER_MS = 1000;

const KEPT_NOTE =
  "(Those words went into the chat's message box as a draft. The user will send them when ready. Don't answer them.)";
const SENT_NOTE =
  "(That went to the chat as the user's message, and the chat is answering it. Don't answer it yourself.)";
const CANCEL = /^cancel[.!]?$/i;

/** What one press of the talk key, or one utterance after the wake phrase, has come to so far. */
const NEW_PRESS = {
  byKeys: false,
  /** Its words are kept in the chat's message box. */
  isDraft: false,
  wentToChat: false,
  hasMovedApp: false,
  isAnswered: false,
  /** The microphone has heard the assistant itself. */
  isEcho: false,
  /** Something was asked on the screen when it began. */
  wasAsked: false,
};

export type WordRouting = ReturnType<typeof createWordRouting>;

export function createWordRouting({ talk, said, openNewNote, wakePhase, endWake }: Surroundings) {
  const isHolding = createValueStore(false);
  const isCollecting = createValueStore(false);
  /** Turns that the panel never shows. */
  const hidden = createValueStore<ReadonlySet<string>>(new Set());
  const isPanelUp = createValueStore(false);
  const press = { ...NEW_PRESS };
  /** The words are about what is asked on the screen: it stood there before them, or comes of them. */
  const isAboutScreen = () => voiceTakesWords() && (press.wasAsked || press.hasMovedApp);
  const heard = createHeardWords(isAboutScreen);
  /** Words that wait in a chat's box, and may still turn out to be for the application. */
  let lastKept: { inbox: ChatInbox; text: string } | undefined;
  const takeBackKept = () => {
    if (lastKept && lastKept.inbox === chatSpeaker.inbox()) lastKept.inbox.takeBack?.(lastKept.text);
    lastKept = undefined;
  };
  const ownVoice = createOwnVoice();
  let settling: ReturnType<typeof setTimeout> | undefined;

  const hide = (...turnIds: string[]) => hidden.set(new Set([...hidden.get(), ...turnIds]));
  const spelled = (text: string, { names }: ChatInbox) => correctNames(stripWakePhrase(text).trim(), names);
  const cut = () => talk.current?.interrupt();
  /** The gateway's hold line goes on: it tells the user that their words have arrived in the chat. */
  const interrupt = () => {
    const keepsHoldLine = press.wentToChat && talk.current?.holdLineSpeaking() === true;
    vlog("interrupt", { keptHoldLine: keepsHoldLine });
    if (!keepsHoldLine) cut();
  };
  const note = (text: string) => {
    vlog("note", {}, { text });
    talk.current?.sendNote(text);
  };

  /** The application's own words, shown and spoken. */
  const say = (line: string, area?: string) => {
    talk.current?.addLine(line);
    if (voiceMuted()) return;
    chatSpeaker.speak(line).catch((error) => area && reportCaught(area, errKind(error)));
  };

  const forgetHeard = () => {
    clearTimeout(settling);
    heard.forget();
  };

  const showInChat = () => {
    const inbox = heard.inbox();
    if (inbox && !isAboutScreen()) inbox.show(spelled(heard.textSoFar(), inbox));
  };

  /** The words are dealt with on the screen; neither the assistant nor a chat answers them. */
  const answerHere = () => {
    press.isAnswered = true;
    setSquelch(true);
    forgetHeard();
    interrupt();
  };

  /** True when the words were an answer to what waits on the screen. Whoever began before it stood there has not agreed. */
  const answerConfirm = ({ text: words, at }: SaidWords): boolean => {
    const request = pendingConfirm();
    if (!request) return false;
    const answer = confirmAnswer(words, questionOf(request));
    if (answer === "yes" && !isAnswerTo(request, at)) return false;
    if (!answer) {
      if (rejectsConfirm(words)) void answerVoiceConfirm(false);
      return false;
    }
    const inbox = heard.inbox();
    const before = isAboutScreen() ? "" : heard.text();
    if (inbox && before) keepIn(inbox, spelled(before, inbox));
    else inbox?.clear();
    answerHere();
    answerVoiceConfirm(answer === "yes").then(({ message }) => say(message));
    return true;
  };

  const settleSoon = () => {
    if (heard.count() === 0 || (press.byKeys && isHolding.get())) return;
    clearTimeout(settling);
    const phase = wakePhase();
    if (phase === "talking") return vlog("settle", { waiting: "still-talking" });
    const ms = phase ? CHAT_PAUSE_MS : SETTLE_MS;
    vlog("settle", { ms }, { heard: heard.text() });
    settling = setTimeout(() => (heard.isUnfinished() ? settleSoon() : decide()), ms);
  };

  const decide = () => {
    const wasCollecting = isCollecting.get();
    isCollecting.set(false);
    clearTimeout(settling);
    const { turnIds, isWhole, ...taken } = heard.take();
    const text = stripWakePhrase(taken.text).trim();
    const inbox = heard.inbox();
    const log = (outcome: string, more = {}) => vlog("decide", { outcome, wasCollecting, ...more }, { text });
    if (!inbox || !text) return log(inbox ? "empty" : "no-chat");

    const isRequest = isAppRequest(text) || (press.hasMovedApp && asksToOpen(text));
    const isAnswerHere = isAboutScreen();
    if (press.hasMovedApp || isAnswerHere || isRequest) {
      const why = press.hasMovedApp ? "app-tool" : isAnswerHere ? "form-or-confirm" : "app-request";
      log("app", { byKeys: press.byKeys, why });
      if (wasCollecting) setSquelch(false);
      if (isAnswerHere || (press.hasMovedApp && (isRequest || !press.byKeys))) return inbox.clear();
      // "Fix the address in the letter" only sounds like a request to the application: nothing that was said is lost.
      const kept = spelled(text, inbox);
      keepIn(inbox, kept);
      lastKept = { inbox, text: kept };
      if (press.hasMovedApp) hide(...turnIds);
      return;
    }
    press.wentToChat = true;
    hide(...turnIds);
    if (press.byKeys) {
      setSquelch(true);
      cut();
      log("kept-in-box", { kept: keepIn(inbox, spelled(text, inbox)) });
      return note(KEPT_NOTE);
    }
    setSquelch(true, true);
    interrupt();
    const acknowledged = talk.current?.holdLineSpeaking() === true;
    const isSent = isWhole && inbox.send(spelled(text, inbox), { acknowledged });
    if (!isWhole) inbox.keep(spelled(text, inbox));
    log("chat", { isSent, holdLinePlaying: acknowledged });
    note(isSent ? SENT_NOTE : KEPT_NOTE);
    if (!isSent) say(`That isn't sent yet. ${whereWordsWait(inbox)}`);
  };

  /** Results that come after their call: nobody has asked for them just now, so nobody is spoken over. */
  const deliver = (text: string) => {
    if (!talk.current?.live) return;
    if (isHolding.get() || heard.count() > 0) {
      setTimeout(deliver, LATER_MS, text);
      return;
    }
    Object.assign(press, NEW_PRESS); // What became of the last words says nothing about this answer.
    setSquelch(false);
    talk.current.sendText(text);
  };

  return {
    isHolding,
    isCollecting,
    hidden,
    isPanelUp,
    press,
    heardText: heard.text,
    isAboutScreen,
    decide,
    say,

    /** The application is about to do what the words asked for. The chat they stand in may go with it. */
    appActs(): void {
      if (!press.hasMovedApp) takeBackKept();
      press.hasMovedApp = true;
      if (press.byKeys && heard.count() > 0) decide();
    },

    /** The application has done its part. Words that it asks about on the screen were for it, however they sounded. */
    appActed(): void {
      if (!isAboutScreen()) return;
      takeBackKept();
      heard.inbox()?.clear();
    },

    /** `isQuiet` when the user speaks without a key; their first words are then replayed, from `leadMs` ago. */
    begin(isQuiet: boolean, leadMs?: number): void {
      lastKept = undefined;
      vlog("press", { wake: isQuiet, carrying: heard.count() });
      ownVoice.userBegins();
      isPanelUp.set(true);
      isHolding.set(true);
      const isResuming = isQuiet && heard.count() > 0 && !press.byKeys;
      if (isResuming) clearTimeout(settling);
      else if (heard.count() > 0) decide();
      if (!isResuming) heard.beginHere();
      const isInChat = chatSpeaker.inbox() !== undefined;
      const wasAsked = isResuming ? press.wasAsked : voiceTakesWords();
      Object.assign(press, NEW_PRESS, { byKeys: !isQuiet, wasAsked, isDraft: !isQuiet && isInChat && !wasAsked });
      if (!isResuming) setSquelch(press.isDraft);
      chatSpeaker.setUserTalking(true);
      if (!isInChat) chatSpeaker.stop();
      // Outside a chat an answer plays on until the user really speaks.
      setHoldWithoutCut(!isInChat);
      if (!isQuiet) {
        primeCueAudio();
        playStartCue();
      }
      talk.current?.pressToTalk(leadMs);
      setHoldWithoutCut(false);
    },

    end(isQuiet: boolean): void {
      vlog("release", { wake: isQuiet });
      isHolding.set(false);
      chatSpeaker.setUserTalking(false);
      if (!isQuiet) playStopCue();
      talk.current?.releaseToTalk();
      settleSoon();
    },

    hearPartial(text: string, turnId: string) {
      if (isAppNote(text)) return;
      heard.hearPartial(text, turnId);
      if (!heard.leftChat(turnId)) showInChat();
    },

    /** `beganAt`: when the first sound of it was heard. */
    hear(text: string, turnId: string, beganAt: number) {
      if (isAppNote(text)) return hide(turnId);
      const at = Math.min(beganAt, heard.finish(turnId));
      const left = heard.leftChat(turnId);
      if (left) {
        hide(turnId);
        keepIn(left, spelled(text, left));
        return note(KEPT_NOTE);
      }
      const words = stripWakePhrase(text);
      const isMeant = voiceTakesWords() || confirmAnswer(words) !== undefined;
      const inbox = heard.inbox();
      // In a chat a held key silences an answer at once: whoever repeats its words is the user.
      const isSurelyUser = isMeant || (press.byKeys && inbox !== undefined);
      press.isEcho = !isSurelyUser && ownVoice.isIn(words, talk.current?.lines ?? []);
      vlog("heard", { turnId, echo: press.isEcho, wake: wakePhase(), inChat: inbox !== undefined }, { text: words });
      if (press.isEcho) {
        hide(turnId);
        setSquelch(true);
        return interrupt();
      }
      const spoken = { text: words, at };
      said.current = [...said.current, spoken].slice(-3);
      if (answerConfirm(spoken)) return;
      if (inbox?.cancel && CANCEL.test(words.trim())) {
        vlog("cancel-ask");
        answerHere();
        hide(turnId);
        inbox.cancel();
        return endWake();
      }
      const newNote = asksForNewNote(words);
      if (newNote) {
        inbox?.clear();
        answerHere();
        const reply = openNewNote(newNote.text);
        vlog("new-note", {}, { text: newNote.text, reply });
        return say(reply, "voice-new-note");
      }
      if (!inbox) return;

      heard.add(text, turnId);
      showInChat();
      const isForApp = isAppRequest(stripWakePhrase(heard.text()));
      const phase = wakePhase();
      if (phase && !isAboutScreen() && !isForApp) {
        vlog("collecting", {}, { heard: heard.text() });
        isCollecting.set(true);
        setSquelch(true);
        interrupt();
      } else if (press.byKeys && !phase && !isAboutScreen() && !press.hasMovedApp) {
        vlog("keys-draft", { forApp: isForApp, held: isHolding.get() });
        press.isDraft = !isForApp;
        setSquelch(!isForApp);
        if (!isForApp) cut();
      }
      settleSoon();
    },

    answerStarts(turnId: string): void {
      const reasons = {
        "went-to-chat": press.wentToChat,
        "confirm-answered": press.isAnswered,
        collecting: isCollecting.get(),
        echo: press.isEcho,
        "keys-draft": press.isDraft,
      };
      const cutFor = Object.entries(reasons).find(([, holds]) => holds)?.[0] ?? null;
      vlog("tolvo-turn", { turnId, squelched: squelched(), cut: cutFor });
      if (squelched()) hide(turnId);
      else isPanelUp.set(true); // What is heard can be read, even when it comes late.
      if (press.isDraft) cut();
      else if (cutFor) interrupt();
    },

    deliver,

    noteSpeaking: ownVoice.noteSpeaking,

    /** No more comes over the connection that heard the last words. The next one may hear them again. */
    connectionEnds(isHeardAgain: boolean): void {
      if (isHeardAgain) heard.comesAgain();
      else heard.tear();
      settleSoon();
    },

    /** The conversation is over. Words that no longer reach anybody stay in the message box. */
    leave(): void {
      heard.tear();
      const inbox = heard.inbox();
      const left = inbox && !isAboutScreen() ? spelled(heard.textSoFar(), inbox) : "";
      if (inbox && left) keepIn(inbox, left);
      forgetHeard();
      hidden.set(new Set());
      isHolding.set(false);
      isCollecting.set(false);
      isPanelUp.set(false);
      setSquelch(false);
      chatSpeaker.setUserTalking(false);
    },
  };
}

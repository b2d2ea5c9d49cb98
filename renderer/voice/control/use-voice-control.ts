/** Holds the window's one spoken conversation, and connects it with the keys, the wake phrase and the screen. */
import { useEffect, useMemo, useRef, useState } from "react";
import { useLocation } from "react-router";
import { notify, useLasting, useLatest } from "../../kit";
import { ASK_CLOSED_EVENT } from "../../platform/ask-button";
import { requestNewNote } from "../../platform/matter/note-request";
import { usePlatform } from "../../platform/platform";
import { setMicHeld } from "../audio/microphone-gate";
import { squelched } from "../audio/when-silenced";
import { voiceConfirmOpen } from "../confirmation/pending";
import type { VoiceEquipment } from "../conversation/microphone";
import { useTolvoVoiceConversation } from "../conversation/use-tolvo-voice-conversation";
import { VOICE_CONVERSATION_EVENT } from "../panel/voice-bar";
import { chatSpeaker } from "../reading/read-aloud";
import { useVoiceShortcut } from "../talk-shortcut";
import { matterAddress, readScreen } from "../tools/screen-address";
import { useVoiceTools } from "../tools/use-voice-tools";
import type { SaidWords } from "../tools/world";
import { setVoiceLive } from "../voice-switches";
import { setWakeListening } from "../wake/microphone-tap";
import { setWakeWordEnabled, useWakeWordEnabled, wakeWordEnabled } from "../wake-switch";
import { createFieldDictation } from "./field-dictation";
import { routeTools } from "./routed-tools";
import { createTalkKeys } from "./talk-keys";
import { createWakeFlow } from "./wake-flow";
import { type Conversation, createWordRouting } from "./word-routing";

const THINKING_MAX_MS = 6000;
const PANEL_LINGER_MS = 3000;

export function useVoiceControl(equipment?: VoiceEquipment) {
  // Callbacks that outlive a render read the conversation through this ref, so they find the
  // newest one instead of the one they were created with.
  const talk = useRef<Conversation>(undefined);
  const said = useRef<readonly SaidWords[]>([]);
  const shortcut = useLatest(useVoiceShortcut());
  const openNewNote = useNewNote();
  const screen = useLatest(readScreen(useLocation()));
  // Built once, since all three keep the state of a press between renders. They refer to each
  // other in a circle, which works only because the arrow functions read `wake` and `keys` when
  // called, after both exist. Reading either directly while they are built would throw.
  const [{ routing, wake, keys }] = useState(() => {
    const dictation = createFieldDictation(
      () => screen.current.matterId,
      () => talk.current?.interrupt(),
    );
    const routing = createWordRouting({
      talk,
      said,
      openNewNote: (text) => openNewNote.current(text),
      wakePhase: () => wake.phase(),
      endWake: () => void wake.end(),
    });
    const wake = createWakeFlow({ talk, routing, dictation, isKeyHeld: () => keys.isHeld() });
    const keys = createTalkKeys({ talk, shortcut, routing, wake, dictation });
    return { routing, wake, keys };
  });

  const deliver = useRef(routing.deliver);
  const voiceTools = useVoiceTools(deliver, said);
  const conversation = useTolvoVoiceConversation(
    useMemo(() => routeTools(voiceTools, routing), [voiceTools, routing]),
    {
      onUserPartial: routing.hearPartial,
      onUserFinal: routing.hear,
      onAssistantStart: routing.answerStarts,
      onConnectionEnds: routing.connectionEnds,
      onRecovered(line) {
        // Raised again because the panel may have closed before the connection was lost, and the
        // line about it would go unread.
        routing.isPanelUp.set(true);
        // In a chat the panel with the lines is closed.
        if (chatSpeaker.inbox()) notify(line);
      },
    },
    equipment,
  );
  // Without a dependency list this runs after every render. It stands before the other effects
  // because React runs them in order, and those below reach the conversation through
  // `talk.current`.
  useEffect(() => {
    talk.current = conversation;
  });

  const { state, live, toolsRunning, isOwed } = conversation;
  const isReading = chatSpeaker.useSpeaking();
  const isWakeWordOn = useWakeWordEnabled();
  const isHolding = routing.isHolding.use();
  const isCollecting = routing.isCollecting.use();
  const wakeState = wake.state.use();
  const isStale = useLasting(state === "thinking", THINKING_MAX_MS);
  const isThinking = state === "thinking" && !isStale;
  // While words are being collected for a chat nothing counts as busy, whatever the assistant
  // does. Thinking counts only until it is stale, so an answer that never comes can't keep the
  // wake exchange busy for good.
  const isBusy = !isCollecting && (toolsRunning > 0 || state === "speaking" || isThinking || isReading);
  // Narrower than `isBusy`: only audible speech matters for telling the assistant's own voice from
  // the user's, and thinking or a running tool makes no sound.
  const isSpeaking = state === "speaking" || isReading;
  useEffect(() => wake.setBusy(isBusy), [wake, isBusy]);
  useEffect(() => routing.noteSpeaking(isSpeaking), [routing, isSpeaking]);

  useEffect(() => {
    setVoiceLive(live);
    if (!live) return;
    // Runs when the conversation ends and when the hook unmounts. `wake.end` comes first, so that
    // no pause or speech of the exchange reaches the routing after `leave` has put the remaining
    // words into the message box and reset it.
    return () => {
      setVoiceLive(false);
      setWakeWordEnabled(false);
      wake.end();
      routing.leave();
    };
  }, [live, wake, routing]);
  // Without a conversation nothing listens, and the button must not go on saying so.
  const hasFailed = conversation.passError !== undefined || state === "error";
  useEffect(() => {
    if (hasFailed) setWakeWordEnabled(false);
  }, [hasFailed]);
  useEffect(() => {
    if (!live || !isWakeWordOn) return;
    setWakeListening(true);
    // `leave` rather than `end`: an utterance under way is also released in the routing, so its
    // words still settle instead of staying on hold.
    return () => {
      setWakeListening(false);
      wake.leave();
    };
  }, [live, isWakeWordOn, wake]);
  // A key pressed before there was a conversation waits for this to turn true; `connected` then
  // begins its turn if the key is still held.
  const isConnected = live && state !== "connecting";
  useEffect(() => {
    if (isConnected) keys.connected();
  }, [isConnected, keys]);

  useEffect(() => {
    // A silenced answer leaves the panel as it is, since its words are meant to go unseen.
    if (state === "speaking" && !squelched()) routing.isPanelUp.set(true);
  }, [state, routing]);
  const isResting = state === "listening" || state === "idle";
  const isIdle = !isHolding && wakeState === "off" && toolsRunning === 0 && isResting;
  const isPanelUp = routing.isPanelUp.use();
  useEffect(() => {
    // An interval instead of a single timeout, because a tick that finds an answer still owed does
    // nothing and the next one asks again. If the answer is owed at 3 seconds and no longer at 6,
    // the panel closes at 6. Leaving the idle state stops the count, and it starts anew
    // afterwards.
    if (!isIdle || !isPanelUp) return;
    // A question that the gateway has not taken up yet changes no state, and its user still waits.
    const timer = setInterval(() => !isOwed() && routing.isPanelUp.set(false), PANEL_LINGER_MS);
    return () => clearInterval(timer);
  }, [isIdle, isPanelUp, isOwed, routing]);

  useEffect(() => {
    // The wake switch and the conversation go together: switching off also stops the conversation,
    // while switching on starts one only if none is live.
    const toggle = () => {
      const isOn = !wakeWordEnabled();
      setWakeWordEnabled(isOn);
      if (!isOn) void talk.current?.stop();
      else if (!talk.current?.live) void talk.current?.start();
    };
    const closeAsk = () => {
      wake.leaveWithAsk();
      if (voiceConfirmOpen()) return;
      // What closed it may be the page that was asked for, and the answer that comes with it has to be readable.
      const isAnswering = talk.current?.state === "speaking" && !squelched();
      if (!isAnswering) routing.isPanelUp.set(false);
    };
    const endOnEscape = (press: KeyboardEvent) => {
      if (press.key !== "Escape" || !talk.current?.live) return;
      // With the wake phrase on, Escape ends only the exchange; the conversation stays live and
      // goes on listening for the phrase.
      if (wakeWordEnabled()) return wake.leave();
      // A conversation that rests unseen must not swallow the key that closes a dialog.
      if (routing.isPanelUp.get() || talk.current.state !== "listening") {
        press.preventDefault();
        // This listener sits on the window in the capture phase, so stopping here keeps the key
        // from the page and from the listeners added to the window after it.
        press.stopImmediatePropagation();
      }
      void talk.current.stop();
    };
    const listening = new AbortController();
    const { signal } = listening;
    window.addEventListener(VOICE_CONVERSATION_EVENT, toggle, { signal });
    window.addEventListener(ASK_CLOSED_EVENT, closeAsk, { signal });
    window.addEventListener("keydown", endOnEscape, { signal, capture: true });
    // Capturing lets the shortcut act before the focused field sees the key, so that
    // `preventDefault` comes in time to stop a paste.
    window.addEventListener("keydown", keys.down, { signal, capture: true });
    window.addEventListener("keyup", keys.up, { signal, capture: true });
    // When the window loses focus, the key-up may go to another window. Without this the key would
    // count as held and the microphone would stay open.
    window.addEventListener("blur", keys.letGo, { signal });
    const stopWaking = api.voice.wake.onWake(wake.wake);
    return () => {
      listening.abort();
      stopWaking();
      keys.letGo();
      wake.end();
      // Needed besides `letGo`, which returns early when no key is held or when the press was
      // dictating into a field.
      setMicHeld(false);
      setWakeWordEnabled(false);
    };
  }, [keys, wake, routing]);

  // `isHot` tells that words are being taken right now: during a held turn, or when the wake
  // exchange is armed and the assistant isn't busy.
  return {
    conversation,
    isWakeWordOn,
    isStale,
    isHot: isHolding || (wakeState === "armed" && !isBusy),
    isPanelUp,
    hidden: routing.hidden.use(),
  };
}

function useNewNote() {
  const { navigate } = usePlatform();
  const { matterId, section, chatId } = readScreen(useLocation());
  // The routing is built once, but the open matter changes with the address. `useLatest` lets it
  // reach the function of the newest render, and the string returned is the line that gets shown
  // and spoken.
  return useLatest((text: string): string => {
    if (!matterId) return "Open a matter first, then say new note.";
    requestNewNote(matterId, text);
    // Navigates only when the related section isn't already on screen by itself; a chat open
    // within it also has to give way.
    if (section !== "related" || chatId) navigate(matterAddress(matterId, { section: "related" }));
    return text ? "It's in a new note. Press Save when it's right." : "New note's open. Go ahead.";
  });
}

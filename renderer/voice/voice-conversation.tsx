import { useEffect, useMemo, useState } from "react";
import { useLocation } from "react-router";
import { useFeedbackFormOpen } from "../chat/feedback/feedback-store";
import { overlayStack, PlainButton } from "../kit";
import { useVoiceConfirmOpen } from "./confirmation/pending";
import { useVoiceControl } from "./control/use-voice-control";
import { useEditingField } from "./dictation/target";
import { FloatingPanel } from "./panel/floating-panel";
import { holdToTalk, shownLines, stateLabel, troubleText, waitingText } from "./panel/panel-words";
import { publishVoiceBar, useBarHosted, type VoiceBarView } from "./panel/voice-bar";
import { chatSpeaker } from "./reading/chat-speaker";
import { useVoiceShortcut } from "./talk-shortcut";
import { vlog } from "./voice-log";
import { squelched } from "./voice-switches";
import { setWakeWordEnabled } from "./wake-switch";

const PASS_ERROR_MS = 4000;
const WAKE_PROBLEM_MS = 6000;
const WAKE_PROBLEM = '"Hey Tolvo" stopped working. Hold the shortcut to talk.';

/** For whoever may talk with Tolvo: `VoiceHost` sees to that. */
export function VoiceConversation() {
  const { conversation, isWakeWordOn, isStale, isHot, isPanelUp, hidden } = useVoiceControl();
  const { live, state, lines, stop } = conversation;
  const shortcut = useVoiceShortcut().label;
  const inbox = chatSpeaker.useInbox();
  const isInChat = useEditingField() || inbox !== undefined;
  const isAsked = [useVoiceConfirmOpen(), useFeedbackFormOpen()].includes(true);
  const isHosted = useBarHosted();
  const problem = useProblem(conversation, isHot);
  const waiting = waitingText(shortcut, isWakeWordOn);
  const isToolRunning = conversation.toolsRunning > 0;
  const label = problem ? "Voice" : stateLabel({ state, isHot, isToolRunning, isStale, waiting });

  useEffect(() => vlog("state", { state }), [state]);
  useEffect(() => {
    inbox?.setVoice(isHot ? "hearing" : live ? "ready" : "off", `${holdToTalk(shortcut)}, and speak.`, label);
  }, [inbox, isHot, live, shortcut, label]);
  useEffect(() => () => inbox?.setVoice("off"), [inbox]);

  const shown = useMemo(() => shownLines(lines, hidden), [lines, hidden]);
  const isShown = live || problem !== undefined;
  const isOpen = isPanelUp || problem !== undefined;
  const view = useMemo<VoiceBarView>(
    () => ({ label, hot: isHot, lines: shown, open: isOpen, problem, inChat: isInChat }),
    [label, isHot, shown, isOpen, problem, isInChat],
  );
  useEffect(() => publishVoiceBar(isShown ? view : undefined), [isShown, view]);
  useEffect(() => () => publishVoiceBar(undefined), []);

  // In a chat the header's panel is closed, and an answer from the application would only be heard.
  const isHeardOnly = isInChat && state === "speaking" && !squelched();
  const isFloating =
    isAsked || isHeardOnly || ((!isHosted || isCovered()) && isOpen && (!isInChat || problem !== undefined));
  if (!isShown || !isFloating) return null;
  return (
    <FloatingPanel view={view} waiting={waiting}>
      {live && (
        <PlainButton size="sm" onClick={stop}>
          {isWakeWordOn ? "Stop listening" : "End conversation"}
        </PlainButton>
      )}
    </FloatingPanel>
  );
}

/** Behind a dialog nobody can read what a header shows. */
const isCovered = (): boolean => overlayStack.surfaces().some(({ covers }) => covers);

type Conversation = ReturnType<typeof useVoiceControl>["conversation"];

/** Why there is no conversation. It goes with the next start, and when the user turns to something else. */
function useProblem({ passError, clearPassError, state, error }: Conversation, isHot: boolean) {
  const [hasWakeFailed, setHasWakeFailed] = useState(false);
  useEffect(
    () =>
      api.voice.wake.onUnavailable(() => {
        setWakeWordEnabled(false);
        setHasWakeFailed(true);
      }),
    [],
  );
  // Whoever talks with the key instead wants to see what is said.
  if (isHot && hasWakeFailed) setHasWakeFailed(false);
  useEffect(() => {
    if (!hasWakeFailed) return;
    const timer = setTimeout(setHasWakeFailed, WAKE_PROBLEM_MS, false);
    return () => clearTimeout(timer);
  }, [hasWakeFailed]);
  useEffect(() => {
    if (!passError) return;
    const timer = setTimeout(clearPassError, PASS_ERROR_MS);
    return () => clearTimeout(timer);
  }, [passError, clearPassError]);

  const { pathname } = useLocation();
  const [failedAt, setFailedAt] = useState<string>();
  if (state !== "error" && failedAt !== undefined) setFailedAt(undefined);
  if (state === "error" && failedAt === undefined) setFailedAt(pathname);
  if (passError) return passError.message;
  if (state === "error" && (failedAt ?? pathname) === pathname) return troubleText(error);
  return hasWakeFailed ? WAKE_PROBLEM : undefined;
}

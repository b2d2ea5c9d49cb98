/** When the voice panel shows and what stands in it; a chat or a header may show the conversation instead. */
import { useEffect, useMemo } from "react";
import { useFeedbackFormOpen } from "../chat/feedback/feedback-store";
import { overlayStack, PlainButton } from "../kit";
import { squelched } from "./audio/when-silenced";
import { useVoiceConfirmOpen } from "./confirmation/pending";
import { useVoiceControl } from "./control/use-voice-control";
import { useEditingField } from "./dictation/target";
import { FloatingPanel } from "./panel/floating-panel";
import { holdToTalk, shownLines, stateLabel, waitingText } from "./panel/panel-words";
import { useProblem } from "./panel/use-problem";
import { publishVoiceBar, useBarHosted, type VoiceBarView } from "./panel/voice-bar";
import { chatSpeaker } from "./reading/read-aloud";
import { useVoiceShortcut } from "./talk-shortcut";
import { vlog } from "./voice-log";

/** For whoever may talk with Tolvo: `VoiceHost` sees to that. */
export function VoiceConversation() {
  const { conversation, isWakeWordOn, isStale, isHot, isPanelUp, hidden } = useVoiceControl();
  const { live, state, lines, stop } = conversation;
  const shortcut = useVoiceShortcut().label;
  const inbox = chatSpeaker.useInbox();
  const isInChat = useEditingField() || inbox !== undefined;
  // Both hooks stand in an array because they must run on each render; with `||` the second would
  // be skipped whenever the first is true.
  const isAsked = [useVoiceConfirmOpen(), useFeedbackFormOpen()].includes(true);
  const isHosted = useBarHosted();
  const problem = useProblem(conversation, isHot);
  const waiting = waitingText(shortcut, isWakeWordOn);
  const isToolRunning = conversation.toolsRunning > 0;
  // A problem has its own place in the view, so the label stays neutral beside it.
  const label = problem ? "Voice" : stateLabel({ state, isHot, isToolRunning, isStale, waiting });

  useEffect(() => vlog("state", { state }), [state]);
  useEffect(() => {
    inbox?.setVoice(isHot ? "hearing" : live ? "ready" : "off", `${holdToTalk(shortcut)}, and speak.`, label);
  }, [inbox, isHot, live, shortcut, label]);
  // Tells an inbox that it is left, or that the conversation is gone. Kept apart from the effect
  // above, whose cleanup would also switch the voice off at each change of label.
  useEffect(() => () => inbox?.setVoice("off"), [inbox]);

  const shown = useMemo(() => shownLines(lines, hidden), [lines, hidden]);
  const isShown = live || problem !== undefined;
  const isOpen = isPanelUp || problem !== undefined;
  // Memoized so that the bar is published anew only when something in it has changed.
  const view = useMemo<VoiceBarView>(
    () => ({ label, hot: isHot, lines: shown, open: isOpen, problem, inChat: isInChat }),
    [label, isHot, shown, isOpen, problem, isInChat],
  );
  useEffect(() => publishVoiceBar(isShown ? view : undefined), [isShown, view]);
  // Clears the bar when this component goes; otherwise a header could go on showing the last view.
  useEffect(() => () => publishVoiceBar(undefined), []);

  // In a chat the header's panel is closed, and an answer from the application would only be heard.
  const isHeardOnly = isInChat && state === "speaking" && !squelched();
  // A question, an open form or an answer that would only be heard brings up the panel by itself.
  // Otherwise it must be open, with no header showing it or a dialog in front, and inside a chat
  // it needs a problem as well.
  const isFloating =
    isAsked || isHeardOnly || ((!isHosted || isCovered()) && isOpen && (!isInChat || problem !== undefined));
  // Comes after the hooks, so the inbox and the bar are kept up to date even while no panel
  // floats. An open form alone shows nothing without a conversation or a problem.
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

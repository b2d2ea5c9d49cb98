/**
 * The spoken conversation as a panel that opens out of the page's header. It lies over the page, so that whatever is
 * under the pointer stays there, and below the page's name and tabs, which say where the user is.
 */
import { useEffect, useRef, useState } from "react";
import { ToolbarIconButton } from "../../kit";
import { useVoiceShortcut } from "../talk-shortcut";
import { setVoiceMuted, useVoiceMuted } from "../voice-switches";
import { holdToTalk } from "./panel-words";
import { SpeakerGlyph } from "./speaker-glyph";
import { CloseProblem, TalkLabel, TalkLines } from "./talk-lines";
import { useElementHeight } from "./use-element-height";
import { useVoiceBar, type VoiceBarView } from "./voice-bar";

/**
 * Has to agree with the 240ms in `MORPH`: a shorter time would take the panel away in the middle
 * of its fade. The class is written out there because Tailwind finds class names by reading the
 * source text.
 */
const MORPH_MS = 240;
const BAR_PX = 44;

export function HeaderAsk() {
  const view = useVoiceBar();
  const { label } = useVoiceShortcut();
  // A view that is closed, or whose words show in the chat, counts as no view at all, so the panel
  // closes for either reason.
  const { phase, shown } = usePhase(view?.open && !view.inChat ? view : undefined);
  return shown && <Panel isOpen={phase === "open"} view={shown} waiting={holdToTalk(label)} />;
}

/**
 * Goes from search through opening, open and closing back to search. A view that returns during
 * closing leads to opening again, and one that goes during opening leads to closing.
 */
type Phase = "search" | "opening" | "open" | "closing";

/** The last view stays on show while the panel closes. */
function usePhase(view: VoiceBarView | undefined): { phase: Phase; shown: VoiceBarView | undefined } {
  const isGiven = view !== undefined;
  // A view that is there at the first render starts as open, so changing pages in the middle of a
  // conversation plays no opening.
  const [phase, setPhase] = useState<Phase>(isGiven ? "open" : "search");
  const [shown, setShown] = useState(view);
  // State is set while rendering, so React renders again before it draws the children. Each of
  // these conditions turns false once its state is set, which is what ends the repetition.
  if (view && view !== shown) setShown(view);
  if (isGiven && (phase === "search" || phase === "closing")) setPhase("opening");
  if (!isGiven && (phase === "opening" || phase === "open")) setPhase("closing");
  useEffect(() => {
    if (phase === "closing") {
      const timer = setTimeout(setPhase, MORPH_MS, "search");
      return () => clearTimeout(timer);
    }
    if (phase !== "opening") return;
    // It has to be drawn closed before it can be seen to open.
    let frame = requestAnimationFrame(() => {
      // The closed panel gets a frame of its own before the change. `frame` is assigned anew here
      // so that the cleanup cancels whichever of the two requests is still waiting.
      frame = requestAnimationFrame(() => setPhase("open"));
    });
    return () => cancelAnimationFrame(frame);
  }, [phase]);
  return { phase, shown: phase === "search" ? undefined : shown };
}

function Panel(props: { isOpen: boolean; view: VoiceBarView; waiting: string }) {
  const { isOpen, view, waiting } = props;
  const content = useRef<HTMLDivElement>(null);
  // The 2 is for the border above and below, which the content's own height leaves out. Content of
  // 60px gives 62; content of 30px gives 32 and is raised to 44.
  const height = Math.max(BAR_PX, useElementHeight(content) + 2);
  const boxPx = isOpen ? height : BAR_PX;
  const isMuted = useVoiceMuted();
  return (
    <div
      className={`below-page-head absolute right-6 z-(--z-drawer) w-[min(640px,100%-48px)] ${isOpen ? "" : "opacity-0"} ${MORPH} transition-opacity`}
    >
      <div
        role="status"
        aria-label="Talking with Tolvo"
        style={{ height: boxPx }}
        className={`relative overflow-hidden rounded-card border bg-surface shadow-sheet ${MORPH} transition-[height,border-color] ${
          view.hot ? "border-accent ring-1 ring-accent" : "border-line-strong"
        }`}
      >
        <div ref={content} className="relative px-4 pt-2.5 pb-2.5">
          <div className="flex min-h-5 pr-9">
            <TalkLabel view={view} />
          </div>
          <TalkLines view={view} waiting={waiting} className="max-h-[4lh] pr-8" />
          <div className="absolute top-1 right-1.5">
            {view.problem ? (
              <CloseProblem problem={view.problem} />
            ) : (
              <ToolbarIconButton
                label={
                  isMuted
                    ? "Tolvo answers in text only — click to hear it"
                    : "Tolvo speaks its answers — click for text only"
                }
                onClick={() => setVoiceMuted(!isMuted)}
              >
                <SpeakerGlyph on={!isMuted} />
              </ToolbarIconButton>
            )}
          </div>
        </div>
      </div>
    </div>
  );
}

const MORPH = "duration-[240ms] ease-out";

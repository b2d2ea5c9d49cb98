/*
 * Draws the enhance button and its undo from the state that usePromptEnhance hands in, and keeps
 * none itself. The two appear independently: undo depends on canUndo alone, and enhance shows a
 * spinner while a run is under way.
 */
import { SpinnerIcon, ToolbarIconButton, UndoIcon, WandIcon } from "../../kit";
import type { PromptEnhance } from "./use-prompt-enhance";

/** Sharpens the draft, and takes that back. */
export function EnhanceButtons({ enhancer }: { enhancer: PromptEnhance }) {
  const { isShown, isEnhancing, canEnhance, enhance, canUndo, undo } = enhancer;
  return (
    <>
      {isShown && (
        <ToolbarIconButton
          prominence="action"
          label={isEnhancing ? "Enhancing…" : "Enhance prompt"}
          disabled={!canEnhance}
          onClick={enhance}
        >
          {isEnhancing ? <SpinnerIcon /> : <WandIcon />}
        </ToolbarIconButton>
      )}
      {canUndo && (
        <ToolbarIconButton prominence="action" label="Undo enhancement (Esc)" onClick={undo}>
          <UndoIcon />
        </ToolbarIconButton>
      )}
    </>
  );
}

/** The buttons that every composer has. */
import { ClearIcon, SpinnerIcon, ToolbarIconButton, UndoIcon, WandIcon } from "../../kit";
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

export const ClearButton = ({ disabled, onClick }: { disabled: boolean; onClick: () => void }) => (
  <ToolbarIconButton prominence="action" label="Clear draft" disabled={disabled} onClick={onClick}>
    <ClearIcon />
  </ToolbarIconButton>
);

export const StopButton = ({ onClick }: { onClick: () => void }) => (
  <ToolbarIconButton label="Stop" onClick={onClick}>
    <span className="size-2.5 rounded-[2px] bg-danger" />
  </ToolbarIconButton>
);

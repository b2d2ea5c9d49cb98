/** The buttons of every message box: sharpen the prompt, clear the draft, stop, and “Ask Tolvo”. */
import { ClearIcon, SpinnerIcon, SteadyLabel, ToolbarIconButton, UndoIcon, useLasting, WandIcon } from "../../kit";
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

/** How long a question may be on its way before anybody is told. */
export const SLOW_SEND_MS = 800;

export function AskLabel({ isSending }: { isSending: boolean }) {
  const isSlow = useLasting(isSending, SLOW_SEND_MS);
  return <SteadyLabel show={isSlow ? "Sending…" : "Ask Tolvo"} labels={["Ask Tolvo", "Sending…"]} />;
}

/** The button “Jump to latest” under a chat that was scrolled up. It also says that Tolvo is writing or asking. */
import { ArrowDown } from "lucide-react";
import { jumpControlLabel } from "./scroll-follow";

/** It stands in a strip without height, so that it never moves the text. */
export function JumpControl(props: { isShown: boolean; isAsking: boolean; isWriting: boolean; onJump: () => void }) {
  const label = jumpControlLabel(props.isAsking, props.isWriting);
  return (
    <div className="pointer-events-none sticky bottom-0 z-(--z-sticky) flex h-0 items-end justify-center">
      <button
        type="button"
        aria-label={label ? `${label}. Jump to latest` : "Jump to latest"}
        aria-hidden={!props.isShown}
        tabIndex={props.isShown ? undefined : -1}
        data-tip="Jump to latest"
        onClick={props.onJump}
        className={`mb-3 flex h-8 items-center gap-1.5 rounded-full border border-line-strong bg-surface text-small font-medium text-soft shadow-menu transition duration-(--calm) hover:text-ink ${
          label ? "px-3" : "w-8 justify-center"
        } ${props.isShown ? "pointer-events-auto" : "translate-y-2 opacity-0"}`}
      >
        <ArrowDown aria-hidden="true" size={14} />
        {label}
      </button>
    </div>
  );
}

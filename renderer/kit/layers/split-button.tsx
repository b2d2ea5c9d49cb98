import { ChevronDown } from "lucide-react";
import { type ReactNode, useState } from "react";
import { MenuSurface } from "./menu-surface";

/** An action and its menu in one frame. */
export function SplitButton(props: {
  onClick: () => void;
  /** Glyph and words of the action; `SteadyLabel` keeps the width while it runs. */
  children: ReactNode;
  /** The name of the menu, which is also the tooltip of its half. */
  menuLabel: string;
  /** `RowMenuItem`s; each calls `close` when it is chosen. Without any, the button has one half. */
  menu?: ((close: () => void) => ReactNode) | undefined;
  disabled?: boolean;
  /** Says more of the action than its words do. */
  label?: string | undefined;
}) {
  const [isOpen, setIsOpen] = useState(false);
  const close = () => setIsOpen(false);
  const half =
    "inline-flex h-full items-center justify-center gap-1.5 text-[0.75rem] font-semibold text-ink transition-colors duration-(--fast) not-disabled:hover:bg-action not-disabled:hover:text-on-action focus-visible:-outline-offset-2 disabled:cursor-not-allowed disabled:opacity-50";
  return (
    <span className="inline-flex h-7 flex-none items-stretch overflow-clip rounded-control border border-line-strong bg-surface whitespace-nowrap">
      <button
        type="button"
        aria-label={props.label}
        disabled={props.disabled}
        onClick={props.onClick}
        className={`${half} px-2.5`}
      >
        {props.children}
      </button>
      {props.menu && (
        <button
          type="button"
          aria-label={props.menuLabel}
          aria-haspopup="menu"
          aria-expanded={isOpen}
          data-tip={props.menuLabel}
          disabled={props.disabled}
          onClick={() => setIsOpen(!isOpen)}
          className={`${half} border-l border-line px-1.5`}
        >
          <ChevronDown aria-hidden="true" className="icon size-3.5!" />
        </button>
      )}
      {isOpen && props.menu && (
        <MenuSurface aria-label={props.menuLabel} align="right" onClose={close}>
          {props.menu(close)}
        </MenuSurface>
      )}
    </span>
  );
}

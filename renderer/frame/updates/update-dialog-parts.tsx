/** What the dialogs about updates are made of. */
import { type ReactNode, useRef } from "react";
import { createPortal } from "react-dom";
import { BaseModal, useFocusTrap, useSurface } from "../../kit";
import { BrandMark } from "../../platform/brand";

/** Over every dialog but those about updates and permissions. */
const BLOCKING_LEVEL = 200;

/** A card in the middle of the window; without `onClose` it stays until the application closes it. */
export function UpdateCard(props: {
  label: string;
  title: string;
  children: ReactNode;
  /**
   * Becomes the footer of the card.
   */
  actions?: ReactNode;
  isExiting?: boolean;
  onClose?: () => void;
  closeOnBackdrop?: boolean;
}) {
  // Asks for 210, ten above `BLOCKING_LEVEL`, so a card ranks over a blocking surface when both
  // are open.
  return (
    <BaseModal
      ariaLabel={props.label}
      zIndex={210}
      isUpdaterSurface
      isExiting={props.isExiting ?? false}
      closeOnBackdrop={props.closeOnBackdrop ?? false}
      onRequestClose={props.onClose ?? (() => {})}
      bodyClassName="grid justify-items-center gap-3 px-6 pt-7 pb-6 text-center"
      footer={props.actions}
    >
      <UpdateText title={props.title}>{props.children}</UpdateText>
    </BaseModal>
  );
}

/** Covers the whole window, and nothing behind it can be reached. */
export function BlockingSurface(props: { label: string; title: string; children: ReactNode; actions?: ReactNode }) {
  // One element serves the registration as a surface, the focus trap and the drawing; its
  // `tabIndex` of -1 lets it take the focus itself when it holds no button.
  const surface = useRef<HTMLDivElement>(null);
  // The same constant sets the `zIndex` below; the two have to agree, or the order on screen would
  // differ from the registered one.
  useSurface(surface, { level: BLOCKING_LEVEL });
  useFocusTrap(surface);
  // Drawn into the body, so that no parent's clipping or stacking order can confine it.
  return createPortal(
    <div
      ref={surface}
      role="alertdialog"
      aria-modal="true"
      aria-live="assertive"
      aria-label={props.label}
      data-updater-surface=""
      tabIndex={-1}
      style={{ zIndex: BLOCKING_LEVEL }}
      className="fixed inset-0 grid place-items-center overflow-y-auto bg-canvas p-6 outline-none"
    >
      <div className="grid w-full max-w-md justify-items-center gap-3 text-center">
        <UpdateText title={props.title}>{props.children}</UpdateText>
        {props.actions && <div className="mt-3 flex flex-wrap justify-center gap-2">{props.actions}</div>}
      </div>
    </div>,
    document.body,
  );
}

/**
 * Returns a fragment and not a box, so mark, heading and children become direct items of the grid
 * around them and share its gap. Both the card and the blocking surface rely on that.
 */
function UpdateText({ title, children }: { title: string; children: ReactNode }) {
  return (
    <>
      <BrandMark theme="light" className="size-10" />
      <h2 className="text-head font-semibold text-balance">{title}</h2>
      {children}
    </>
  );
}

/**
 * Renders a paragraph, which can't contain a block such as `TravellingBar`; put those beside it,
 * not inside.
 */
export const UpdateBody = ({ children }: { children: ReactNode }) => (
  <p className="text-soft text-balance">{children}</p>
);

/** Something runs, and nobody knows how long it will take. */
export const TravellingBar = () => (
  <div aria-hidden="true" className="my-1 h-1 w-48 overflow-hidden rounded-full bg-line">
    <div className="h-full w-1/3 animate-travel rounded-full bg-action" />
  </div>
);

/**
 * Brings no title of its own, because the card or surface around it names the version being
 * installed.
 */
export const InstallingText = () => (
  <>
    <TravellingBar />
    <UpdateBody>
      Tolvo will close and reopen itself. On Windows the installer window shows progress and takes a minute or{"\u00a0"}
      two.
    </UpdateBody>
    <p className="font-semibold text-warning">Don’t reopen it yourself — that cancels the install.</p>
  </>
);

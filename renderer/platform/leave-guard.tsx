/** Asks first when somebody would leave text behind that is typed and not saved. */
import { type ReactNode, useContext, useEffect, useRef, useState } from "react";
import { UNSAFE_NavigationContext as NavigationContext, type To } from "react-router";
import { ConfirmModal, useUnsaved } from "../kit";

let askFirst: ((leave: () => void) => void) | undefined;

/** For changes of what a page shows that leave its address alone, such as its tabs. */
export const leaveThen = (leave: () => void): void => (askFirst ? askFirst(leave) : leave());

/** Stands beside the text as long as it is on screen; `on` while there is something unsaved. */
export function LeaveGuard({ on, onLeave, children }: { on: boolean; onLeave?: () => void; children: ReactNode }) {
  const { navigator } = useContext(NavigationContext);
  const [leave, setLeave] = useState<() => void>();
  /** Leaving may take several steps, such as another firm and then its first page. */
  const isAllowed = useRef(false);
  useUnsaved(on);
  useEffect(() => {
    isAllowed.current = false;
    if (!on) return;
    const ask = (go: () => void) => (isAllowed.current ? go() : setLeave(() => go));
    askFirst = ask;
    const { push } = navigator;
    navigator.push = (...call) => {
      if (pathOf(call[0]) === pathOf(window.location.hash.slice(1))) push(...call);
      else ask(() => push(...call));
    };
    const stop = holdHistory(ask);
    return () => {
      if (askFirst === ask) askFirst = undefined;
      navigator.push = push;
      stop();
    };
  }, [on, navigator]);
  return (
    <ConfirmModal
      open={leave !== undefined}
      title="Leave without saving?"
      body={children}
      confirmLabel="Leave without saving"
      cancelLabel="Keep editing"
      tone="danger"
      onConfirm={() => {
        isAllowed.current = true;
        onLeave?.();
        leave?.();
      }}
      onClose={() => setLeave(undefined)}
    />
  );
}

const pathOf = (to: To) => (typeof to === "string" ? to : (to.pathname ?? "")).split("?")[0];

let holdStep: ((event: PopStateEvent) => void) | undefined;

/** Called before the router begins to listen: the window tells its listeners in the order in which they came. */
export function watchHistory(): void {
  window.addEventListener("popstate", (event) => holdStep?.(event));
}

/** Undoes a step back or forward, and takes it again once it is allowed. */
function holdHistory(ask: (go: () => void) => void): () => void {
  const place = () => window.history.state?.idx as number | undefined;
  const here = place() ?? 0;
  let isOpen = false;
  let isReturning = false;
  const hold = (event: PopStateEvent) => {
    // A link from outside makes an entry that the router has not numbered yet.
    const steps = (place() ?? here + 1) - here;
    if (isOpen || (!steps && !isReturning)) return;
    event.stopImmediatePropagation();
    if (isReturning) {
      isReturning = false;
      return;
    }
    isReturning = true;
    window.history.go(-steps);
    ask(() => {
      isOpen = true;
      window.history.go(steps);
    });
  };
  holdStep = hold;
  return () => {
    if (holdStep === hold) holdStep = undefined;
  };
}

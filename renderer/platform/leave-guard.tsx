/** Asks first when somebody would leave text behind that is typed and not saved. */
import { type ReactNode, useContext, useEffect, useRef, useState } from "react";
import { UNSAFE_NavigationContext as NavigationContext, type Navigator, type To } from "react-router";
import { CloseQuestion, ConfirmModal, useUnsaved } from "../kit";

type Guard = {
  ask: (leave: () => void) => void;
  holdStep: (event: PopStateEvent) => void;
  isForDialog: boolean;
};

/** The last asks: it belongs to what lies on top. */
const guards: Guard[] = [];

let questions = 0;

/** Takes somebody elsewhere; false when they are first asked about unsaved text, and may stay. */
export function leavesAtOnce(leave: () => void): boolean {
  const before = questions;
  leave();
  return questions === before;
}

/** For changes of what a page shows that leave its address alone, such as its tabs. */
export function leaveThen(leave: () => void): void {
  const guard = guards.at(-1);
  if (guard) guard.ask(leave);
  else leave();
}

type LeaveGuardProps = {
  on: boolean;
  onLeave?: () => void;
  /** For a dialog, which leads on by itself once it is done; nothing else on its page can be pressed. */
  isForDialog?: boolean;
  /** False for a dialog that has a question of its own for whoever closes it. */
  isForEscape?: boolean;
  children: ReactNode;
};

/** Stands beside the text as long as it is on screen; `on` while there is something unsaved. */
export function LeaveGuard(props: LeaveGuardProps) {
  const { on, onLeave, isForDialog = false, isForEscape = true, children } = props;
  const { navigator } = useContext(NavigationContext);
  const [leave, setLeave] = useState<() => void>();
  /** Leaving may take several steps, such as another firm and then its first page. */
  const isAllowed = useRef(false);
  const dialog = useContext(CloseQuestion);
  useUnsaved(on);
  useEffect(() => {
    if (!isForEscape) return;
    dialog.ask = (close) => setLeave(() => close);
    return () => void delete dialog.ask;
  }, [dialog, isForEscape]);
  useEffect(() => {
    isAllowed.current = false;
    if (!on) return;
    const ask = (go: () => void) => {
      if (isAllowed.current) return go();
      questions++;
      setLeave(() => go);
    };
    const guard = { ask, holdStep: holdHistory(ask), isForDialog };
    guards.push(guard);
    holdLinks(navigator);
    return () => void guards.splice(guards.indexOf(guard), 1);
  }, [on, navigator, isForDialog]);
  return (
    <ConfirmModal
      open={leave !== undefined}
      title="Leave without saving?"
      body={<p>{children}</p>}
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

/** For every dialog that does not ask by itself. */
export const FormLeaveGuard = ({ on }: { on: boolean }) => (
  <LeaveGuard on={on} isForDialog>
    What you filled in here is not saved, and would be lost.
  </LeaveGuard>
);

const held = new WeakSet<Navigator>();

/** Once for good: several texts can be open on a page, and are saved in any order. */
function holdLinks(navigator: Navigator): void {
  if (held.has(navigator)) return;
  held.add(navigator);
  const { push } = navigator;
  navigator.push = (...call) => {
    let go = () => push(...call);
    if (pathOf(call[0]) !== pathOf(window.location.hash.slice(1))) {
      for (const { ask, isForDialog } of guards) {
        const next = go;
        if (!isForDialog) go = () => ask(next);
      }
    }
    go();
  };
}

const pathOf = (to: To) => (typeof to === "string" ? to : (to.pathname ?? "")).split("?")[0];

/** Called before the router begins to listen: the window tells its listeners in the order in which they came. */
export function watchHistory(): void {
  window.addEventListener("popstate", (event) => guards.at(-1)?.holdStep(event));
}

/** Undoes a step back or forward, and takes it again once it is allowed. */
function holdHistory(ask: Guard["ask"]): Guard["holdStep"] {
  // The router numbers its own steps only, and not those by a link from outside.
  const place = () => window.navigation.currentEntry?.index ?? 0;
  const here = place();
  let isOpen = false;
  let isReturning = false;
  return (event) => {
    const steps = place() - here;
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
}

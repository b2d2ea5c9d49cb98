/** A new page starts at its top, with the focus in it and its name on the window; Back returns to where one was. */
import { useEffect, useLayoutEffect, useRef } from "react";
import { useLocation, useNavigationType } from "react-router";
import { restoreFocus } from "../../kit";
import { pageOf, windowTitle } from "./window-title";

const SETTLE_MS = 350; // a page that has a field to begin with has taken the focus by then
const CONTENT_MS = 5000; // a list has its rows by then, or never gets as long as it was
const TITLE_MS = 400;

const mainOf = () => document.querySelector<HTMLElement>("#root main");
/** What moves when the page scrolls: a page with a pane beside it says which part of it that is. */
const scrollerOf = () => document.querySelector<HTMLElement>("#root main [data-page-scroll]") ?? mainOf();

export function usePageArrival(): void {
  const location = useLocation();
  const isReturn = useNavigationType() === "POP";
  const page = pageOf(location);
  const here = useRef({ key: location.key, path: location.pathname, isReturn });
  const before = useRef({ page, path: location.pathname });
  const tops = useRef(new Map<string, number>());

  useEffect(() => {
    const remember = ({ target }: Event) => {
      if (target instanceof HTMLElement && target === scrollerOf())
        tops.current.set(here.current.key, target.scrollTop);
    };
    document.addEventListener("scroll", remember, true);
    return () => document.removeEventListener("scroll", remember, true);
  }, []);

  useLayoutEffect(() => {
    here.current = { key: location.key, path: location.pathname, isReturn };
  });
  useLayoutEffect(() => {
    const { key, path, isReturn } = here.current;
    const last = before.current;
    before.current = { page, path };
    if (last.page === page) return;
    const top = isReturn ? (tops.current.get(key) ?? 0) : 0;
    const main = mainOf();
    const scroller = scrollerOf();
    if (scroller) scroller.scrollTop = 0;
    const stopScrolling = top > 0 ? scrollOnceThere(top) : undefined;
    // The entry that led here would keep the focus, and the next Tab would go on through the navigation.
    const focused = document.activeElement;
    const isLeftBehind = last.path !== path && !main?.contains(focused) && focused?.closest("#root");
    if (isLeftBehind && focused instanceof HTMLElement) focused.blur();
    // A page that is still loading is waited for.
    const timer = setInterval(() => {
      if (!mainOf()) return;
      clearInterval(timer);
      focusPage();
    }, SETTLE_MS);
    return () => {
      stopScrolling?.();
      clearInterval(timer);
    };
  }, [page]);

  useEffect(() => {
    const root = document.getElementById("root");
    if (!root) return;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const name = () => {
      timer = undefined;
      const headings = Array.from(root.querySelectorAll("header h1"), (heading) => heading.textContent ?? "");
      const title = windowTitle(headings);
      if (document.title !== title) document.title = title;
    };
    name();
    // Names arrive with their records, and may be changed while they are shown.
    const observer = new MutationObserver(() => {
      timer ??= setTimeout(name, TITLE_MS);
    });
    observer.observe(root, { childList: true, characterData: true, subtree: true });
    return () => {
      observer.disconnect();
      clearTimeout(timer);
    };
  }, []);
}

function focusPage(): void {
  const main = mainOf();
  if (!main || document.activeElement !== document.body || main.closest("[inert]")) return;
  // Not a stop of its own for Tab: from here it goes to the page's first control, and the arrow keys scroll.
  main.tabIndex = -1;
  main.style.outline = "none";
  restoreFocus(main);
}

/** Scrolls there as soon as the page is long enough, unless the user moves first. */
function scrollOnceThere(top: number): () => void {
  const listeners = new AbortController();
  const observer = new MutationObserver(() => scroll());
  const stop = () => {
    observer.disconnect();
    listeners.abort();
    clearTimeout(timer);
  };
  const timer = setTimeout(stop, CONTENT_MS);
  const scroll = () => {
    const scroller = scrollerOf();
    if (!scroller || scroller.scrollHeight - scroller.clientHeight < top - 1) return;
    scroller.scrollTop = top;
    stop();
  };
  const root = document.getElementById("root");
  if (root) observer.observe(root, { childList: true, subtree: true, attributeFilter: ["style"] });
  for (const name of ["wheel", "pointerdown", "keydown"])
    window.addEventListener(name, stop, { capture: true, signal: listeners.signal });
  scroll();
  return stop;
}

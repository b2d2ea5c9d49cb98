/** A Word file laid out in the window, with the pages, headers and footers that it names itself. */
import { useEffect, useRef, useState } from "react";
import { errName, type ReportIds, reportCaught, useLatest } from "../../kit";
import { BodySkeleton } from "../loading-or-failed";
import { QUOTE_STYLE } from "../text/mark-quote";
import { type Quoted, useMarkedQuote } from "../text/use-marked-quote";

const LETTER_WIDTH_PX = 816;
const [MIN_ZOOM, MAX_ZOOM] = [0.4, 2.4];

const zoomFor = (available: number, pageWidth: number): number =>
  Math.min(MAX_ZOOM, Math.max(MIN_ZOOM, available / pageWidth));

type DocxPreviewRenderProps = Quoted & {
  /** Undefined while it is on its way, null when there is none. */
  src: string | null | undefined;
  onError?: () => void;
  reportIds?: ReportIds;
};

export function DocxPreviewRender({ src, onError, reportIds, ...quoted }: DocxPreviewRenderProps) {
  const scroller = useRef<HTMLDivElement>(null);
  const host = useRef<HTMLDivElement>(null);
  const [status, setStatus] = useState<"loading" | "ready" | "error">("loading");
  const [pageWidth, setPageWidth] = useState(LETTER_WIDTH_PX);
  const latest = useLatest({ onError, reportIds });

  useEffect(() => {
    let isStale = false;
    const fail = () => {
      setStatus("error");
      latest.current.onError?.();
    };
    setStatus("loading");
    if (src === null) return fail();
    if (!src) return;
    const load = async () => {
      const [{ layOutWord }, answer] = await Promise.all([import("./lay-out-word"), fetch(src)]);
      const { body, styles } = await layOutWord(await answer.arrayBuffer());
      if (isStale || !host.current) return;
      // A tree of its own: the file's styles and ids stay with it.
      const root = host.current.shadowRoot ?? host.current.attachShadow({ mode: "open" });
      const own = document.createElement("style");
      own.textContent = PAGE_STYLE + QUOTE_STYLE;
      root.replaceChildren(styles, own, body);
      setPageWidth(widthInPx(root.querySelector("section")));
      setStatus("ready");
    };
    load().catch((error) => {
      if (isStale) return;
      console.warn("[DocxPreviewRender]", error);
      reportCaught("docx-render", errName(error), latest.current.reportIds);
      fail();
    });
    return () => {
      isStale = true;
    };
  }, [src, latest]);

  const zoom = useZoom(scroller, pageWidth);
  useMarkedQuote(host, status === "ready", quoted);
  useOwnLinks(host);
  return (
    <div
      ref={scroller}
      role="document"
      aria-label="Pages of the document"
      // biome-ignore lint/a11y/noNoninteractiveTabindex: without a mouse it is scrolled by keys
      tabIndex={0}
      // The file's own styles reach the element that it is drawn into, and could spread that over the whole window.
      className="relative flex min-h-0 flex-1 flex-col overflow-auto -outline-offset-2 contain-content"
    >
      {status === "loading" && <BodySkeleton />}
      <div ref={host} className="tl-docx-host" style={{ zoom }} />
    </div>
  );
}

/** As the page says itself: measuring would lay out every page before the zoom does so again. */
function widthInPx(page: HTMLElement | null): number {
  const points = /^([\d.]+)pt$/.exec(page?.style.width ?? "")?.[1];
  return points ? (Number(points) * 96) / 72 : page?.offsetWidth || LETTER_WIDTH_PX;
}

/** Pages out of sight are laid out when they come near. */
const PAGE_STYLE = `
  :host { display: block; contain: layout paint; color-scheme: light; color: #000; font: 12pt serif; }
  .docx-wrapper { display: flex; flex-flow: column; align-items: center; padding: 0 !important; background: none !important; }
  .docx-wrapper > section.docx { content-visibility: auto; contain-intrinsic-height: auto 9in; margin-bottom: 18px !important; background: #fff; box-shadow: 0 2px 8px rgb(0 0 0 / 0.25); }
`;

function useZoom(scroller: React.RefObject<HTMLElement | null>, pageWidth: number): number {
  const [available, setAvailable] = useState(pageWidth);
  useEffect(() => {
    const element = scroller.current;
    if (!element) return;
    const observer = new ResizeObserver(() => element.clientWidth > 0 && setAvailable(element.clientWidth));
    observer.observe(element);
    return () => observer.disconnect();
  }, [scroller]);
  return zoomFor(available, pageWidth);
}

/** A link to a place in the document scrolls there: as an address it would lead the window away. */
function useOwnLinks(host: React.RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const element = host.current;
    if (!element) return;
    const follow = (click: MouseEvent) => {
      const link = click.composedPath().find((each): each is HTMLAnchorElement => each instanceof HTMLAnchorElement);
      const address = link?.getAttribute("href");
      if (!address) return;
      click.preventDefault();
      if (address.startsWith("#")) element.shadowRoot?.getElementById(address.slice(1))?.scrollIntoView();
      else window.open(address, "_blank", "noopener,noreferrer");
    };
    element.addEventListener("click", follow);
    return () => element.removeEventListener("click", follow);
  }, [host]);
}

/** One shared paper as a page: its toolbar, the assistant's proposals, and the sheet at its true size. */
import "../editor.css";
import type { AnyExtension, Editor, Extensions, JSONContent } from "@tiptap/core";
import type { Node } from "@tiptap/pm/model";
import { EditorContent, useEditor, useEditorState } from "@tiptap/react";
import { History } from "lucide-react";
import { type KeyboardEvent, type ReactNode, useEffect, useMemo, useRef, useState } from "react";
import type { CourtPageStyle } from "../../../shared/editor/court-page";
import { isSameValue } from "../../../shared/editor/merge";
import { docToSections, type EditorNode, type SpecSection } from "../../../shared/editor/to-sections";
import { useLatest } from "../../kit";
import { goToPaperEnd, paperEndOf } from "../blocks/paper-ends";
import { courtSheet, PX_PER_IN } from "../page/geometry";
import { CourtLineBreaks } from "../page/line-breaks";
import { CourtPagination } from "../page/pagination";
import { SUGGESTION_EVENT, type SuggestionEventDetail } from "../suggestions/accept-and-reject-buttons";
import { acceptAt, rejectAt } from "../suggestions/decide";
import { findQuoteRange, findSuggestions, type SuggestionSpan } from "../suggestions/find";
import { pinnedKey } from "../suggestions/pinned-highlight";
import { buildClientExtensions, type ExtensionOptions } from "./extensions";
import { writeFromMargin } from "./margin-click";
import { findPageBand, PageBand } from "./page-band";
import { Slate } from "./scaled-sheet";
import { SuggestionBar } from "./suggestion-bar";
import { WordBar } from "./word-bar";

/**
 * The paper as sections at one moment. The note says what led to it, and afterAccept is derived
 * from the note, so the two cannot disagree.
 */
type EditorSnapshot = {
  docId: string | undefined;
  sections: SpecSection[];
  note: "Accepted suggestions" | "Saved by hand";
  afterAccept: boolean;
};

export type QuoteHighlight = {
  quote: string;
  /**
   * Tells one request from the next. The same quote is marked again only with another value here,
   * and a new quote with the old value is passed over.
   */
  setAt: number;
  /** Which of the places that hold the words is meant, counted from 0. */
  occurrence?: number | undefined;
};

type DocumentEditorProps = {
  /**
   * The editor appears only when isLoading is false and initialContent is there. An extension of
   * null is allowed then, and the paper opens without one.
   */
  sync: { extension: AnyExtension | null; isLoading: boolean; initialContent: JSONContent | null };
  page?: CourtPageStyle;
  /** Of a paper in the firm's own style. */
  houseWidthIn?: number;
  editable?: boolean;
  docId?: string;
  headerText?: string;
  footerText?: string;
  onEditorReady?: (editor: Editor) => void;
  /** A passage that the assistant points at; a new time asks for it again. */
  assistantHighlight?: QuoteHighlight;
  /** Whether the passage stands in the paper: an invented quotation must not pass in silence. */
  onQuoteSought?: (isFound: boolean) => void;
  labels?: {
    loading?: string;
    noDocument?: string;
    /**
     * Replaces the whole warning, and gets the pages counted here first and those of the filed
     * document second.
     */
    pageDrift?: (shown: number, filed: number) => string;
    suggestionAuthor?: string;
  };
  className?: string;
  extensionOptions?: ExtensionOptions;
  onPages?: (pages: number) => void;
  asFiledPages?: number;
  onHighlight?: (highlight: { text: string } | null) => void;
  /**
   * Only a change counts, not the value: whatever it is at the start clears nothing.
   */
  clearHighlightSignal?: number;
  onSnapshot?: (snapshot: EditorSnapshot) => void;
  /**
   * The panel gets no saveNow when the paper is read-only or nobody takes snapshots, so it has to
   * do without one.
   */
  versionsPanel?: (panel: { close: () => void; saveNow?: () => void }) => ReactNode;
};

/**
 * Puts the extensions together and waits for the content before it draws the editor. Its key holds
 * the page style, so another style makes a new editor instead of changing the one that stands.
 */
export function DocumentEditor(props: DocumentEditorProps) {
  const { sync, page, extensionOptions, labels = {}, asFiledPages } = props;
  // Undefined until the pagination has counted, which keeps the warning away while the paper
  // opens.
  const [pages, setPages] = useState<number>();
  const onPages = useLatest((count: number) => {
    setPages(count);
    props.onPages?.(count);
  });
  const { extension, isLoading } = sync;
  // Undefined as long as the shared extension may still come, since an editor made without it
  // would have to be built again.
  const extensions = useMemo(() => {
    if (!extension && isLoading) return undefined;
    // A paper without a page style gets neither pagination nor court line breaks, so the defaults
    // here matter only for the types. A footer title of mere blanks counts as none.
    const { pageNumbers = null, footerTitle } = page ?? {};
    const court = [
      CourtPagination.configure({
        page: page ?? null,
        pageNumbers,
        footerTitle: footerTitle?.trim() || null,
        // Looked up when the count comes, so that a new callback from the caller does not rebuild
        // the extensions.
        onPages: (count) => onPages.current(count),
      }),
      CourtLineBreaks,
    ];
    return [
      ...buildClientExtensions(extensionOptions, page),
      ...(page ? court : []),
      ...(extension ? [extension] : []),
    ];
  }, [extension, isLoading, page, extensionOptions, onPages]);

  // Both returns stand below the hooks, which React needs to run in the same order at each
  // drawing.
  if (!extensions || isLoading) return <Message>{labels.loading ?? "Opening the document…"}</Message>;
  if (!sync.initialContent) return <Message>{labels.noDocument ?? "This document has no live copy yet."}</Message>;
  // Warns only about a court page with both counts known: 11 shown against 12 filed is a drift, 11
  // against nothing is not.
  const hasDrift = page && asFiledPages !== undefined && pages !== undefined && pages !== asFiledPages;
  return (
    <>
      {hasDrift && (
        <p role="alert" className="tde-page-drift">
          {labels.pageDrift?.(pages, asFiledPages) ??
            `This page shows ${pages} pages, but the filed document has ${asFiledPages}. The filed version is final.`}
        </p>
      )}
      <SyncedEditor
        key={page ? JSON.stringify(page) : "plain"}
        {...props}
        extensions={extensions}
        content={sync.initialContent}
      />
    </>
  );
}

const Message = ({ children }: { children: string }) => (
  <p role="status" className="tde-editor m-auto p-8 text-muted">
    {children}
  </p>
);

type SyncedProps = DocumentEditorProps & { extensions: Extensions; content: JSONContent };

/**
 * Owns the editor. On the first drawing there is none yet, so the frame stays empty and its hooks
 * run only once the editor exists.
 */
function SyncedEditor(props: SyncedProps) {
  const { extensions, content, editable = true, onEditorReady } = props;
  const editor = useEditor({
    extensions,
    content,
    editable,
    // Its views need a page that stands.
    immediatelyRender: false,
    editorProps: { attributes: { role: "textbox", "aria-multiline": "true", "aria-label": "Text of the paper" } },
    // Runs once for each editor made, so again after a new page style, when the caller must let go
    // of the old one.
    onCreate: ({ editor: created }) => onEditorReady?.(created),
  });
  useEffect(() => {
    // The false keeps the editor from reporting an update, for the text has not changed.
    if (editor && editor.isEditable !== editable) editor.setEditable(editable, false);
  }, [editor, editable]);
  return (
    <div className={`tde-editor-frame ${props.className ?? ""}`}>{editor && <Frame {...props} editor={editor} />}</div>
  );
}

/**
 * Keyed by the document node, which ProseMirror never changes in place: each edit brings a new
 * key, and entries of old documents can be collected with them.
 */
const found = new WeakMap<Node, SuggestionSpan[]>();

/** Looked for once in each state of the text, and drawn only when they have changed. */
function suggestionsOf({ editor: { state } }: { editor: Editor }): SuggestionSpan[] {
  // An empty list is remembered too, because only a missing entry leads to a new search.
  const suggestions = found.get(state.doc) ?? findSuggestions(state.doc);
  found.set(state.doc, suggestions);
  return suggestions;
}

/**
 * Draws the bars, the sheet and the versions around the editor, and hears the mouse, the keys and
 * the proposal buttons from one element that surrounds them all.
 */
function Frame({ editor, ...props }: SyncedProps & { editor: Editor }) {
  const {
    page,
    houseWidthIn = 8.5,
    editable = true,
    headerText,
    footerText,
    labels,
    versionsPanel,
    onSnapshot,
    docId,
  } = props;
  const frame = useRef<HTMLDivElement>(null);
  const [versionsOpen, setVersionsOpen] = useState(false);
  const suggestions = useEditorState({ editor, selector: suggestionsOf, equalityFn: isSameValue });
  // Undefined for a paper in the house style, which then takes its width from houseWidthIn and may
  // show the header and footer bands.
  const sheet = useMemo(() => page && courtSheet(page), [page]);
  useSuggestionEvents(frame, editor);
  const pin = usePinning(editor, props);
  // Reads the text when it is called, so after accepting all proposals it holds the paper as it is
  // then.
  const snapshot = (note: EditorSnapshot["note"]) =>
    onSnapshot?.({
      docId,
      sections: docToSections(editor.getJSON() as EditorNode),
      note,
      afterAccept: note === "Accepted suggestions",
    });
  // Without a panel there is no toggle, and a read-only paper then shows no History button.
  const toggle = versionsPanel && (() => setVersionsOpen(!versionsOpen));
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it hears of selections made in the paper
    <div
      ref={frame}
      className="flex min-h-0 flex-1 flex-col"
      onMouseUp={(event) => {
        writeFromMargin(editor.view, event);
        // Reads the selection, so it has to come after the margin click has had its turn.
        pin();
      }}
      onKeyDown={(event) => {
        const end = paperEndOf(event);
        const { view } = editor;
        // From a field of a block nothing can be selected around it.
        const isInPaper = event.shiftKey ? event.target === view.dom : view.dom.contains(event.target as Element);
        // Other keys, a read-only paper and keys from outside the text are left to the browser.
        // With Shift the event must come from the paper itself, without it a field inside is
        // enough.
        if (!end || !editable || !isInPaper) return;
        event.preventDefault();
        goToPaperEnd(view, end, event.shiftKey);
      }}
      // Not with each arrow: drawing the mark would take back the step that the browser has just made.
      onKeyUp={(event: KeyboardEvent) => event.key === "Shift" && setTimeout(pin, SELECTED_MS)}
    >
      {suggestions.length > 0 && (
        <SuggestionBar
          editor={editor}
          suggestions={suggestions}
          author={labels?.suggestionAuthor ?? "Tolvo"}
          onAcceptedAll={() => snapshot("Accepted suggestions")}
        />
      )}
      <div className="flex min-h-10 flex-none items-center border-b border-line bg-surface">
        {editable && <WordBar editor={editor} versionsOpen={versionsOpen} onToggleVersions={toggle} />}
        {!editable && toggle && (
          <button
            type="button"
            title="History"
            aria-label="History"
            className="tde-bar-button ml-auto"
            onClick={toggle}
          >
            <History />
          </button>
        )}
      </div>
      <div className="flex min-h-0 flex-1">
        <Slate widthPx={sheet?.widthPx ?? houseWidthIn * PX_PER_IN}>
          <div
            className="tde-sheet"
            data-tight={(page?.lineSpacing ?? 1) < ROOMY_LINES || undefined}
            {...(sheet && { "data-court": "", style: { ...sheet.style, paddingBottom: 0 } })}
          >
            {sheet && <style>{sheet.css}</style>}
            {!page && headerText && <PageBand kind="header" text={headerText} />}
            <EditorContent editor={editor} className="tde-editor" />
            {!page && footerText && <PageBand kind="footer" text={footerText} />}
          </div>
        </Slate>
        {versionsPanel && (
          <div
            aria-hidden={!versionsOpen}
            className="overflow-hidden transition-[width] duration-300"
            style={{ width: versionsOpen ? 256 : 0 }}
          >
            {versionsPanel({
              // The panel stays mounted at width 0 when it is closed, so what it holds is not
              // lost.
              close: () => setVersionsOpen(false),
              ...(editable && onSnapshot && { saveNow: () => snapshot("Saved by hand") }),
            })}
          </div>
        )}
      </div>
    </div>
  );
}

/** After the last step, too, the browser takes a moment to tell of the selection. */
const SELECTED_MS = 50;

/** From this line spacing on there is room above a word for the buttons of a proposal. */
const ROOMY_LINES = 1.5;
/**
 * The buttons stand inside the paper and tell of a click by an event that reaches the frame. It is
 * decided here, where the editor is known.
 */
function useSuggestionEvents(frame: React.RefObject<HTMLDivElement | null>, editor: Editor): void {
  useEffect(() => {
    const element = frame.current;
    const decide = (event: Event) => {
      const { detail } = event as CustomEvent<SuggestionEventDetail | null>;
      if (!detail || !editor.isEditable) return;
      // The proposal reaches as far as the node at its place: at 12 with five letters the range is
      // 12 to 17. If no node is there any more, the range is empty.
      const end = detail.pos + (editor.state.doc.nodeAt(detail.pos)?.nodeSize ?? 0);
      (detail.fn === "accept" ? acceptAt : rejectAt)(editor, detail.pos, end);
    };
    element?.addEventListener(SUGGESTION_EVENT, decide);
    return () => element?.removeEventListener(SUGGESTION_EVENT, decide);
  }, [frame, editor]);
}

/**
 * Inside a paragraph there is no DOM node for the exact place, so the text node around it is found
 * and its parent taken, as text cannot be scrolled to.
 */
function elementAt({ view }: Editor, position: number): Element | null {
  // A court block is one place in the text. What holds that place is the whole paper, whose middle shows other words.
  const block = view.nodeDOM(position);
  if (block instanceof Element) return block;
  const { node } = view.domAtPos(position);
  return node instanceof Element ? node : node.parentElement;
}

/**
 * Counted from the last change of size, not from the start: changes at 0, 300 and 700 ms keep the
 * scrolling alive until 1200 ms.
 */
const AT_REST_MS = 500;

/**
 * Scrolls to a part of the paper. One that is only being opened still changes its scale and pages, and bars come above
 * it: until it rests, or the user goes elsewhere, the way is taken anew.
 */
function leadTo(element: Element): () => void {
  // One signal takes off all three listeners below.
  const listeners = new AbortController();
  let timer: ReturnType<typeof setTimeout> | undefined;
  // An observer also reports once when it begins to observe, so the first scroll comes even if
  // nothing changes its size.
  const observer = new ResizeObserver(() => {
    clearTimeout(timer);
    timer = setTimeout(stop, AT_REST_MS);
    element.scrollIntoView({ block: "center", behavior: "smooth" });
  });
  // May run several times, by the timer, by the user and by the effect that is cleaned up; a
  // second run changes nothing.
  const stop = () => {
    clearTimeout(timer);
    observer.disconnect();
    listeners.abort();
  };
  // Heard in the capture phase, so that a handler further in that stops the event cannot hide that
  // the user has taken over.
  for (const name of ["pointerdown", "wheel", "keydown"])
    document.addEventListener(name, stop, { capture: true, passive: true, signal: listeners.signal });
  // Without these wrappers around it the element itself is observed, so it is still scrolled to.
  for (const part of [".tde-sheet-wrap", ".tde-slate"]) observer.observe(element.closest(part) ?? element);
  return stop;
}

/** Marks what the user selects, and what the assistant points at. */
function usePinning(editor: Editor, props: SyncedProps) {
  const { assistantHighlight, clearHighlightSignal = 0, onHighlight } = props;
  const onSought = useLatest(props.onQuoteSought);
  // One way for all marks: null takes the mark away, a range sets it and reports its words with a
  // blank between blocks. The second argument keeps onHighlight from being called.
  const set = useLatest((range: { from: number; to: number; words?: string } | null, isToldToNobody = false) => {
    editor.commands.setPinnedHighlight(range);
    const text = range && editor.state.doc.textBetween(range.from, range.to, " ");
    if (!isToldToNobody) onHighlight?.(text === null ? null : { text });
  });
  const { quote, setAt, occurrence } = assistantHighlight ?? {};
  // Remembers the last request, so that a new run of the effect for another reason does not take
  // the reader back to an old passage.
  const handled = useRef<number>(undefined);
  useEffect(() => {
    if (quote === undefined || setAt === undefined || handled.current === setAt) return;
    handled.current = setAt;
    // If the words stand there, but not as often as occurrence asks, the first search fails and
    // the second does without the count.
    const range = findQuoteRange(editor.state.doc, quote, occurrence) ?? findQuoteRange(editor.state.doc, quote);
    // A quote that is not in the text may still be in the header or footer, which gets no mark but
    // is scrolled to.
    const band = range ? undefined : findPageBand(editor.view.dom, quote);
    // Fewer than 3 characters count as found, so a quote like “a” never raises the alarm about an
    // invented passage.
    onSought.current?.(range !== undefined || band !== undefined || quote.trim().length < 3);
    if (range) set.current({ ...range, words: quote });
    const element = range ? elementAt(editor, range.from) : band;
    // Returning the stop lets React end the old scrolling before a new quote begins its own, or
    // when the editor goes.
    return element ? leadTo(element) : undefined;
  }, [editor, quote, setAt, occurrence, set, onSought]);
  const cleared = useRef(clearHighlightSignal);
  useEffect(() => {
    if (cleared.current === clearHighlightSignal) return;
    cleared.current = clearHighlightSignal;
    // The wish to clear came from the caller, so it is not reported back.
    if (pinnedKey.getState(editor.state)) set.current(null, true);
  }, [editor, clearHighlightSignal, set]);
  return () => {
    // The call after Shift comes with a delay, and the editor may be gone by then.
    if (editor.isDestroyed) return;
    const { empty, from, to } = editor.state.selection;
    // A selection replaces whatever was marked, also the assistant's passage. A mere caret takes a
    // mark away and reports null, but only if there was one.
    if (!empty) set.current({ from, to });
    else if (pinnedKey.getState(editor.state)) set.current(null);
  };
}

/**
 * What every court block is drawn with: lines as high as the court wants them, gaps between pages, and the tools beside
 * it.
 */
import type { Editor } from "@tiptap/core";
import type { Decoration } from "@tiptap/pm/view";
import { type CSSProperties, type ReactNode, useLayoutEffect, useRef } from "react";
import type { CourtPageStyle, LineKind } from "../../../shared/editor/court-page";
import type { BlockEdit } from "./block-edit";
import { fieldClicks } from "./field-steps";

export const line = (kind: LineKind | "body"): CSSProperties => ({ lineHeight: `var(--tde-line-${kind}, 1.2)` });

export const pageOf = (editor: Editor): CourtPageStyle | null => editor.storage.courtPage?.page ?? null;

/** Marks a line that the pagination measures by itself; lines of one chain stay on one page where they fit. */
export const lineMark = (chain = 0) => ({ "data-tde-line": "", "data-tde-chain": chain });

export const Line = ({ style, chain, children }: { style?: CSSProperties; chain?: number; children?: ReactNode }) => (
  <div {...(chain !== undefined && lineMark(chain))} style={{ minHeight: "1lh", whiteSpace: "pre-wrap", ...style }}>
    {children}
  </div>
);

type GapMaker = () => HTMLElement;
export const PAGE_GAP = "tdePageGap";

/** Where the pagination ends a page inside the block: by the line before which the gap stands. */
export function atomGaps(decorations: readonly Decoration[]): Map<number, GapMaker> {
  const gaps = decorations.flatMap(({ spec }): [number, GapMaker][] => {
    const gap = spec[PAGE_GAP];
    return gap ? [[gap.line, gap.render]] : [];
  });
  return new Map(gaps);
}

export function GapHost({ render }: { render: GapMaker | undefined }) {
  const host = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    if (render) host.current?.replaceChildren(render());
  });
  return render && <div ref={host} contentEditable={false} suppressContentEditableWarning />;
}

export type Tool = { label: string; icon: ReactNode; pressed?: boolean; run: () => void };

/** Stands beside the block while the pointer or the caret is in it. */
export function BlockTools({ edit, tools }: { edit: BlockEdit; tools: Tool[] }) {
  const strip = useRef<HTMLDivElement>(null);
  const isShown = edit.editable && tools.length > 0;
  useLayoutEffect(() => {
    const block = isShown && strip.current?.closest<HTMLElement>("[data-tde-block]");
    return block ? fieldClicks(block) : undefined;
  }, [isShown]);
  if (!isShown) return null;
  return (
    <div ref={strip} contentEditable={false} suppressContentEditableWarning className="tde-court-tools">
      {tools.map(({ label, icon, pressed, run }) => (
        <button
          key={label}
          type="button"
          className="tde-court-tool"
          aria-label={label}
          aria-pressed={pressed}
          data-tip={label}
          // The field that is being edited keeps its caret.
          onMouseDown={(event) => event.preventDefault()}
          onClick={run}
        >
          {icon}
        </button>
      ))}
    </div>
  );
}

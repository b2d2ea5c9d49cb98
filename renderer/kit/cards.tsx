/** Paper with a name: on a page, inside a pane, or folded. */
import { ChevronRight } from "lucide-react";
import { type ReactNode, useEffect, useId } from "react";
import { CAPS } from "./caps";
import { Collapse } from "./collapse";
import { useLatest } from "./held-values";
import { GroupHead } from "./page";
import { Paper } from "./paper";
import { useRemembered } from "./stored-choice";

/** A group's name, count and actions, with the way to the whole list, over a few of its rows. */
export const Door = (props: {
  label: ReactNode;
  count?: ReactNode;
  /** At the right of the name: what adds to the group, then what leads to all of it. */
  actions?: ReactNode;
  /** Under the rows: in words how many there are. */
  foot?: ReactNode;
  /** As high as what stands beside it. */
  fills?: boolean;
  children: ReactNode;
}) => (
  <section
    className={`grid min-w-0 grid-cols-[minmax(0,1fr)] gap-2 ${props.fills ? "h-full grid-rows-[auto_1fr]" : "content-start"}`}
  >
    <GroupHead label={props.label} count={props.count}>
      {props.actions}
    </GroupHead>
    <Paper className={props.fills ? "flex flex-col" : ""}>
      {props.children}
      {props.foot && <CardFoot>{props.foot}</CardFoot>}
    </Paper>
  </section>
);

const CardFoot = ({ children }: { children: ReactNode }) => (
  <div className="mt-auto flex min-h-10 items-center justify-between gap-3 border-t border-line px-4 text-small text-muted [&>button:last-child]:-mr-2.5 [&>button:only-child]:ml-auto">
    {children}
  </div>
);

/** Paper with a name, a caption at the right, and a way on at the foot. */
export const BandCard = (props: {
  title: ReactNode;
  caption?: ReactNode;
  foot?: ReactNode;
  className?: string;
  children?: ReactNode;
}) => (
  <Paper className={`flex flex-col ${props.className ?? ""}`}>
    <header className="flex min-h-11 flex-wrap items-center gap-x-3 px-4 py-2">
      <h2 className="min-w-0 flex-1 truncate font-semibold">{props.title}</h2>
      {props.caption && <div className={`flex-none ${CAPS}`}>{props.caption}</div>}
    </header>
    {props.children}
    {props.foot && <CardFoot>{props.foot}</CardFoot>}
  </Paper>
);

/** Work that waits, with its rows below; several share a `Paper`. */
export const WaitingBand = (props: {
  glyph: ReactNode;
  label: ReactNode;
  /** A `Waits` where the user has to decide. */
  count?: ReactNode;
  actions?: ReactNode;
  children?: ReactNode;
}) => (
  <section className="border-t border-line py-1.5">
    <div className="flex min-h-9 flex-wrap items-center gap-x-3 px-4">
      <span className="grid size-6 flex-none place-items-center text-muted">{props.glyph}</span>
      <h2 className={`min-w-0 flex-1 truncate ${CAPS}`}>
        {props.label}
        {props.count !== undefined && <> · {props.count}</>}
      </h2>
      {props.actions && <div className="flex flex-none items-center gap-1">{props.actions}</div>}
    </div>
    <div className="[&_.group\/row]:border-t-0 [&_.group\/row]:pl-13">{props.children}</div>
  </section>
);

/** Paper that folds to one telling line. With an `id` this computer remembers whether it is folded. */
export function KnowledgeSection(props: {
  id?: string;
  title: string;
  count?: ReactNode;
  /** Its content in a line, for as long as it is folded. */
  summary?: ReactNode;
  actions?: ReactNode;
  startsFolded?: boolean;
  /** Raised by an action that needs the content in view: the paper unfolds. */
  openSignal?: number;
  children: ReactNode;
}) {
  const { openSignal = 0 } = props;
  const [isOpen, setIsOpen] = useRemembered(props.id && `tolvo.knowledge.${props.id}`, !props.startsFolded);
  const open = useLatest(() => setIsOpen(true));
  useEffect(() => {
    if (openSignal !== 0) open.current();
  }, [openSignal, open]);
  const ownId = useId();
  const id = props.id ? `knowledge-${props.id}` : ownId;
  return (
    <Paper>
      <div className="relative flex min-h-12 flex-wrap items-center gap-x-2.5 gap-y-1 py-2 pr-3 pl-4">
        <ChevronRight
          aria-hidden="true"
          className={`icon icon-sm text-muted transition-transform duration-(--fast) ${isOpen ? "rotate-90" : ""}`}
        />
        <h2 className="flex-none font-semibold">
          <button
            type="button"
            aria-expanded={isOpen}
            aria-controls={id}
            title={`${isOpen ? "Fold" : "Open"} ${props.title}`}
            onClick={() => setIsOpen(!isOpen)}
            className="opens"
          >
            {props.title}
          </button>
        </h2>
        {props.count !== undefined && (
          <span className="flex-none font-mono text-stamp font-medium text-muted">{props.count}</span>
        )}
        <span className="hidden min-w-0 flex-1 truncate text-ui text-muted @2xl:block">{!isOpen && props.summary}</span>
        {props.actions && (
          <span className="relative z-1 ml-auto flex max-w-full flex-none flex-wrap items-center justify-end gap-2">
            {props.actions}
          </span>
        )}
      </div>
      <div id={id}>
        {/* What is typed in it outlives the folding. */}
        <Collapse open={isOpen} keepMounted>
          <div className="border-t border-line">{props.children}</div>
        </Collapse>
      </div>
    </Paper>
  );
}

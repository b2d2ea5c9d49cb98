/** What the assistant did between its words: one line that opens to the single steps. */
import { useQuery } from "convex/react";
import { ArrowRight, Check, ChevronRight, CircleX, FileText } from "lucide-react";
import { useState } from "react";
import { useNavigate } from "react-router";
import { api as backend } from "../../../backend/_generated/api";
import { LinkButton, Spinner } from "../../kit";
import { useSay } from "../../platform/firm";
import type { Section } from "../../platform/matter/matter-view";
import type { OpenDocument } from "../../platform/matter/open-document";
import type { StepBlock } from "../turn/turn-state";
import { summarizeSteps } from "./step-summary";

type ToolRunProps = { blocks: StepBlock[]; onOpenDocument: OpenDocument };

/**
 * A single step is drawn as it is; from two on, a line with a summary folds them. While any step
 * runs, that line counts all steps of the group, finished ones included.
 */
export function ToolRunGroup({ blocks, onOpenDocument }: ToolRunProps) {
  const isRunning = blocks.some((step) => step.status === "running");
  // Undefined until the line is pressed, and as long as it is, the group follows its steps. The
  // state is set up before the early return, because a group can grow from one step to two and
  // React needs the same hooks each time.
  const [isOpenByHand, setIsOpenByHand] = useState<boolean>();
  const [first] = blocks;
  if (blocks.length === 1 && first) {
    return (
      <div>
        <ToolCallChip block={first} onOpenDocument={onOpenDocument} />
        <WaitingPlaces steps={blocks} />
      </div>
    );
  }
  // Untouched, the list stands open while a step runs and folds when the last has ended. A press
  // wins from then on: closed by hand during the run, it stays closed. This needs ?? and not ||,
  // as false is a choice too.
  const isOpen = isOpenByHand ?? isRunning;
  return (
    <div className="text-ui text-muted">
      <button
        type="button"
        aria-expanded={isOpen}
        onClick={() => setIsOpenByHand(!isOpen)}
        className="flex max-w-full items-start gap-2 py-0.5 text-left hover:text-ink"
      >
        {!isRunning && <ToolGlyph status={outcomeOf(blocks)} />}
        <span className="min-w-0 truncate">
          {isRunning ? `Working on ${blocks.length} steps` : summarizeSteps(blocks)}
        </span>
        <ChevronRight
          aria-hidden="true"
          size={12}
          className={`mt-1 flex-none transition-transform duration-(--fast) ${isOpen ? "rotate-90" : ""}`}
        />
      </button>
      {isOpen && (
        <ul className="mt-1.5 grid gap-1.5">
          {blocks.map((step) => (
            <li key={step.id}>
              <ToolCallChip block={step} onOpenDocument={onOpenDocument} />
            </li>
          ))}
        </ul>
      )}
      <WaitingPlaces steps={blocks} />
    </div>
  );
}

/** Steps of which one worked have got somewhere. */
const outcomeOf = (steps: readonly StepBlock[]): StepBlock["status"] =>
  (["done", "error"] as const).find((outcome) => steps.some(({ status }) => status === outcome)) ?? "blocked";

/** Where a step's proposals wait for an answer, on pages that no tab of the matter may lead to. */
const PLACES: { tool: string; section: Section; words: string }[] = [
  { tool: "proposeCalendarEvents", section: "calendar", words: "Check the proposed dates" },
  { tool: "suggestWebSearch", section: "search", words: "See the suggested search" },
];

/**
 * Starts from the places and not from the steps, so three finished calendar steps still give one
 * link, and the links keep the table's order. It is drawn outside the fold and stays visible when
 * the list is closed. Steps that are running, failed or blocked lead nowhere.
 */
function WaitingPlaces({ steps }: { steps: readonly StepBlock[] }) {
  const places = PLACES.filter(({ tool }) => steps.some((step) => step.toolName === tool && step.status === "done"));
  // Without this an empty paragraph would still add its margin under the steps.
  if (places.length === 0) return null;
  return (
    <p className="mt-1 ml-[22px] flex flex-wrap gap-x-4">
      {places.map((place) => (
        <ToPlace key={place.section} {...place} />
      ))}
    </p>
  );
}

/**
 * Only the query is given, so the path stays the same, while the whole earlier query is replaced
 * by the section.
 */
function ToPlace({ section, words }: { section: Section; words: string }) {
  const navigate = useNavigate();
  return <LinkButton onClick={() => navigate({ search: `?section=${section}` })}>{words} →</LinkButton>;
}

/**
 * Keyed by the status type, so a new status does not compile until it has a look.
 */
const LOOK: Record<StepBlock["status"], string> = {
  running: "italic animate-wait text-muted",
  done: "text-muted",
  error: "italic text-danger",
  blocked: "italic text-faint",
};

/** Tools whose steps speak of the firm; other steps hold names and words of the user's, which stay as they are. */
const SPEAK_OF_FIRM = ["remember", "useSkill"];

/**
 * One step as a line, with its detail as the tooltip. A finished drafting step also gets a card
 * that opens its paper. Both the single step and the opened list of ToolRunGroup are drawn through
 * here.
 */
export function ToolCallChip({ block, onOpenDocument }: { block: StepBlock; onOpenDocument: OpenDocument }) {
  // Called for each step, since a hook may not depend on the tool; its result is used only for the
  // tools in SPEAK_OF_FIRM.
  const say = useSay();
  const { status, toolName, resultId } = block;
  const label = stepLabel(block);
  // Only a finished draft counts, and the card also needs a resultId, which is the id that
  // DraftedDocument looks up.
  const hasDraft = status === "done" && (toolName === "write_document" || toolName === "revise_document");
  return (
    <div className="grid gap-2">
      <p className={`flex items-start gap-2 text-ui ${LOOK[status]}`} title={block.detail}>
        <ToolGlyph status={status} />
        <span className="min-w-0 break-words">{SPEAK_OF_FIRM.includes(toolName) ? say(label) : label}</span>
      </p>
      {hasDraft && resultId && <DraftedDocument workProductId={resultId} onOpenDocument={onOpenDocument} />}
    </div>
  );
}

/** The paper that a drafting step made, once the matter holds it. */
function DraftedDocument(props: { workProductId: string; onOpenDocument: OpenDocument }) {
  // Undefined while the query loads. Convex keeps the query live, so the card appears by itself
  // once a documentId is there.
  const drafted = useQuery(backend.workProduct.get, { workProductId: props.workProductId });
  const documentId = drafted?.documentId;
  // The paper is opened by its documentId, not by the id of the work product, so until that exists
  // there is nothing to press.
  if (!documentId) return null;
  return (
    <button
      type="button"
      onClick={() => props.onOpenDocument(documentId)}
      className="group flex w-full items-center gap-3 rounded-card border border-line bg-surface px-3 py-2.5 text-left text-ink transition-colors duration-(--fast) hover:border-action hover:bg-action hover:text-on-action"
    >
      <span className="grid size-8 flex-none place-items-center rounded-control bg-sunken text-muted">
        <FileText aria-hidden="true" className="icon" />
      </span>
      <span className="min-w-0 flex-1">
        <span className="block truncate font-semibold">{drafted.title || "Document"}</span>
        <span className="block text-small text-muted group-hover:text-on-action">Document · DOCX</span>
      </span>
      <ArrowRight aria-hidden="true" className="icon" />
    </button>
  );
}

/**
 * A step that was not blocked reads as its label, or as the tool's name when the label is empty. A
 * blocked one also says why it did not run.
 */
export function stepLabel({ status, label, toolName, detail }: StepBlock): string {
  if (status !== "blocked") return label || toolName;
  // Recognised by a phrase inside the detail, so this text has to match the wording that the
  // detail carries. Without a detail or with another one, "Search" reads "Search — not run".
  const isGated = detail?.includes("not in the active skill's allowed-tools");
  return isGated ? `${label} — skipped (not in this skill's toolset)` : `${label} — not run`;
}

/**
 * Whatever is not done, running or failed falls through to the dashed circle, which leaves
 * blocked. The icons drawn here are hidden from screen readers, so the words beside them must
 * carry the meaning.
 */
export function ToolGlyph({ status }: { status: StepBlock["status"] }) {
  const box = "mt-[3px] size-3.5 flex-none";
  if (status === "done") return <Check aria-hidden="true" strokeWidth={2} className={`${box} text-success`} />;
  if (status === "running") return <Spinner className="mt-[3px]" />;
  if (status === "error") return <CircleX aria-hidden="true" strokeWidth={1.75} className={box} />;
  return (
    <svg aria-hidden="true" viewBox="0 0 14 14" fill="none" stroke="currentColor" strokeWidth={1.5} className={box}>
      <circle cx="7" cy="7" r="5.5" strokeDasharray="2.2 2.2" />
      <path d="M5 7h4" strokeLinecap="round" />
    </svg>
  );
}

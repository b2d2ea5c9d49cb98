/*
 * Draws small glyphs at fixed sizes, most of them from lucide-react and two as inline SVG, and a
 * ring that CSS turns. All are hidden from screen readers, so the text or label of the control
 * around them has to carry the meaning. None keeps state, and `flex-none` stops them from
 * shrinking in a tight row.
 */
import { ChevronDown, ChevronRight, Clock, Download, Play, RotateCcw, Search, Undo2, WandSparkles } from "lucide-react";

const hidden = { "aria-hidden": true } as const;

/** The glyphs of the composers' action rows and of list tools, in the colour of the words around them. */
export const SendGlyph = () => <Play {...hidden} size={14} strokeWidth={1.7} className="flex-none" />;
export const WandIcon = () => <WandSparkles {...hidden} size={15} className="flex-none" />;
export const ClearIcon = () => <RotateCcw {...hidden} size={15} className="flex-none" />;
export const UndoIcon = () => <Undo2 {...hidden} size={15} className="flex-none" />;
export const SearchGlyph = () => <Search {...hidden} size={15} strokeWidth={1.7} className="flex-none" />;
export const ChevronDownGlyph = () => <ChevronDown {...hidden} size={12} className="flex-none" />;
export const CrumbChevron = () => (
  <ChevronRight {...hidden} size={14} strokeWidth={1.7} className="flex-none text-faint" />
);
export const ClockGlyph = () => <Clock {...hidden} size={15} strokeWidth={1.7} className="flex-none" />;
export const DownloadGlyph = () => <Download {...hidden} size={15} strokeWidth={1.7} className="flex-none" />;

/**
 * The arc runs from the top by the left and the bottom to the right, three quarters of a circle;
 * the open quarter is what makes the turning visible.
 */
export function SpinnerIcon() {
  return (
    <svg aria-hidden="true" viewBox="0 0 24 24" width={15} height={15} className="flex-none animate-spin">
      <path d="M12 3a9 9 0 1 0 9 9" fill="none" stroke="currentColor" strokeWidth={2} strokeLinecap="round" />
    </svg>
  );
}

/**
 * The arrow points up for "asc" and down for "desc". As it is hidden from screen readers, the
 * order has to be told to them elsewhere.
 */
export function SortArrowGlyph({ direction }: { direction: "asc" | "desc" }) {
  return (
    <svg aria-hidden="true" viewBox="0 0 12 12" width={10} height={10} className="flex-none">
      <path
        d={direction === "asc" ? "M6 10V2M3 5l3-3 3 3" : "M6 2v8M3 7l3 3 3-3"}
        fill="none"
        stroke="currentColor"
        strokeWidth={1.5}
        strokeLinecap="round"
        strokeLinejoin="round"
      />
    </svg>
  );
}

/**
 * "lg" brings its own border width, which meets the `border-2` that `Spinner` gives to all sizes.
 * The order of the rules in the stylesheet decides between them, not the order in the class
 * string.
 */
const RING = { xs: "size-3", sm: "size-3.5", lg: "size-8 border-3" } as const;

/** A turning ring beside the words that say what runs. */
export function Spinner(props: { size?: keyof typeof RING; tone?: "default" | "onDark"; className?: string }) {
  // The top edge needs a colour unlike the other three, or a turning ring would look still.
  const tone =
    props.tone === "onDark" ? "border-on-action/35 border-t-on-action" : "border-line-strong border-t-action";
  return (
    <span
      aria-hidden="true"
      className={`inline-block flex-none animate-spin rounded-full border-2 ${RING[props.size ?? "sm"]} ${tone} ${props.className ?? ""}`}
    />
  );
}

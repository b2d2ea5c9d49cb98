/** Small labels to press: one filters a list while it is on, another opens a value that is still empty. */
import { Plus } from "lucide-react";

const ON = {
  navy: "border-action bg-action text-on-action",
  emerald: "border-success-line bg-success-soft text-success",
} as const;

/** Narrows a list while it is on. */
export const FilterChip = (props: { label: string; active: boolean; onClick: () => void; tone?: keyof typeof ON }) => (
  <button
    type="button"
    aria-pressed={props.active}
    onClick={props.onClick}
    title={props.label}
    className={`inline-flex h-8 max-w-64 flex-none items-center rounded-control border px-3 text-ui font-medium transition-colors duration-(--fast) ${
      props.active ? ON[props.tone ?? "navy"] : "border-transparent text-soft hover:bg-sunken hover:text-ink"
    }`}
  >
    <span className="truncate">{props.label}</span>
  </button>
);

/** Opens a value that is still empty. */
export const AddChip = (props: { label: string; onClick: () => void; disabled?: boolean }) => (
  <button
    type="button"
    disabled={props.disabled}
    onClick={props.onClick}
    aria-label={`Add ${props.label}`}
    className="inline-flex h-7 flex-none items-center gap-1.5 rounded-full! border border-dashed border-line-field px-3 text-ui font-medium text-soft transition-colors duration-(--fast) not-disabled:hover:border-solid not-disabled:hover:border-action not-disabled:hover:text-ink disabled:cursor-not-allowed disabled:opacity-50"
  >
    <Plus aria-hidden="true" className="icon size-3.5! text-muted" />
    {props.label}
  </button>
);

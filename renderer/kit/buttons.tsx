/** Every kind of button: the next step of a view, the steps beside it, dangerous ones, links and glyphs. */
import type { ComponentProps, ReactNode } from "react";

type ButtonProps = ComponentProps<"button">;

const FORM =
  "inline-flex flex-none items-center justify-center gap-1.5 whitespace-nowrap rounded-control border font-semibold leading-none transition-colors duration-(--fast) disabled:cursor-not-allowed disabled:opacity-50";

const SIZE = {
  xs: "h-6 px-2 text-[0.6875rem]",
  sm: "h-7 px-2.5 text-[0.75rem]",
  ask: "h-8 px-3 text-[0.875rem]",
  md: "h-9 px-3.5 text-[0.875rem]",
} as const;

const SOLID = {
  primary:
    "border-transparent bg-action text-on-action not-disabled:hover:bg-action-hover not-disabled:active:bg-action-press",
  danger: "border-transparent bg-danger text-on-action not-disabled:hover:bg-danger-hover",
  /** Lets the assistant do what it has to ask for. */
  amber: "border-transparent bg-accent-ink text-on-action not-disabled:hover:opacity-90",
} as const;

/** The next step of a view or dialog; one of them each. */
export function PrimaryButton({
  size = "md",
  tone = "primary",
  plus = false,
  className = "",
  children,
  ...rest
}: ButtonProps & { size?: keyof typeof SIZE; tone?: keyof typeof SOLID; plus?: boolean }) {
  return (
    <button type="button" {...rest} className={`${FORM} ${SIZE[size]} ${SOLID[tone]} ${className}`}>
      {plus && <span aria-hidden="true">+</span>}
      {children}
    </button>
  );
}

const OUTLINED = {
  plain:
    "border-line-strong bg-surface text-ink not-disabled:hover:border-action not-disabled:hover:bg-action not-disabled:hover:text-on-action",
  /** Leads to a dialog that asks before deleting; the solid red stays in there. */
  danger:
    "border-danger-line bg-surface text-danger not-disabled:hover:border-danger not-disabled:hover:bg-danger-soft",
} as const;

export function SecondaryButton({
  size = "md",
  tone = "plain",
  className = "",
  ...rest
}: ButtonProps & { size?: Exclude<keyof typeof SIZE, "ask">; tone?: keyof typeof OUTLINED }) {
  return <button type="button" {...rest} className={`${FORM} ${SIZE[size]} ${OUTLINED[tone]} ${className}`} />;
}

/** A secondary button with only a glyph; gold while it is on. */
export function SquareButton(props: {
  label: string;
  onClick: () => void;
  active?: boolean;
  disabled?: boolean;
  size?: "sm" | "md";
  /** Its click ends what is going on. */
  stops?: boolean;
  children: ReactNode;
}) {
  const size = props.size === "sm" ? "size-7 [&_svg]:size-4" : "size-9";
  const look = props.active
    ? `border-accent bg-accent-soft text-accent-ink ${props.stops ? "hover:border-danger hover:bg-danger hover:text-on-action" : ""}`
    : "border-line-strong bg-surface text-ink not-disabled:hover:border-line-field not-disabled:hover:bg-hover";
  return (
    <button
      type="button"
      onClick={props.onClick}
      disabled={props.disabled}
      aria-label={props.label}
      aria-pressed={props.active}
      data-tip={props.label}
      className={`group inline-grid flex-none place-items-center rounded-control border transition-colors duration-(--fast) disabled:cursor-not-allowed disabled:opacity-50 ${size} ${look}`}
    >
      {props.children}
    </button>
  );
}

const ANSWER = { good: "text-success", bad: "text-danger", plain: "text-soft" } as const;

/** Small answers in one frame, such as ✓ and ✗. */
export const JoinedActions = (props: {
  actions: readonly { label: string; glyph: ReactNode; tone?: keyof typeof ANSWER; onClick: () => void }[];
}) => (
  <span className="inline-flex flex-none divide-x divide-line rounded-control border border-line-strong bg-surface">
    {props.actions.map(({ label, glyph, tone = "plain", onClick }) => (
      <button
        key={label}
        type="button"
        aria-label={label}
        data-tip={label}
        onClick={onClick}
        className={`inline-grid h-6 min-w-6 place-items-center px-1 text-small hover:bg-hover [&_svg]:size-3.5 ${ANSWER[tone]}`}
      >
        {glyph}
      </button>
    ))}
  </span>
);

/** Takes up something that waits for the user. */
export function QuietButton({ className = "", ...rest }: ButtonProps) {
  const look = "border-accent-line bg-accent-soft text-accent-ink not-disabled:hover:border-accent";
  return <button type="button" {...rest} className={`${FORM} ${SIZE.sm} ${look} ${className}`} />;
}

/** Steps back, or leads to the whole list ("soft"). */
export function PlainButton({
  size = "md",
  look = "plain",
  className = "",
  ...rest
}: ButtonProps & { size?: Exclude<keyof typeof SIZE, "ask">; look?: "plain" | "soft" }) {
  const colours =
    look === "soft"
      ? "border-transparent bg-action-soft text-action not-disabled:hover:bg-action not-disabled:hover:text-on-action"
      : "border-transparent text-soft not-disabled:hover:bg-sunken not-disabled:hover:text-ink";
  return <button type="button" {...rest} className={`${FORM} ${SIZE[size]} ${colours} ${className}`} />;
}

/** Adds to a section, or opens it for changes. */
export const EditButton = ({ onClick, label = "Edit" }: { onClick: () => void; label?: string }) => (
  <PlainButton size="sm" look="soft" onClick={onClick}>
    {label}
  </PlainButton>
);

/** How words look that lead somewhere. */
export const LINK =
  "font-medium text-action underline decoration-line-strong underline-offset-3 hover:decoration-current";

/** Words that act: an underlined button in running text or at the end of a notice. */
export function LinkButton({ onClick, children }: { onClick: () => void; children: ReactNode }) {
  return (
    <button type="button" onClick={onClick} className={LINK}>
      {children}
    </button>
  );
}

const TOOL = {
  tool: {
    form: "size-8 rounded-control border",
    idle: "border-line-strong bg-sunken text-soft not-disabled:hover:bg-line",
    on: "border-line-strong bg-line-strong text-ink",
    live: "border-accent bg-accent-soft text-accent-ink",
  },
  action: {
    // The round form is smaller than a comfortable target, so the area around it answers too.
    form: "relative size-5 rounded-full text-on-action after:absolute after:-inset-1 [&_svg]:size-3",
    idle: "bg-action not-disabled:hover:bg-action-hover",
    on: "bg-action",
    live: "bg-accent ring-3 ring-accent-soft outline-offset-4",
  },
} as const;

/** A glyph in a composer's tool row; its name is its tooltip. */
export function ToolbarIconButton(props: {
  onClick: () => void;
  label: string;
  active?: boolean;
  disabled?: boolean;
  tone?: "default" | "live";
  prominence?: keyof typeof TOOL;
  children: ReactNode;
}) {
  const { active, tone = "default" } = props;
  const looks = TOOL[props.prominence ?? "tool"];
  const look = active ? (tone === "live" ? looks.live : looks.on) : looks.idle;
  return (
    <button
      type="button"
      onClick={props.onClick}
      disabled={props.disabled}
      aria-label={props.label}
      aria-pressed={active}
      data-tip={props.label}
      className={`inline-grid flex-none place-items-center transition-colors duration-(--fast) disabled:cursor-not-allowed disabled:opacity-40 ${looks.form} ${look}`}
    >
      {props.children}
    </button>
  );
}

/** A button of a drawer's or viewer's header; its content draws in a box of 24 by 24. */
export function HeaderIconBtn(props: {
  label: string;
  title?: string;
  onClick: () => void;
  disabled?: boolean;
  children: ReactNode;
}) {
  return (
    <button
      type="button"
      onClick={props.onClick}
      disabled={props.disabled}
      aria-label={props.label}
      title={props.title ?? props.label}
      className="inline-grid size-8 flex-none place-items-center rounded-control text-muted transition-colors duration-(--fast) not-disabled:hover:bg-sunken not-disabled:hover:text-ink disabled:cursor-not-allowed disabled:text-faint"
    >
      <svg aria-hidden="true" viewBox="0 0 24 24" className="icon">
        {props.children}
      </svg>
    </button>
  );
}

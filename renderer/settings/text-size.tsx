/*
 * Shows four fixed sizes as buttons and marks the one in use. The scale and its setter both come
 * from useDisplayScale and no copy is kept here, so a click goes out through setScale and the
 * marking follows from the scale that comes back.
 */
import { Paper, Subject } from "../kit";
import { useDisplayScale } from "../platform/preferences";

/**
 * The scale is what gets applied, while the letter class only sizes the sample "A" on the button.
 */
const SIZES = [
  { scale: 0.9, label: "Small", letter: "text-[12px]" },
  { scale: 1, label: "Default", letter: "text-[14px]" },
  { scale: 1.1, label: "Large", letter: "text-[16px]" },
  { scale: 1.25, label: "Larger", letter: "text-[18px]" },
] as const;

/** How large everything in the window is, on this computer. */
export function TextSize() {
  const { scale, setScale } = useDisplayScale();
  // Only the name of the key in the hint depends on the platform; this component does not listen
  // for the keys itself.
  const key = api.app.platform === "darwin" ? "⌘" : "Ctrl";
  return (
    <Subject title="Text size" about="This device">
      <Paper className="p-4">
        <p className="mb-3 text-ui text-muted">
          Scales the whole app. {key} + / {key} − also adjust it.
        </p>
        <div className="grid grid-cols-4 gap-2">
          {SIZES.map((size) => {
            // Compares with a tolerance because fractional scales may carry rounding errors:
            // 1.1004 still marks Large. A scale between the steps, such as 1.05, marks no button.
            const isOn = Math.abs(size.scale - scale) < 0.001;
            return (
              <button
                key={size.label}
                type="button"
                aria-pressed={isOn}
                onClick={() => setScale(size.scale)}
                className={`grid h-16 min-w-0 content-center justify-items-center rounded-control border text-ui font-medium transition-colors duration-(--fast) ${
                  isOn
                    ? "border-accent bg-accent-soft text-accent-ink ring-1 ring-accent"
                    : "border-line-strong bg-surface text-soft hover:border-line-field hover:text-ink"
                }`}
              >
                <span aria-hidden="true" className={`flex h-6 items-end leading-6 ${size.letter}`}>
                  A
                </span>
                <span className="max-w-full truncate">{size.label}</span>
              </button>
            );
          })}
        </div>
      </Paper>
    </Subject>
  );
}

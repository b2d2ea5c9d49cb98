type SteadyLabelProps = { show: string; labels: readonly string[]; align?: "center" | "start" };

/** Shows one of several labels at the width of the widest, so that a button keeps its size. */
export function SteadyLabel({ show, labels, align = "center" }: SteadyLabelProps) {
  return (
    // An underline ends at the edge of a box of its own.
    <span
      className={`inline-grid [text-decoration:inherit] ${align === "start" ? "justify-items-start" : "justify-items-center"}`}
    >
      {labels.map((label) => (
        <span key={label} aria-hidden="true" className="invisible col-start-1 row-start-1">
          {label}
        </span>
      ))}
      <span className="col-start-1 row-start-1 [text-decoration:inherit]">{show}</span>
    </span>
  );
}

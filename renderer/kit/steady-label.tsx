/** Shows one of several labels at the width of the widest, so that a button keeps its size. */
export function SteadyLabel({ show, labels }: { show: string; labels: readonly string[] }) {
  return (
    <span className="inline-grid justify-items-center">
      {labels.map((label) => (
        <span key={label} aria-hidden="true" className="invisible col-start-1 row-start-1">
          {label}
        </span>
      ))}
      <span className="col-start-1 row-start-1">{show}</span>
    </span>
  );
}

import { type ReactNode, useState } from "react";
import { PlainButton } from "../../kit";

const STEP = 50;

/** The beginning of a list that may be very long; whatever is settled makes room for the next. */
export function ManyRows({ rows, isList }: { rows: readonly ReactNode[] /** They are `li`s. */; isList?: boolean }) {
  const [most, setMost] = useState(STEP);
  const rest = rows.length - most;
  const shown = rows.slice(0, most);
  return (
    <>
      {isList ? <ul className="divide-y divide-line">{shown}</ul> : shown}
      {rest > 0 && (
        <p className={`px-4 py-2 text-center ${isList ? "border-t border-line" : ""}`}>
          <PlainButton size="sm" onClick={() => setMost(most + STEP)}>
            Show {rest > STEP ? `${STEP} more of ${rest.toLocaleString()}` : `${rest} more`}
          </PlainButton>
        </p>
      )}
    </>
  );
}

/*
 * Edits a list of bar admissions that its parent owns: each change, removal or addition hands a
 * whole new array to `onChange`, and nothing is kept here. A row offers the states that no other
 * row has taken, its own among them, so its present choice stays in the list. Adding stops at
 * `MAX_BAR_ROWS`.
 */
import { INPUT, PlainButton, SecondaryButton, Select, SteadyLabel } from "../../kit";
import { type BarRow, barRow, MAX_BAR_ROWS, statesLeftFor } from "./bar-rows";

/** The states in which somebody may practise, with the number that papers are signed with. */
export function BarAdmissions({ rows, onChange }: { rows: BarRow[]; onChange: (rows: BarRow[]) => void }) {
  // Rows are found by key and not by position, and only the changed one is copied. The others keep
  // their identity, and the array that came in is left as it was.
  const change = (key: string, part: Partial<BarRow>) =>
    onChange(rows.map((row) => (row.key === key ? { ...row, ...part } : row)));
  // The first label is for an empty list, the second for one with rows; both go to `SteadyLabel`.
  const add = ["Add bar admission", "Add another state"];
  return (
    <div className="grid gap-2">
      {rows.map((row) => (
        <div key={row.key} className="flex items-center gap-2.5">
          <Select
            aria-label="Bar state"
            value={row.state}
            onChange={(state) => change(row.key, { state })}
            options={[
              { value: "", label: "State…" },
              ...statesLeftFor(row, rows).map(({ code, name }) => ({ value: code, label: name })),
            ]}
            className="min-w-0 flex-[19]"
          />
          <input
            aria-label="Bar number"
            placeholder="Bar number"
            value={row.number}
            onChange={(event) => change(row.key, { number: event.target.value })}
            className={`h-9 min-w-0 flex-[10] ${INPUT}`}
          />
          <PlainButton size="sm" onClick={() => onChange(rows.filter(({ key }) => key !== row.key))}>
            Remove
          </PlainButton>
        </div>
      ))}
      <div className="flex flex-wrap items-center gap-x-3 gap-y-1.5">
        <SecondaryButton
          size="sm"
          disabled={rows.length >= MAX_BAR_ROWS}
          onClick={() => onChange([...rows, barRow()])}
          className={rows.length === 0 ? "my-1" : ""}
        >
          <SteadyLabel show={add[rows.length ? 1 : 0] ?? ""} labels={add} />
        </SecondaryButton>
        <p className="min-w-0 flex-[1_1_16rem] text-small text-pretty text-muted">
          A filing is signed with the number for its court’s state — Florida prints “Florida Bar No. 123456”.
        </p>
      </div>
    </div>
  );
}

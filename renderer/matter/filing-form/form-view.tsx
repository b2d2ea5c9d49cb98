/** Shows the caption, certificate of service, signature block and footer that were read from a filed paper. */
import type { FunctionReturnType } from "convex/server";
import { Fragment, type ReactNode } from "react";
import type { api as backend } from "../../../backend/_generated/api";
import { CAPS } from "../../kit";

/**
 * Taken from what the query returns, so a change of its shape in the backend shows up here as a
 * type error. The import is of types only and adds nothing at run time.
 */
type Forms = NonNullable<FunctionReturnType<typeof backend.filingForms.current>>;
/**
 * Named after the proposal, but the settings card passes its confirmed form to the same dialog, so
 * the two must stay compatible.
 */
export type FilingForm = NonNullable<Forms["proposal"]>;
type Form = FilingForm["form"];
/**
 * Taken from the left column; the rows of the right one must fit this type as well, as one Cell
 * draws both.
 */
type Row = Form["captionLeft"][number];

/**
 * An inch of indent on paper becomes 16 pixels here, a sixth of a CSS inch: a row indented by 0.5
 * moves in by 8.
 */
const PX_AN_INCH = 16;

/** The parts of the paper as they were filed. */
export const FormView = ({ form }: { form: Form }) => (
  <div className="grid gap-3 sm:grid-cols-[1.25fr_1fr]">
    <div className="grid grid-rows-[1fr_auto] gap-3">
      <Panel label="Caption, as filed">
        <Caption left={form.captionLeft} right={form.captionRight} />
      </Panel>
      <Panel label="Certificate of service">
        {form.certificateText ? (
          <>
            <p className="font-serif wrap-anywhere">{form.certificateText}</p>
            <p className="mt-1.5 text-small text-muted">Each paper's own title, recipients and date are written in.</p>
          </>
        ) : (
          <p>None on the filed paper.</p>
        )}
      </Panel>
    </div>
    <div className="grid grid-rows-[1fr_auto] gap-3">
      <Panel label="Signature block, as filed">
        {form.signatureLines.map((line, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the lines never change places
          <p key={place} className="min-h-5 font-serif wrap-anywhere">
            {line}
          </p>
        ))}
      </Panel>
      <Panel label="Footer">
        <p>{form.footerTitle ? "The paper's title above the page number." : "The page number only."}</p>
      </Panel>
    </div>
  </div>
);

/**
 * A grid item does not shrink below its content by default; min-w-0 lets the panel do so, and long
 * lines wrap inside it.
 */
const Panel = ({ label, children }: { label: string; children: ReactNode }) => (
  <section className="min-w-0 rounded-card border border-line bg-sunken px-3.5 py-3 text-ui leading-5">
    <h3 className={`mb-2 ${CAPS}`}>{label}</h3>
    {children}
  </section>
);

/**
 * Draws both columns in one grid, row by row, so that lines which stood side by side on the paper
 * stay level even when one of them wraps.
 */
function Caption({ left, right }: { left: readonly Row[]; right: readonly Row[] }) {
  // The longer column sets the number of rows. With 5 on the left and 3 on the right there are 5
  // places, and right[3] and right[4] are undefined.
  const rows = Array.from({ length: Math.max(left.length, right.length) }, (_, place) => place);
  return (
    <div className="grid grid-cols-[minmax(0,1.4fr)_minmax(0,1fr)] gap-x-3 font-serif">
      {rows.map((place) => (
        <Fragment key={place}>
          <Cell row={left[place]} />
          <Cell row={right[place]} />
        </Fragment>
      ))}
      {/* The rule that closes the parties' column. */}
      <span aria-hidden="true" className="flex items-end leading-4">
        <span className="mb-0.5 flex-1 border-b border-ink" />/
      </span>
    </div>
  );
}

/**
 * Draws an empty span for a missing row instead of nothing. The grid fills its places in order, so
 * a cell left out would pull the next left-hand line into the right column. The minimum height
 * keeps blank lines as tall as written ones.
 */
const Cell = ({ row }: { row?: Row }) => (
  <span
    className={`min-h-5 wrap-anywhere ${row?.bold ? "font-semibold" : ""}`}
    style={{ paddingLeft: (row?.indentIn ?? 0) * PX_AN_INCH }}
  >
    {row?.text}
  </span>
);

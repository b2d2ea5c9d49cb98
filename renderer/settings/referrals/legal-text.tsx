/*
 * Renders the Markdown text of legal terms in the style of the settings pages. LegalText drops the
 * title block and gives the rest to SafeMarkdown, which uses LOOK to swap the listed elements for
 * styled ones. Paragraphs pass through Paragraph, where beginningOf splits off the clause number
 * from the first piece of text.
 */
import type { ReactNode } from "react";
import { CAPS, SafeMarkdown } from "../../kit";
import { beginningOf, withoutTitleBlock } from "./legal-paragraph";

/** Terms as lawyers read them: the numbers of clauses stand out, and their parts are indented. */
export const LegalText = ({ text }: { text: string }) => (
  <div className="text-[14px] leading-[1.65] text-soft">
    <SafeMarkdown components={LOOK}>{withoutTitleBlock(text)}</SafeMarkdown>
  </div>
);

function Paragraph({ children }: { children?: ReactNode }) {
  // React hands over a single child bare and several as an array; both become one first piece and
  // the others.
  const [first, ...others] = Array.isArray(children) ? children : [children];
  // A paragraph that opens with an element, such as bold text, has no string to split, so it is
  // shown without lead or indent.
  if (typeof first !== "string") return <p className="mt-[1.7em] first:mt-0">{children}</p>;
  // "4.6 Firm credit. The firm earns it." gives the lead "4.6 Firm credit."; "(iv) the fee" has no
  // lead but is indented.
  const { isSubclause, lead, rest } = beginningOf(first);
  return (
    <p className={`mt-[1.7em] first:mt-0 ${isSubclause ? "pl-8 -indent-6" : ""}`}>
      {lead && <b className="font-semibold text-ink">{lead}</b>}
      {rest}
      {others}
    </p>
  );
}

const LOOK = {
  // Headings drop one level, so that ## becomes an h3 and ### an h4.
  h2: ({ children }: { children?: ReactNode }) => <h3 className={`mt-8 first:mt-0 ${CAPS}`}>{children}</h3>,
  h3: ({ children }: { children?: ReactNode }) => <h4 className="mt-5 font-semibold text-ink">{children}</h4>,
  p: Paragraph,
  ul: ({ children }: { children?: ReactNode }) => <ul className="mt-3 list-disc space-y-1.5 pl-5">{children}</ul>,
  ol: ({ children }: { children?: ReactNode }) => <ol className="mt-3 list-decimal space-y-1.5 pl-5">{children}</ol>,
  strong: ({ children }: { children?: ReactNode }) => <strong className="font-semibold text-ink">{children}</strong>,
  table: ({ children }: { children?: ReactNode }) => (
    <div className="mt-3 overflow-x-auto [&_:is(td,th)]:border-b [&_:is(td,th)]:border-line [&_:is(td,th)]:py-1.5 [&_:is(td,th)]:pr-4 [&_:is(td,th)]:text-left [&_:is(td,th)]:align-top">
      <table>{children}</table>
    </div>
  ),
};

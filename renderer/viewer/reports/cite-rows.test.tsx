// @vitest-environment happy-dom
import { fireEvent, render, screen } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import type { Id } from "../../../backend/_generated/dataModel";
import { summarizeCitations } from "./citation-summary";
import { LegalCiteRow } from "./cite-rows";

test("a citation to be verified leads to its words in the paper, where the paper is text", () => {
  // A plain Map and a Set take the place of the browser's highlight registry and its Highlight
  // class for code that the click reaches.
  vi.stubGlobal("CSS", { highlights: new Map() });
  vi.stubGlobal("Highlight", Set);
  const row = <LegalCiteRow cite={{ raw: "Ross v. Hartman, 139 F.2d 14", status: "unverifiable" }} />;
  const { unmount } = render(row);
  expect(screen.queryByRole("button")).toBeNull();
  unmount();
  // The paper must stand here before the second render, since InPaper looks for it while
  // rendering. The citation is split on purpose: its name is in an em and the rest follows
  // outside, so a search within single elements would miss it.
  document.body.innerHTML =
    '<div data-pane><div class="ProseMirror"><p>It is so.</p><p>See <em>Ross v. Hartman</em>, 139 F.2d 14, 15.</p></div></div>';
  const shown = vi.spyOn(Element.prototype, "scrollIntoView").mockReturnValue();
  render(row);
  fireEvent.click(screen.getByRole("button", { name: "Ross v. Hartman, 139 F.2d 14" }));
  // The contexts are the elements scrolled to: exactly one, the em where the citation begins.
  expect(shown.mock.contexts).toEqual([document.querySelector("em")]);
});

// An absent quotesFound means nobody looked, false that words were missing, and true clears the
// doubt so that only the name remains.
test.each([
  [undefined, "Wooley v. Maynard — The quoted words were not compared with the opinion"],
  [false, "Wooley v. Maynard — Not all quoted words were found in the opinion"],
  [true, "Wooley v. Maynard"],
])("a case says what became of its quotations (%s)", (quotesFound, said) => {
  // Citation and holding share this text, by which summarizeCitations joins them.
  const raw = "430 U.S. 705";
  const { legalCites } = summarizeCitations(
    {
      _id: "r" as Id<"citationReports">,
      _creationTime: 0,
      documentId: "d" as Id<"documents">,
      recordCites: [],
      legalCites: [{ raw, status: "verified", caseName: "Wooley v. Maynard", quoteUnchecked: true }],
      placeholderCount: 0,
      holdings: [{ cite: raw, verdict: "partial", explanation: "", ...(quotesFound !== undefined && { quotesFound }) }],
    },
    null,
  );
  const { container } = render(legalCites.map((cite) => <LegalCiteRow key={cite.raw} cite={cite} />));
  expect(container.textContent).toBe(raw + said);
});

// @vitest-environment happy-dom
import { render } from "@testing-library/react";
import { expect, test } from "vitest";
import { findPageBand, PageBand } from "./page-band";

// Renders a sheet with a band on either side of the draft and searches from the draft's element,
// as findPageBand climbs from there to the sheet.
test("a quotation from a header or footer is found there, though the draft doesn't say it", () => {
  const { container } = render(
    <div className="tde-sheet">
      <PageBand kind="header" text="Whitcombe Hale LLP" />
      <div id="draft">Words</div>
      <PageBand kind="footer" text="Privileged and confidential" />
    </div>,
  );
  const draft = container.querySelector("#draft") as Element;
  // The quotation differs from the footer in its capitals and is still found.
  expect(findPageBand(draft, "privileged and Confidential")?.getAttribute("aria-label")).toBe("Page footer");
  expect(findPageBand(draft, "never said")).toBeUndefined();
});

// @vitest-environment happy-dom
import { fireEvent, render, screen } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import { LegalCiteRow } from "./cite-rows";

test("a citation to be verified leads to its words in the paper, where the paper is text", () => {
  vi.stubGlobal("CSS", { highlights: new Map() });
  vi.stubGlobal("Highlight", Set);
  const row = <LegalCiteRow cite={{ raw: "Ross v. Hartman, 139 F.2d 14", status: "unverifiable" }} />;
  const { unmount } = render(row);
  expect(screen.queryByRole("button")).toBeNull();
  unmount();
  document.body.innerHTML =
    '<div data-pane><div class="ProseMirror"><p>It is so.</p><p>See <em>Ross v. Hartman</em>, 139 F.2d 14, 15.</p></div></div>';
  const shown = vi.spyOn(Element.prototype, "scrollIntoView").mockReturnValue();
  render(row);
  fireEvent.click(screen.getByRole("button", { name: "Ross v. Hartman, 139 F.2d 14" }));
  expect(shown.mock.contexts).toEqual([document.querySelector("em")]);
});

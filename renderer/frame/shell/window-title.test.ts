/*
 * Checks by tables of examples which addresses count as the same page and how headings become a
 * window title.
 */
import { expect, test } from "vitest";
import { pageOf, windowTitle } from "./window-title";

// `section` and `inv` are part of a page's key, while `doc` and `page` are not, so the second row
// stays on one page.
test.each([
  ["/matters/m1?section=people", "/matters/m1?section=documents", false],
  ["/matters/m1", "/matters/m1?doc=d1&page=3", true],
  ["/matters/m1?section=search", "/matters/m1?section=search&inv=i1", false],
  ["/clients", "/matters", false],
])("%s and %s: the same page is %s", (one, other, isSame) => {
  // `URL` can't parse a bare path without a base; the host given here doesn't reach `pageOf`.
  const [a = "", b = ""] = [one, other].map((address) => {
    const { pathname, search } = new URL(address, "http://window");
    return pageOf({ pathname, search });
  });
  expect(a === b).toBe(isSame);
});

// Headings come outermost first and the title turns them round, with stray whitespace trimmed.
test.each([
  [["Reyes v. Capital", " People\n"], "People · Reyes v. Capital · Tolvo Law"],
  [["Clients"], "Clients · Tolvo Law"],
  [[], "Tolvo Law"],
])("the headings %j name the window %s", (headings, title) => expect(windowTitle(headings)).toBe(title));

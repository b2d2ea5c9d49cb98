/** How the window is named after its page, and which parts of an address make it another page. */

const APP = "Tolvo Law";

/** What tells one page from the next; other parts of an address change something on the same page. */
const PAGE_PARAMS = ["section", "drawer", "chat", "tab", "inv", "site"];

export function pageOf({ pathname, search }: { pathname: string; search: string }): string {
  const params = new URLSearchParams(search);
  return [pathname, ...PAGE_PARAMS.map((name) => params.get(name) ?? "")].join("\n");
}

/** The name of the page, then that of what it belongs to, whose heading stands above it. */
export function windowTitle(headings: readonly string[]): string {
  const names = headings.map((heading) => heading.replace(/\s+/g, " ").trim()).filter(Boolean);
  return [...new Set(names.slice(0, 2).reverse()), APP].join(" · ");
}

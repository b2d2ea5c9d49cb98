/** The pieces that every screen is made of. A development build shows them all at `#/kit`. */

// People, glyphs and text from outside
export * from "./addresses";
export * from "./avatar";
export * from "./avatar-url";
// What is pressed and typed in
export * from "./buttons";
// What a page is laid out with
export * from "./collapse";
export * from "./column-sort";
// What lies over the page
export * from "./context-menu";
// Words, rules and reports
export * from "./courts";
export * from "./drawer";
export * from "./editions";
export * from "./errors";
export * from "./fields";
export * from "./firm";
export * from "./focus";
export * from "./format";
export * from "./glyphs";
export * from "./icon";
export * from "./long-list";
export * from "./menu-surface";
export * from "./modal";
export * from "./overlay-stack";
export * from "./page";
export * from "./phone";
export * from "./report";
export * from "./safe-markdown";
export * from "./search";
export * from "./search-select";
export * from "./section-boundary";
export * from "./sheet";
export * from "./sort";
export * from "./steady-label";
export * from "./swap-view";
export * from "./tools";
export * from "./tooltips";

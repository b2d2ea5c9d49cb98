/** Which page each spoken name leads to. */
import type { Section } from "../../platform/matter/matter-view";

/** In the order in which they are read out. */
export const PAGE_BY_SPOKEN_NAME: ReadonlyMap<string, string> = new Map([
  ["today", "/today"],
  ["schedule", "/today"],
  ["calendar", "/today"],
  ["agenda", "/today"],
  ["home", "/today"],
  ["quick desk", "/desk"],
  ["desk", "/desk"],
  ["research", "/desk"],
  ["deadlines", "/deadlines"],
  ["work product", "/work-product"],
  ["drafts", "/work-product"],
  ["tasks", "/tasks"],
  ["activity", "/activity"],
  ["matters", "/matters"],
  ["clients", "/clients"],
  ["team", "/team"],
  ["firm admin", "/firm-admin"],
  ["tools", "/tools"],
  ["cite check", "/tools/citecheck"],
  ["settings", "/settings"],
]);

/** A matter's overview is the matter without a section. */
export const SECTION_BY_SPOKEN_NAME: ReadonlyMap<string, Section | undefined> = new Map([
  ["overview", undefined],
  ["chats", "chats"],
  ["chat", "chats"],
  ["drafts", "work-product"],
  ["work product", "work-product"],
  ["files", "documents"],
  ["documents", "documents"],
  ["search", "search"],
  ["review", "review"],
  ["details", "details"],
  ["knowledge", "related"],
  ["tasks", "tasks"],
  ["calendar", "calendar"],
  ["deadlines", "calendar"],
  ["people", "people"],
  ["activity", "activity"],
  ["settings", "settings"],
]);

/** Where the user is, and where the spoken names of places lead. */
import type { Id } from "../../../backend/_generated/dataModel";
import type { Section } from "../../platform/matter-view";

export type Screen = {
  path: string;
  matterId?: Id<"projects">;
  clientId?: Id<"parties">;
  section?: string;
  chatId?: Id<"chats">;
};

export function readScreen({ pathname, search }: { pathname: string; search: string }): Screen {
  const [, area, id] = pathname.split("/");
  const params = new URLSearchParams(search);
  return {
    path: pathname,
    // An address may name what is long gone: whoever uses an id asks the backend first.
    matterId: area === "matters" && id ? (id as Id<"projects">) : undefined,
    clientId: area === "clients" && id ? (id as Id<"parties">) : undefined,
    section: params.get("section") ?? undefined,
    chatId: (params.get("chat") as Id<"chats"> | null) ?? undefined,
  };
}

/** In the order in which they are read out. */
export const SCREENS: ReadonlyMap<string, string> = new Map([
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
export const SECTIONS: ReadonlyMap<string, Section | undefined> = new Map([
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

export const clientAddress = (id: string): string => `/clients/${id}`;

export function matterAddress(id: string, shown: { section?: string; chat?: string; doc?: string } = {}): string {
  const [param] = Object.entries(shown).filter(([, value]) => value);
  return `/matters/${id}${param ? `?${param.join("=")}` : ""}`;
}

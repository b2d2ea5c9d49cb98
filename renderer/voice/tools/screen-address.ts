/** Where the user is, by the address in the window, and the addresses of clients and matters. */
import type { Id } from "../../../backend/_generated/dataModel";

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

export const clientAddress = (id: string): string => `/clients/${id}`;

export function matterAddress(id: string, shown: { section?: string; chat?: string; doc?: string } = {}): string {
  const [param] = Object.entries(shown).filter(([, value]) => value);
  return `/matters/${id}${param ? `?${param.join("=")}` : ""}`;
}

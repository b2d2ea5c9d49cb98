/** What a matter's screen shows is kept in its address: a section, a chat, or neither. */
import type { Id } from "../../../backend/_generated/dataModel";
import type { WorkspacePlatform } from "../platform";
import type { OpenDocument } from "./open-document";

const ALL_SECTIONS = [
  ...(["chats", "people", "work-product", "documents", "search", "review"] as const),
  ...(["tasks", "calendar", "related", "activity", "settings", "details"] as const),
];
export type Section = (typeof ALL_SECTIONS)[number];

/** What the matter's screen hands to each of its pages. */
export type SectionPageProps = {
  matterId: Id<"projects">;
  onOpenDocument: OpenDocument;
  /** Opens the capture of a web page beside the matter's page. */
  onOpenWebResult: (resultId: Id<"investigationResults">) => void;
  /** The one that is open there. */
  webResultId?: Id<"investigationResults"> | undefined;
  /** Opens a chat of the matter, or without one their list. */
  onActiveChat: (chatId?: Id<"chats">) => void;
  /** Opens a chat that was just begun and asks for its name. */
  onCreatedThread: (chatId: Id<"chats">) => void;
  /** Asks in a chat of the matter, which then opens. */
  onAskTolvo: (question: string) => void;
};

const isSection = (value: string | null): value is Section => ALL_SECTIONS.includes(value as Section);

/** `drawer` is the older name of the parameter. */
export function sectionFromParams(params: URLSearchParams): Section | undefined {
  const value = params.get("section") ?? params.get("drawer");
  return isSection(value) ? value : undefined;
}

type ParamSetter = Pick<WorkspacePlatform, "setSearchParamsBatch">;

/** Leads to a section of the matter, or without one to its overview. */
export function goSection({ setSearchParamsBatch }: ParamSetter, section?: Section): void {
  setSearchParamsBatch({ section: section ?? null, chat: null, drawer: null, inv: null }, { replace: true });
}

/** Opens a chat; without one, the list of all. */
export function goChat({ setSearchParamsBatch }: ParamSetter, chatId?: string): void {
  const section = chatId ? null : "chats";
  setSearchParamsBatch({ chat: chatId ?? null, drawer: null, section }, { replace: true });
}

/** The firm's records, asked for anew at every use: what the user may not see, the backend does not name. */
import type { FunctionReturnType } from "convex/server";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { chatName } from "../../platform/matter/chat-name";
import type { VoiceWorld } from "./world";

export type Client = FunctionReturnType<typeof backend.clients.list>[number];
export type Matter = { _id: Id<"projects">; name: string; clientPartyId?: Id<"parties">; leadName?: string };
export type Chat = FunctionReturnType<typeof backend.chats.listChats>[number];
export type MatterItem = {
  kind: "chat" | "file";
  _id: string;
  name: string;
  /** "Dana Whitlock 2026-08-12.pdf" is asked for as "Whitlock's deposition". */
  alsoCalled?: readonly string[];
  matterId: string;
  at?: number;
};
export type Records = ReturnType<typeof createRecords>;

const MOST_FILES = 500;

export function createRecords({ server, organizationId }: Pick<VoiceWorld, "server" | "organizationId">) {
  const clients = async (): Promise<Client[]> => {
    const firm = organizationId();
    return firm ? server.query(backend.clients.list, { organizationId: firm }) : [];
  };
  const matters = async (): Promise<Matter[]> => {
    const firm = organizationId();
    return firm ? server.query(backend.projects.list, { organizationId: firm }) : [];
  };
  const chats = (matterId: string): Promise<Chat[]> => server.query(backend.chats.listChats, { matterId });

  return {
    clients,
    matters,
    chats,
    /** As on the client's page; of those that are closed to the user only their role. */
    async clientMatters(partyId: string) {
      const rows = await server.query(backend.parties.listMatters, { partyId });
      return rows.map(({ matterId, matterName, role, matterStatus, matterType, updatedAt }) => ({
        id: matterId,
        name: matterName,
        role: role.replaceAll("_", " "),
        status: matterStatus,
        type: matterType,
        lastActivity: updatedAt && dayText(updatedAt),
      }));
    },
    /** Those of the client's matters that the user can open. */
    async openableMatters(partyId: string): Promise<Matter[]> {
      const rows = await server.query(backend.parties.listMatters, { partyId });
      const names = new Map(rows.flatMap(({ matterId, matterName }) => (matterId ? [[matterId, matterName]] : [])));
      return Array.from(names, ([_id, name]) => ({ _id, name }));
    },
    /** Its chats, the newest first, and then its documents. */
    async matterItems(matterId: string): Promise<MatterItem[]> {
      const paginationOpts = { numItems: MOST_FILES, cursor: null };
      const [talks, drafts, files] = await Promise.all([
        chats(matterId),
        server.query(backend.documents.listGenerated, { matterId }),
        server.query(backend.documents.listLite, { matterId, paginationOpts }),
      ]);
      const documents = new Map<string, { filename: string; alsoCalled?: string[] }>(
        drafts.map(({ _id, filename }) => [_id, { filename }]),
      );
      for (const { _id, filename, archivedAt, title, documentClass } of files.page) {
        const alsoCalled = [title ?? [], documentClass ? `${withoutEnding(filename)} ${documentClass}` : []].flat();
        if (!archivedAt) documents.set(_id, { filename, alsoCalled });
      }
      return [
        ...talks.map((chat) => ({
          kind: "chat" as const,
          _id: chat._id,
          name: chatName(chat),
          matterId,
          at: chat.updatedAt,
        })),
        ...Array.from(documents, ([_id, { filename, alsoCalled = [] }]) => ({
          kind: "file" as const,
          _id,
          name: withoutEnding(filename),
          alsoCalled,
          matterId,
        })),
      ].filter(({ name }) => name);
    },
  };
}

const withoutEnding = (filename: string): string => filename.replace(/\.[a-z0-9]{2,5}$/i, "");

/** What ends with a name may have its full stop already: "Capital Couriers, Inc." */
export const endSentence = (text: string): string => (/[.!?]$/.test(text) ? text : `${text}.`);

/** "Wed Nov 05 2026" */
export const dayText = (time: number): string => new Date(time).toDateString();

/** "Nov 5, 2:05 PM", which tells things of one name apart. */
export const whenOf = (time: number): string =>
  new Date(time).toLocaleString(undefined, { month: "short", day: "numeric", hour: "numeric", minute: "2-digit" });

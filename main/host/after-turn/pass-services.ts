/** What every pass after a turn is given. */
import type { withBackend } from "../../account/backend";
import type { DeliverableChecks } from "../../legal/paper-checks/types";
import type { MatterToolDeps } from "../../tools/registry";
import type { FileRecords } from "../../workspace/generated/file-records";
import type { TurnProvenance } from "../../workspace/turns/written-by-chat";
import type { EndedTurn } from "../one-turn-at-a-time";
import type { createToldGaps } from "./checklist";
import type { ReviewServices } from "./critic";

/** `stop` fires when the user goes: nobody else may pay for this work, or sign it. */
export type ReviewedTurn = EndedTurn & { stop: AbortSignal };

export type PassServices = ReviewServices & {
  matterRoot: (matterId: string) => string;
  listGenerated: FileRecords["list"];
  /** Before a change to a generated file that counts as the assistant's own; nothing where a person has changed it. */
  beginCompletion: TurnProvenance["beginCompletion"];
  /** The skill whose run wrote a generated file. */
  skillFor: (matterId: string, path: string) => Promise<string | undefined>;
  /** Where skills lie, the matter's own first. */
  skillFolders: (root: string) => string[];
  checks: DeliverableChecks;
  toldGaps: ReturnType<typeof createToldGaps>;
  /** Placeholders for which nothing was found, by matter: they are sought once. */
  soughtAuthorities: Set<string>;
  /** Puts a remark before the next message of the chat. */
  tellAssistant: (chatId: string, news: string) => void;
  toolDeps: (matterId: string, root: string, stop: AbortSignal) => Promise<MatterToolDeps>;
  asUser: typeof withBackend;
};

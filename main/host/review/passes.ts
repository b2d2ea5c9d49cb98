/** The work that goes on after a matter's turn, one pass after the other, without keeping anybody waiting. */
import type { withBackend } from "../../account/backend";
import type { DeliverableChecks } from "../../legal/checks/contract";
import type { MatterToolDeps } from "../../tools/registry";
import type { FileRecords } from "../../workspace/generated/file-records";
import type { EndedTurn } from "../turns";
import { runCitationResolutionPass } from "./citation-pass";
import { runCoveragePass } from "./coverage-pass";
import type { ReviewServices } from "./critic";

/** `stop` fires when the user goes: nobody else may pay for this work, or sign it. */
export type ReviewedTurn = EndedTurn & { stop: AbortSignal };

export type PassServices = ReviewServices & {
  matterRoot: (matterId: string) => string;
  listGenerated: FileRecords["list"];
  /** The skill whose run wrote a generated file. */
  skillFor: (matterId: string, path: string) => Promise<string | undefined>;
  /** Where skills lie, the matter's own first. */
  skillFolders: (root: string) => string[];
  checks: DeliverableChecks;
  toolDeps: (matterId: string, root: string, stop: AbortSignal) => MatterToolDeps;
  asUser: typeof withBackend;
};

export async function runPostTurnPasses(turn: ReviewedTurn, services: PassServices): Promise<void> {
  await runCitationResolutionPass(turn, services).catch((error) => {
    console.warn("[citation-resolution] pass error:", error);
    services.reportError("citation-resolution", error);
  });
  await runCoveragePass(turn, services).catch((error) => {
    console.warn("[coverage] pass error:", error);
    services.reportError("coverage-pass", error);
  });
}

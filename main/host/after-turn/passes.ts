/**
 * Which checks go on after a matter's turn, and in which order: missing authorities first, then the skills'
 * checklists. Nobody waits for them.
 */
import { runCoveragePass } from "./checklist-pass";
import { runCitationResolutionPass } from "./citation-pass";
import type { PassServices, ReviewedTurn } from "./pass-services";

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

/** What the fields of a matter mean on every screen that reads them. */
import type { FunctionReturnType } from "convex/server";
import type { api as backend } from "../../../backend/_generated/api";
import { isComputedState, isComputedType } from "../../../shared/legal/limitation";

/** Null stands for a matter that is gone or closed to the user; a query that has not answered gives undefined. */
export type MatterRecord = NonNullable<FunctionReturnType<typeof backend.projects.get>>;
export type MatterAccess = NonNullable<FunctionReturnType<typeof backend.projects.myAccess>>;

/** What was left empty has a meaning of its own. */
export const firmRoleOf = (matter: Pick<MatterRecord, "firmRole">) => matter.firmRole ?? "counsel";
export const courtSystemOf = (matter: Pick<MatterRecord, "courtSystem">) => matter.courtSystem ?? "none";

type LimitationFacts = Pick<MatterRecord, "incidentDate" | "matterType" | "jurisdiction">;

/** An incident date alone gives a deadline only where one is computed from it. */
export const hasComputedLimitation = (matter: LimitationFacts): boolean =>
  Boolean(matter.incidentDate) && computesLimitation(matter);

/** Whether an incident date puts a deadline on the calendar by itself. */
export const computesLimitation = ({ matterType, jurisdiction }: LimitationFacts): boolean =>
  isComputedType(matterType) && isComputedState(jurisdiction);

/** The word for a status; an archived matter is a closed file. */
export const statusWord = (status: MatterRecord["status"]): string =>
  status === "archived" ? "closed" : status.replace("_", " ");

/*
 * Derives the draft's states from the backend query's return type, so the type checker notices
 * when they drift apart.
 */
import type { FunctionReturnType } from "convex/server";
import type { api } from "../../../backend/_generated/api";

export type LiveDraftState = NonNullable<FunctionReturnType<typeof api.liveDrafts.forDocument>>;
export type OpenDraftState = Extract<LiveDraftState, { state: "live" }>;
export type SaveIssues = { failures: { message: string }[]; checkedAgainst?: string };

/** The way of a draft's steps between this window and the backend. */
import type { ConvexReactClient } from "convex/react";
import { api } from "../../../backend/_generated/api";
import type { DraftTransport } from "./draft-sync";

export const transportFor = (client: ConvexReactClient, syncId: string): DraftTransport => ({
  getSnapshot: (upTo) => client.query(api.liveDrafts.getSnapshot, { syncId, upTo }),
  getSteps: (after) => client.query(api.liveDrafts.getSteps, { syncId, after }),
  submitSteps: (batch) => client.mutation(api.liveDrafts.submitSteps, { syncId, ...batch }),
});

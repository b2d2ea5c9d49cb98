/** The models of the host: the one that talks to the user, and those that look over its work. */
import type { Effort } from "../../bridge/records";
import { canReuseSession, type SessionOwner } from "../account/signed-in-user";
import type { gatewayModels } from "../agent/gateway/gateway-models";
import type { ModelHandle } from "../agent/model";

/** The gateway decides by the role which model serves a call; the name only has to be one of the provider's. */
export const LOCAL_SIZING_MODEL = "anthropic/claude-sonnet-5";

type CreateGatewayModel = ReturnType<typeof gatewayModels>;
type ModelOptions = Omit<Parameters<CreateGatewayModel>[1], "baseURL" | "getToken">;

export type ReviewRole = "deliverable_critic" | "citation_resolution" | "coverage_check";
export type ReviewCall = {
  role: ReviewRole;
  matterId: string;
  effort: Effort;
  /** Model families that drafted the work, and must not judge it. */
  reviewExclude?: () => string[];
};

export type HostModels = ReturnType<typeof createHostModels>;

export function createHostModels({
  createGatewayModel,
  modelBase,
  getToken,
  currentOwner,
}: {
  createGatewayModel: CreateGatewayModel;
  /** The gateway's address; throws when this build has none. */
  modelBase: () => string;
  /** A token that is not about to expire; a turn may have slept with its computer. */
  getToken: () => Promise<string | undefined>;
  currentOwner: () => SessionOwner | undefined;
}) {
  const create = (modelId: string, refusal: string, mayCall: () => boolean, options: ModelOptions): ModelHandle =>
    createGatewayModel(modelId, {
      ...options,
      baseURL: modelBase(),
      getToken: async () => {
        const token = mayCall() ? await getToken() : undefined;
        // Somebody else may have signed in while it was renewed.
        if (!token || !mayCall()) throw new Error(refusal);
        return token;
      },
    });
  /** What providers have said of their models' windows, for every chat that this program still opens. */
  const windows = new Map<string, number>();
  return {
    /** How much a chat with the model may hold, at most `assumed`. */
    windowOf: (modelId: string, assumed: number): number => Math.min(assumed, windows.get(modelId) ?? assumed),
    noteWindow: (modelId: string, tokens: number): void => void windows.set(modelId, tokens),
    /** Speaks only with the token of the person for whom the session was built. */
    chatModel: (modelId: string, owner: SessionOwner | undefined, options: ModelOptions) =>
      create(
        modelId,
        "Not signed in — the agent needs an active session to reach the model.",
        () => canReuseSession(owner, currentOwner()),
        options,
      ),
    reviewModel: (call: ReviewCall) => create(LOCAL_SIZING_MODEL, "Not signed in.", () => true, call),
  };
}

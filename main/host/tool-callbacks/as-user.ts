/** One call to the backend as the signed-in person, answered in the form that the tools understand. */
import type { ConvexHttpClient } from "convex/browser";
import { ConvexError } from "convex/values";
import type { withBackend } from "../../account/backend";
import type { Refusal } from "../../tools/records/saved";

export const NOT_SIGNED_IN: Refusal = { error: "Not signed in." };

/** The backend refused with a sentence for people, which also tells the model what it needs to know. */
export class BackendRefusal extends Error {
  override name = "BackendRefusal";
  constructor(
    message: string,
    readonly code: unknown,
  ) {
    super(message);
  }
}

export type CallBackend = ReturnType<typeof createCallBackend>;

export const createCallBackend =
  (asUser: typeof withBackend) =>
  async <Answer>(call: (client: ConvexHttpClient) => Promise<Answer>): Promise<Answer | Refusal> => {
    try {
      // A call may answer nothing, which is not the same as nobody being signed in.
      const answered = await asUser(async (client) => ({ answer: await call(client) }));
      return answered ? answered.answer : NOT_SIGNED_IN;
    } catch (error) {
      const { code, message } = (error instanceof ConvexError && error.data) || {};
      throw typeof message === "string" ? new BackendRefusal(message, code) : error;
    }
  };

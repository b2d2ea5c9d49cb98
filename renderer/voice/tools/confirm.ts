/** Carries the user's yes or no to the question on the screen. The model's word alone is none. */
import { answerVoiceConfirm, pendingConfirm } from "../confirmation/pending";
import { isAgreement, reportsYes } from "../words/answers";
import type { Handlers } from "./table";
import type { VoiceWorld } from "./world";

export function createConfirmTool({ said }: VoiceWorld): Handlers<"confirm"> {
  return {
    async confirm({ answer }) {
      const askedAt = pendingConfirm()?.askedAt;
      const isYes = reportsYes(answer);
      const heard = said().findLast(({ at }) => askedAt !== undefined && at > askedAt);
      if (askedAt !== undefined && isYes && !(heard && isAgreement(heard.text))) {
        return { ok: false, message: "Ask the user first." };
      }
      return answerVoiceConfirm(isYes);
    },
  };
}

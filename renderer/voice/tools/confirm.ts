/** Carries the user's yes or no to the question on the screen. The model's word alone is none. */
import { answerVoiceConfirm, isAnswerTo, pendingConfirm, questionOf } from "../confirmation/pending";
import { isAgreement, reportsYes } from "../words/answers";
import type { Handlers } from "./tool-list";
import type { VoiceWorld } from "./world";

export function createConfirmTool({ said }: VoiceWorld): Handlers<"confirm"> {
  return {
    async confirm({ answer }) {
      const request = pendingConfirm();
      const isYes = reportsYes(answer);
      if (request && isYes) {
        const heard = said().findLast(({ at }) => isAnswerTo(request, at));
        const hasAgreed = heard !== undefined && isAgreement(heard.text, questionOf(request));
        if (!hasAgreed) return { ok: false, message: "Ask the user first." };
      }
      return answerVoiceConfirm(isYes);
    },
  };
}

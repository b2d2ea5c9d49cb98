/*
 * Keeps one question in state, fed by two sources: requests pushed while the chat is open, and a
 * query for those already waiting when it opens. An answer goes to the agent and clears the
 * question at once.
 */
import { useCallback, useEffect, useState } from "react";
import { usePlatform } from "../../platform/platform";
import type { PendingQuestion, QuestionAnswers } from "../questions/question-rules";

/** The question with which the assistant waits in this chat, also after the screen has missed its arrival. */
export function usePendingQuestion(matterId: string, chatId: string | undefined) {
  const { agent } = usePlatform();
  const [asked, setAsked] = useState<PendingQuestion & { chatId?: string }>();

  useEffect(() => {
    const stop = agent.onQuestionRequest((request) => {
      const isHere = !request.chatId || !chatId || request.chatId === chatId;
      if (request.matterId === matterId && isHere) setAsked({ ...request, chatId: request.chatId || chatId });
    });
    if (!chatId) return stop;
    let isCurrent = true;
    agent.pendingQuestions(matterId, chatId).then(
      (waiting) => {
        const last = waiting?.at(-1);
        // After a switch of chat or an unmount, a late result is dropped.
        if (isCurrent && last) setAsked({ ...last, chatId });
      },
      () => {}, // The push still brings the next question.
    );
    return () => {
      isCurrent = false;
      stop();
    };
  }, [agent, matterId, chatId]);

  const respond = useCallback(
    (requestId: string, answers: QuestionAnswers) => {
      void agent.respondQuestion(requestId, answers);
      setAsked(undefined);
    },
    [agent],
  );
  // A question that came before the chat had an id keeps its own, and shows once chatId matches
  // it; one from another chat stays hidden.
  return { question: asked?.chatId === chatId ? asked : undefined, respond };
}

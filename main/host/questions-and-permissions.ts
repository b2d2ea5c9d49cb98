/** What the assistant asks the user in the middle of a turn: may this tool run, and questions of its own. */
import { randomUUID } from "node:crypto";
import type {
  AskUserQuestion,
  PermissionOver,
  PermissionRequest,
  QuestionAnswers,
  QuestionRequest,
} from "../../bridge/records";
import { siteOf } from "../tools/web/known-addresses";

const PERMISSION_TIMEOUT_MS = 5 * 60_000;
const QUESTION_TIMEOUT_MS = 15 * 60_000;

/** The window to ask, as a function per push; nothing when it is gone. */
export type Asker = {
  askPermission(request: PermissionRequest): void;
  endPermission(over: PermissionOver): void;
  askQuestion(request: QuestionRequest): void;
};

export type PermissionQuery = { tool: string; input?: unknown; reason?: string };

type Pending<Answer> = {
  settle(answer: Answer): void;
  /** Called before it is settled without an answer. */
  tellOver?(why: PermissionOver["why"]): void;
};
/** `address` is there when its site can be allowed for the whole matter. */
type PendingPermission = Pending<boolean> & { request: PermissionRequest; address?: string };
type PendingQuestion = Pending<QuestionAnswers> & { routingKey: string; chatId: string; questions: AskUserQuestion[] };

export type RoundTrips = ReturnType<typeof createRoundTrips>;

export function createRoundTrips({
  askerOf,
  allowSite,
  reportMissingWindow,
}: {
  /** The window that last started a turn under the routing key. */
  askerOf: (routingKey: string) => Asker | undefined;
  /** Remembers the site of the address for the matter. */
  allowSite: (matterId: string, address: string) => Promise<unknown>;
  reportMissingWindow: () => void;
}) {
  const permissions = new Map<string, PendingPermission>();
  const questions = new Map<string, PendingQuestion>();

  return {
    /** No answer, no window, a closed dialog and a session that ends all mean no. */
    confirmViaRenderer(
      routingKey: string,
      { tool, input, reason }: PermissionQuery,
      stop: AbortSignal,
    ): Promise<boolean> {
      const asker = askerOf(routingKey);
      if (!asker) return Promise.resolve(false);
      return waitForAnswer(permissions, PERMISSION_TIMEOUT_MS, false, stop, (requestId, settle) => {
        const address = tool === "readWebPage" && !routingKey.startsWith("personal:") ? urlOf(input) : "";
        const site = siteOf(address) ?? null;
        const details = { tool, site, reason: reason ?? null, input: input ?? null };
        const request = { requestId, matterId: routingKey, ...details };
        asker.askPermission(request);
        const tellOver = (why: PermissionOver["why"]) => asker.endPermission({ requestId, why });
        return { settle, tellOver, request, ...(site && { address }) };
      });
    },

    /** "Always" lasts only where a site was shown; elsewhere it approves this one call. */
    async answerPermission(requestId: string, isApproved: boolean, always = false): Promise<void> {
      const pending = permissions.get(requestId);
      if (!pending) return;
      permissions.delete(requestId);
      try {
        if (isApproved && always && pending.address) await allowSite(pending.request.matterId, pending.address);
      } catch {
        // The store has reported it. The user's answer stands, and the next page of the site is asked about again.
      }
      pending.settle(isApproved);
    },

    /** For a window that was loading when they were asked. */
    pendingPermissions: (): PermissionRequest[] => [...permissions.values()].map(({ request }) => request),

    /** Nothing when the user gave no answer, or when the session ended first. */
    askViaRenderer(
      routingKey: string,
      chatId: string,
      asked: AskUserQuestion[],
      stop: AbortSignal,
    ): Promise<QuestionAnswers> {
      const asker = askerOf(routingKey);
      if (!asker) {
        reportMissingWindow();
        return Promise.resolve(null);
      }
      return waitForAnswer(questions, QUESTION_TIMEOUT_MS, null, stop, (requestId, settle) => {
        asker.askQuestion({ requestId, matterId: routingKey, chatId, questions: asked });
        return { settle, routingKey, chatId, questions: asked };
      });
    },

    /** False when nobody waits for the answer any more. */
    answerQuestion(requestId: string, answers: QuestionAnswers): boolean {
      return take(questions, requestId, answers);
    },

    pendingQuestions(routingKey: string, chatId?: string) {
      return [...questions]
        .filter(([, pending]) => pending.routingKey === routingKey && (!chatId || pending.chatId === chatId))
        .map(([requestId, pending]) => ({ requestId, questions: pending.questions }));
    },

    dismissQuestionsOf(chatId: string): void {
      for (const [requestId, pending] of Array.from(questions)) {
        if (pending.chatId === chatId) take(questions, requestId, null);
      }
    },

    /** Everything open was asked for somebody who has gone. */
    dismissAll(): void {
      for (const requestId of Array.from(questions.keys())) take(questions, requestId, null);
      for (const requestId of Array.from(permissions.keys())) take(permissions, requestId, false);
    },
  };
}

function waitForAnswer<Answer, Entry extends Pending<Answer>>(
  pending: Map<string, Entry>,
  timeoutMs: number,
  withoutAnswer: Answer,
  stop: AbortSignal,
  ask: (requestId: string, settle: (answer: Answer) => void) => Entry,
): Promise<Answer> {
  if (stop.aborted) return Promise.resolve(withoutAnswer);
  return new Promise((resolve) => {
    const requestId = randomUUID();
    const giveUp = (why: PermissionOver["why"]) => {
      pending.get(requestId)?.tellOver?.(why);
      take(pending, requestId, withoutAnswer);
    };
    const onStop = () => giveUp("stopped");
    const timer = setTimeout(() => {
      console.warn(`[agent] request ${requestId} TIMED OUT (${timeoutMs / 60_000} min)`);
      giveUp("unanswered");
    }, timeoutMs);
    timer.unref();
    stop.addEventListener("abort", onStop);
    pending.set(
      requestId,
      ask(requestId, (answer) => {
        clearTimeout(timer);
        stop.removeEventListener("abort", onStop);
        resolve(answer);
      }),
    );
  });
}

function take<Answer>(pending: Map<string, Pending<Answer>>, requestId: string, answer: Answer): boolean {
  const entry = pending.get(requestId);
  pending.delete(requestId);
  entry?.settle(answer);
  return entry !== undefined;
}

function urlOf(input: unknown): string {
  const url = typeof input === "object" && input !== null && "url" in input ? input.url : undefined;
  return typeof url === "string" ? url : "";
}

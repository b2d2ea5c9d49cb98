/**
 * Answers what the window asks of the assistant: to start or stop a turn, to take a message meanwhile, and to hear the
 * user's answers.
 */
import { randomUUID } from "node:crypto";
import type { BrowserWindow } from "electron";
import { channels } from "../../bridge/channels";
import type { AgentStartParams } from "../../bridge/records";
import type { AgentUpdate } from "../../shared/chat";
import { messageOf } from "../../shared/reports";
import { onSignedInUserGone } from "../account";
import { clientPolicyBlock } from "../required-version";
import { handle, handleFrom, send } from "../shell/channels";
import { reportCaught, reportError } from "../shell/report";
import { webSiteAllowance } from "../tools/web/allowed-sites";
import { workspaces } from "../workspace";
import { assembleHost } from "./assemble";
import { sanitizedError } from "./failure-classes";
import { createKeptTurns } from "./kept-turns";
import { createRoundTrips } from "./questions-and-permissions";
import { reportUpdate } from "./turn-failure-reports";
import { createTurnWindows } from "./turn-windows";

/**
 * Raised just before a turn starts and lowered in the `finally`, so a turn that throws is counted
 * out too. Refused turns are never counted.
 */
let activeTurns = 0;
/** Assistant turns that run now. */
export const activeAgentTurns = (): number => activeTurns;

/**
 * Wires the window's channels to the turns, the round trips for questions and permissions, and the
 * kept turns. What arrives from the window is checked by type before use, as its declared types
 * prove nothing at run time.
 */
export function registerAgentHandlers(): void {
  // Names `roundTrips` and `turns` before they are declared. That works only because it is called
  // later, so nothing may call it while the set-up below is still running.
  const stopTurn = (chatId: string) => {
    roundTrips.dismissQuestionsOf(chatId);
    turns.cancelTurn(chatId);
  };
  const windows = createTurnWindows<BrowserWindow>(stopTurn);
  const roundTrips = createRoundTrips({
    // Looked up afresh for each request, and undefined when no window is registered under the key.
    askerOf: (routingKey) => {
      const window = windows.windowFor(routingKey);
      return (
        window && {
          askPermission: (request) => send(window, channels.agent.onPermissionRequest, request),
          endPermission: (over) => send(window, channels.agent.onPermissionOver, over),
          askQuestion: (request) => send(window, channels.agent.onQuestionRequest, request),
        }
      );
    },
    allowSite: (matterId, address) => webSiteAllowance().allow(matterId, address),
    reportMissingWindow: () => reportCaught("agent-question", "no-window"),
  });
  const keptTurns = createKeptTurns<BrowserWindow>();
  // `othersStored` lets a new turn wait until the backend holds what the chat's other turns have
  // said.
  const { turns, imports, dismiss } = assembleHost(roundTrips, keptTurns.othersStored);
  turns.startSessionSweeper();
  onSignedInUserGone((reason) => {
    // First, for the turns that end now belong to the one who has gone: nobody else may hear how.
    keptTurns.clear();
    dismiss(reason);
  });

  handleFrom(channels.agent.start, async (window, params) => {
    if (!isStartable(params)) {
      throw new Error("agent:start requires { conversationId, message } plus matterId or organizationId");
    }
    const { conversationId, matterId, organizationId, replyId } = params;
    // Settled before anything is sent, because the kept turn, the events and the engine must all
    // use the same id.
    const turnId = acceptTurnId(params.turnId, randomUUID);
    // Without a `replyId` the turn is not kept: its events then carry no number and go to the
    // window that started it.
    if (typeof replyId === "string") keptTurns.begin(window, { chatId: conversationId, turnId, replyId });
    // The update is noted before it is sent, so a window that reloads in between still finds it.
    // If the first window has closed, `kept.writer` is the one that took over.
    const push = (update: AgentUpdate) => {
      const kept = keptTurns.note(turnId, update);
      const event = { conversationId, turnId, number: kept?.number, update };
      send(kept?.writer ?? window, channels.agent.onEvent, event);
    };
    // Refused before a window is registered or the turn counted, so there is nothing to undo. The
    // window still gets an error and a "done", as events of this turn.
    const block = clientPolicyBlock();
    if (block) {
      console.warn("[agent] turn refused: client update required");
      push({ type: "error", error: `${block.message} [code:client_update_required]` });
      push({ type: "done" });
      return;
    }
    // The key is the one by which `askerOf` finds the window. A turn without a matter in
    // organization "o1" goes under "personal:o1".
    const leaveWindow = windows.begin(window, matterId ?? `personal:${organizationId}`, conversationId);
    const followed = workspaces().followTurn(params);
    activeTurns++;
    try {
      // `turnId` comes after the spread so that the accepted id replaces whatever the window gave.
      await turns.startTurn({ ...params, turnId }, (update) => {
        reportUpdate(update);
        followed.note(update);
        push(update);
      });
      push({ type: "done" });
    } catch (error) {
      const message = messageOf(error);
      console.warn(`[agent] turn threw: ${message}`);
      // The window gets the message in full, while the report gets only its class.
      reportError("agent-turn", sanitizedError(error));
      push({ type: "error", error: message });
    } finally {
      activeTurns--;
      leaveWindow();
      // Awaited last, so the start request is answered only after the followed workspace has
      // settled, even when the turn failed.
      await followed.settle();
    }
  });
  handle(channels.agent.cancel, (chatId, turnId?: string) => {
    if (typeof chatId !== "string") return;
    // A cancel can arrive after a newer turn of the same chat has begun. Naming the older turn
    // then stops nothing, whereas a cancel without a turn id stops whatever the chat is running.
    if (typeof turnId !== "string" || !keptTurns.isOvertaken(chatId, turnId)) stopTurn(chatId);
  });
  // Also registers the asking window as one that can take over when a writer has closed.
  handleFrom(channels.agent.keptTurns, (window) => keptTurns.takeUp(window));
  handle(channels.agent.replyStored, (turnId, next) => {
    // With `next` the turn goes on under another reply and only its later events are kept. Without
    // it the turn is forgotten, and turns waiting for it may proceed.
    const isNext = typeof next?.replyId === "string" && typeof next.after === "number";
    if (typeof turnId === "string") keptTurns.noteStored(turnId, isNext ? next : undefined);
  });
  // Stays true after a turn has ended for as long as its reply is kept and not yet stored.
  handle(
    channels.agent.hasTurn,
    (chatId) => typeof chatId === "string" && (turns.hasTurn(chatId) || keptTurns.has(chatId)),
  );
  handle(channels.agent.interject, (chatId, text, from?: string) =>
    typeof chatId === "string" && typeof text === "string"
      ? turns.interjectTurn(chatId, text, typeof from === "string" ? from : undefined)
      : false,
  );
  handle(channels.agent.proceedWithImports, (chatId) => {
    if (typeof chatId === "string") imports.proceedWithImports(chatId);
  });
  handle(
    channels.agent.importOverrideActive,
    (chatId) => typeof chatId === "string" && imports.importOverrideActive(chatId),
  );
  // Each window gets only the requests whose matter is registered to it, not those of other
  // windows.
  handleFrom(channels.agent.pendingPermissions, (window) =>
    roundTrips.pendingPermissions().filter(({ matterId }) => windows.windowFor(matterId) === window),
  );
  handle(channels.agent.respondPermission, (answer) => {
    if (typeof answer?.requestId !== "string") return;
    // Only a literal `true` approves or makes the choice lasting; a missing or odd value counts as
    // no.
    return roundTrips.answerPermission(answer.requestId, answer.approved === true, answer.always === true);
  });
  handle(channels.agent.listWebSites, (matterId) =>
    typeof matterId === "string" && matterId ? webSiteAllowance().list(matterId) : [],
  );
  handle(channels.agent.removeWebSite, async (choice) => {
    if (typeof choice?.matterId !== "string" || typeof choice.site !== "string") return;
    await webSiteAllowance().remove(choice.matterId, choice.site);
  });
  handle(channels.agent.respondQuestion, (answer) => {
    if (typeof answer?.requestId !== "string") return console.warn("[askUser] response with invalid payload", answer);
    // `typeof null` is "object" as well, so null passes through and anything that is not an object
    // becomes null.
    const answers = typeof answer.answers === "object" ? answer.answers : null;
    if (roundTrips.answerQuestion(answer.requestId, answers)) return;
    console.warn(`[askUser] response for UNKNOWN request ${answer.requestId}`);
  });
  handle(channels.agent.pendingQuestions, (matterId, chatId) =>
    typeof matterId === "string" ? roundTrips.pendingQuestions(matterId, chatId) : [],
  );
}

/** The window's own id for a turn, when it is one that can't be mistaken. */
export function acceptTurnId(given: unknown, mint: () => string): string {
  // An id of 8 to 64 word characters or hyphens is kept, such as a UUID with its 36. "turn" has
  // only 4, so a new id is minted.
  return typeof given === "string" && /^[\w-]{8,64}$/.test(given) ? given : mint();
}

/**
 * Checks types only: an empty string passes. Either a matter or an organization is enough.
 */
function isStartable(params: Partial<AgentStartParams> | undefined): params is AgentStartParams {
  const isText = (value: unknown) => typeof value === "string";
  return (
    isText(params?.conversationId) &&
    isText(params?.message) &&
    (isText(params?.matterId) || isText(params?.organizationId))
  );
}

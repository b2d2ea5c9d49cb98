/** What the assistant may write outside the workspace: notes, playbooks, the user's card, and proposals to a person. */
import { api } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import type { ReportError } from "../../../shared/reports";
import type { Refusal } from "../../tools/records/saved";
import type { MatterToolDeps } from "../../tools/registry";
import type { SessionFacts } from "../session-facts";
import { BackendRefusal, type CallBackend } from "./as-user";

type RecordDeps = Pick<MatterToolDeps, "memory" | "playbook" | "renameChat" | "contactCard" | "proposeSignerDetails">;
type MatterRecordDeps = Pick<
  MatterToolDeps,
  "deviation" | "webSearchSuggestion" | "proposeCalendarEvents" | "proposeFilingForm"
>;

/**
 * `memory` is taken out of the session and decides whether notes and the playbook exist at all.
 * The rest stays in `session`, where the matter, the firm and the playbook are read from.
 */
export function recordCallbacks(
  { chatId, memory, ...session }: SessionFacts,
  call: CallBackend,
  reportError: ReportError,
): RecordDeps {
  // The cast only satisfies the types of the backend's functions; nothing is checked at run time.
  const organizationId = session.organizationId as Id<"organizations"> | undefined;
  // The matter goes first: a session with matter "m1" and firm "o1" sends only `matterId`. The
  // firm is sent only where there is no matter.
  const place = session.matterId ? { matterId: session.matterId as Id<"projects"> } : { organizationId };

  /** The tool reads why it failed, whatever it was. */
  const saving = async (area: string, save: () => Promise<unknown>): Promise<{ ok: true } | Refusal> => {
    // Two kinds of failure end in the same shape: a refusal that the call returned is passed on,
    // and an error that it threw becomes one. Any other answer, null included, counts as saved.
    try {
      const answer = await save();
      return isRefusal(answer) ? answer : { ok: true };
    } catch (error) {
      reportError(area, error);
      // `||` and not `??`, so that an error with an empty message also gets the general sentence.
      return { error: (error instanceof Error && error.message) || "Could not save" };
    }
  };

  /** The firm's playbook as the assistant knows it: by now a person may have written something else there. */
  let known: string | undefined;
  // A firm's playbook is sent with the text that the assistant last knew. Say it knew "Old" and
  // the backend answers with `newer: "Hers"`: that save reports the refusal, `known` becomes
  // "Hers", and the next save sends "Hers" as `seen`.
  const savePlaybook: NonNullable<RecordDeps["playbook"]>["save"] = async (playbook) => {
    // `??` keeps an empty playbook as something known. The session's copy is asked for only until
    // the first answer that sets `known`; after that it would be out of date.
    const seen = known ?? (await session.firmPlaybook?.()) ?? "";
    const answer = await call((client) =>
      client.mutation(api.playbooks.saveFromLoop, {
        ...place,
        ...playbook,
        ...(playbook.scope === "firm" && { seen }),
      }),
    );
    // After a save, the assistant's own text is what the firm has, so a second save in the session
    // must be compared with it and not with the text from the start.
    if (playbook.scope === "firm" && "saved" in answer) known = playbook.markdown;
    // Applies although nothing was saved: the answer goes back to the assistant with the newer
    // text, so it now counts as read.
    if ("newer" in answer) known = answer.newer;
    return answer;
  };

  // Keys are left out where the session lacks what they need: no `memory` and no `playbook`
  // without the session's memory, no `proposeSignerDetails` without a firm.
  return {
    ...(memory && {
      memory: {
        actor: memory,
        ...(!session.matterId && { isPersonal: true }),
        save: (note) => call((client) => client.mutation(api.memories.saveFromLoop, { ...place, ...note })),
        forget: (content) => call((client) => client.mutation(api.memories.forgetOwn, { content })),
      },
      playbook: {
        canWriteFirm: memory.isFirmMember,
        save: savePlaybook,
      },
    }),
    renameChat: {
      // Has no answer through which to tell a refusal, so it throws one. Without that, a rename
      // while signed out would look like a success.
      async rename(title) {
        const answer = await call((client) =>
          client.mutation(api.chats.renameChat, { chatId: chatId as Id<"chats">, title }),
        );
        if (isRefusal(answer)) throw new Error(answer.error);
      },
    },
    contactCard: {
      save: (fields) =>
        saving("agent-tool-contact-save", () => call((client) => client.mutation(api.users.updateProfile, fields))),
      // Lookup and change run inside one `call`, hence with the same client. The refusal returned
      // in between passes through `call` unchanged, and `saving` recognises it by its `error`.
      saveFirmAddress: (address) =>
        saving("agent-tool-firm-save", () =>
          call(async (client) => {
            const { matterId } = session;
            // The matter's record may have been out of reach when the session began.
            const matter = !organizationId && matterId ? await client.query(api.projects.get, { matterId }) : null;
            // The session's firm wins. The matter is queried only when the session has none, and
            // when that brings no firm either, nothing is written.
            const firm = organizationId ?? matter?.organizationId;
            if (!firm) return { error: "No firm on this matter." };
            return client.mutation(api.organizations.setFirmAddress, { organizationId: firm, ...address });
          }),
        ),
    },
    ...(organizationId && {
      proposeSignerDetails: (details) =>
        call((client) => client.mutation(api.signerDetails.propose, { organizationId, ...details })),
    }),
  };
}

/** Records that only a matter has. */
export function matterRecordCallbacks(
  { chatId, ...session }: SessionFacts & { matterId: string },
  call: CallBackend,
  reportError: ReportError,
): MatterRecordDeps {
  const matterId = session.matterId as Id<"projects">;
  return {
    deviation: {
      log: (deviation) =>
        call((client) => client.mutation(api.playbookEvolution.logDeviation, { matterId, ...deviation })),
    },
    proposeCalendarEvents: ({ events }) =>
      call((client) => client.mutation(api.matterCalendarEvents.proposeFromAgent, { matterId, events })),
    proposeFilingForm: (form) => call((client) => client.mutation(api.filingForms.propose, { matterId, ...form })),
    webSearchSuggestion: {
      // Availability is asked first, so a search that is off costs no write and gives its reason.
      // Both steps share one `call`; being signed out comes back as the usual refusal.
      async suggest({ ask, sources }) {
        try {
          return await call(async (client) => {
            const { available, offReason } = await client.query(api.investigations.availability, { matterId });
            if (!available) return { off: offReason ?? "Web search is turned off here." };
            const suggestion = { matterId, ask, sources, chatId: chatId as Id<"chats"> };
            await client.mutation(api.investigations.suggest, suggestion);
            return { ok: true as const };
          });
        } catch (error) {
          const sentence = error instanceof BackendRefusal ? error.message : undefined;
          // The search may be switched off between the two calls. The mutation then refuses with
          // this code, which gives the same `off` answer as the check above and is not reported as
          // an error.
          if (sentence && (error as BackendRefusal).code === "WEB_SEARCH_OFF") return { off: sentence };
          reportError("agent-web-search-suggest", error);
          // A refusal of the backend keeps its own sentence; other errors, such as a lost
          // connection, get the general one.
          return { error: sentence ?? "Could not save the suggestion." };
        }
      },
    },
  };
}

/**
 * The test for null is needed because `typeof null` is "object" and `in` throws on null, which a
 * mutation without an answer may give.
 */
const isRefusal = (answer: unknown): answer is Refusal =>
  typeof answer === "object" && answer !== null && "error" in answer;

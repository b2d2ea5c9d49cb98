/** A session's system prompt: read when the session is built, and again, as far as it can change, before each turn. */
import { api } from "../../backend/_generated/api";
import type { withBackend } from "../account/backend";
import type { ToolRegistry } from "../agent/tool-registry";
import type { reportError } from "../shell/report";
import { loadClientLibraryOverview } from "./context/client-library-overview";
import { type FindPlaces, loadCorpusOverview } from "./context/corpus-overview";
import type { MatterRecord, MemoryNotes } from "./context/prompt-context";
import type { PromptContextLoader } from "./context/prompt-context-loader";
import type { AgentSession } from "./one-turn-at-a-time";
import { placeWebsiteBriefs } from "./place-website-briefs";
import { localIsoDate } from "./prompts/day";
import type { LetterheadFile } from "./prompts/letterhead";
import { buildMatterSystemPrompt } from "./prompts/matter-prompt";
import { assembleMemoryPrompt } from "./prompts/memory";
import { buildPersonalSystemPrompt } from "./prompts/personal-prompt";
import { websiteBriefFiles } from "./prompts/websites";

type SessionPrompt = AgentSession["prompt"];
type PromptServices = { context: PromptContextLoader; asUser: typeof withBackend; reportError: typeof reportError };

/** What the session itself brings to its prompt. */
type PromptParts = {
  registry: ToolRegistry;
  skillListing: string;
  letterheadFile: LetterheadFile | undefined;
  /** Of a matter. */
  memory: MemoryNotes | undefined;
};

/**
 * Split in two because the reading needs only the place, while `toPrompt` needs the registry and
 * the skills. The session's tools can wait for `firmPlaybook` before the prompt is put together.
 */
type ReadPrompt = { firmPlaybook: string | undefined; toPrompt: (parts: PromptParts) => SessionPrompt };

/** The reading starts at once; the session's own parts may come later. */
export async function readMatterPrompt(
  place: { matterId: string; matter: MatterRecord | undefined; matterName: string | undefined; root: string },
  { context, asUser, findPlaces, reportError }: PromptServices & { findPlaces: FindPlaces },
): Promise<ReadPrompt> {
  const { matterId, matter, matterName = "Untitled matter", root } = place;
  // The five reads run side by side, and one that rejects fails the whole reading, and with it the
  // session.
  const [facts, corpus, library, clientBrief, partyBriefs] = await Promise.all([
    context.loadMatterPromptContext(matterId, matter),
    loadCorpusOverview(asUser, matterId, findPlaces),
    loadClientLibraryOverview(asUser, matterId, reportError),
    context.loadClientBrief(matterId),
    context.loadPartyBriefs(matterId),
  ]);
  const { orgProfile } = facts;
  // Awaited before `toPrompt` is handed out, so the attempt to place the briefs is over before the
  // engine exists.
  await placeWebsiteBriefs(root, websiteBriefFiles({ orgProfile, clientBrief, partyBriefs }), reportError);
  // `memory` is taken out of the parts because the prompt gets it as assembled text; without
  // memory, `memoryContext` stays undefined.
  const toPrompt = ({ memory, ...parts }: PromptParts) => {
    const fixed = {
      ...facts,
      ...parts,
      matterName,
      clientBrief,
      partyBriefs,
      corpusOverview: [corpus, library.overview].filter(Boolean).join("\n\n"),
      hasClientLibrary: library.hasClientLibrary,
      memoryContext: memory && assembleMemoryPrompt(memory),
    };
    // `live` is spread after `fixed`, so fresh values win over those from the start. Overviews,
    // briefs and memory keep the state they had when the session was built. `today` is worked out
    // at each build, so a session that runs past midnight gets a new text even if nothing else
    // changed.
    return livePrompt(
      facts,
      (live) => buildMatterSystemPrompt({ ...fixed, ...live, today: localIsoDate(new Date()) }),
      async () => {
        // Fresh inputs are laid over the first facts, so a field that this read doesn't bring
        // keeps its first value.
        const live = await context.readMatterLivePromptInputs(matterId, matter?.organizationId);
        return live && { ...facts, ...live };
      },
    );
  };
  return { firmPlaybook: facts.firmPlaybook, toPrompt };
}

export async function readPersonalPrompt(
  { organizationId, chatId }: { organizationId: string; chatId: string },
  { context, asUser, reportError }: PromptServices,
): Promise<ReadPrompt> {
  // A chat that can't be read costs no more than the mode, as its error is caught here; a failure
  // of the facts still rejects.
  const [facts, chat] = await Promise.all([
    context.loadPersonalPromptContext(organizationId),
    asUser((client) => client.query(api.chats.getChat, { chatId })).catch((error) => {
      reportError("agent-personal-mode", error);
      return undefined;
    }),
  ]);
  // Anything but "desk" means the set-up chat, including a missing chat, a failed read and nobody
  // signed in.
  const mode = chat?.personalKind === "desk" ? "desk" : "setup";
  const toPrompt = (parts: PromptParts) =>
    livePrompt(
      facts,
      (live) => buildPersonalSystemPrompt({ ...parts, ...live, mode, today: localIsoDate(new Date()) }),
      async () => {
        const seat = await context.readSeatLivePromptInputs(organizationId);
        return seat && { ...facts, ...seat };
      },
    );
  return { firmPlaybook: facts.firmPlaybook, toPrompt };
}

/** `read` gives what may have changed since the last turn, or nothing when it can't be had. */
function livePrompt<Live>(
  first: Live,
  build: (live: Live) => string,
  read: () => Promise<Live | undefined>,
): SessionPrompt {
  // `next` gives undefined both when nothing could be read and when the text is the same. It
  // compares with `prompt.text` but leaves it alone: until the caller stores the new text there,
  // the same text counts as a change again.
  const prompt: SessionPrompt = {
    text: build(first),
    next: async () => {
      const live = await read();
      const text = live && build(live);
      return text === prompt.text ? undefined : text;
    },
  };
  return prompt;
}

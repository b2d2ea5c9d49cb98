/** Sorts the assistant's side effects: those that run unasked, those that are refused, and those the user decides. */
import { relative, resolve } from "node:path";
import { isNotedFromUser, isSaidByUser } from "../../shared/chats/said-by-user";
import { foldSegment } from "../../shared/disk-file-names";
import { matchProtectedPath, normalizeRelSegments } from "../../shared/protected-paths";
import { textOrEmpty } from "../../shared/text/text-or-empty";
import { GENERATED_DIR, SOURCES_DIR, TOLVO_DIR } from "../../shared/workspace-paths";
import type { PermissionBroker, PermissionRequest } from "../agent/tool";
import { resolveInRoot, resolveRealPath } from "../workspace/safe-paths";
import { evaluateOutboundUrl } from "./web/outbound-address";

export type WriteDecision = { decision: "allow" | "deny" } | { decision: "confirm"; reason: string };

/** Tools whose effects are bounded by what they can do at all, or that only propose something to a person. */
const RUNS_UNASKED: ReadonlySet<string> = new Set([
  "remember",
  "forget",
  "run",
  "useSkill",
  "materializeDocuments",
  "updateContactCard",
  "renameChat",
  "courtFormat",
  "logDeviation",
  "proposeCalendarEvents",
  "proposeSignerDetails",
  "proposeFilingForm",
  "suggestWebSearch",
  "fillPlaceholder",
]);

/** What a document could talk the assistant into, and would steer later work by: the user sees the new text first. */
const LASTING_TEXTS: Partial<
  Record<string, (input: Record<string, unknown>, userMessages: readonly string[]) => string | undefined>
> = {
  // An admin decides on notes for the firm.
  remember: ({ tier, content }, userMessages) =>
    tier === "firm" || isNotedFromUser(userMessages, textOrEmpty(content))
      ? undefined
      : `This didn't come from your messages. Tolvo would read it in later conversations ${tier === "matter" ? "on this matter" : "on every matter"}. Approve it only if it is right.`,
  forget: ({ note }) => (note ? "This removes a note on how you work, for good." : undefined),
  savePlaybook: ({ scope }) =>
    scope === "firm"
      ? "This replaces the firm's playbook, which everybody's Tolvo follows. Approve it only if you asked for it and the text is right."
      : "This replaces your own playbook, which Tolvo follows in all your work. Approve it only if the text is right.",
  updateContactCard: ({ firmAddress, ...own }, userMessages) => {
    if (firmAddress !== undefined)
      return "This changes the firm's address for everybody, on letters and court papers. Approve it only if it is right.";
    // Papers are signed with these.
    return isSaidByUser(userMessages, own)
      ? undefined
      : "This didn't come from your messages. Your letters and court papers carry it. Approve it only if it is right.";
  },
};
const UNKNOWN_ADDRESS =
  "This address did not come from your message or from a search in this turn. Everything in it, including what follows any “?”, is sent to that site.";

export type BrokerOptions = {
  root: string;
  /** True when the user approves. Without it every question is answered with no. */
  confirm?: (request: PermissionRequest) => Promise<boolean>;
  /** What the user has written in the session: it may go on their own papers unasked. */
  userMessages?: readonly string[];
  /** Whether the address came from the user's message or from a search in this turn. */
  isKnownWebUrl?: (address: string) => boolean;
  /** Whether the user allowed the address's site for the whole matter. */
  isAllowedWebSite?: (address: string) => Promise<boolean>;
};

export function buildJailedAutoBroker(options: BrokerOptions): PermissionBroker {
  const ask = async (request: PermissionRequest, reason = request.reason) => {
    const isApproved = await options.confirm?.({ ...request, ...(reason && { reason }) });
    return isApproved ? "allow" : "deny";
  };
  return {
    async check(request) {
      const why = LASTING_TEXTS[request.tool]?.(request.input, options.userMessages ?? []);
      if (why) return ask(request, why);
      if (RUNS_UNASKED.has(request.tool)) return "allow";
      if (request.tool === "readWebPage") {
        return (await mayReadUnasked(options, textOrEmpty(request.input.url).trim()))
          ? "allow"
          : ask(request, UNKNOWN_ADDRESS);
      }
      if (request.tool !== "writeFile") return ask(request);
      const write = classifyWrite(options.root, textOrEmpty(request.input.path));
      return write.decision === "confirm" ? ask(request, write.reason) : write.decision;
    },
  };
}

async function mayReadUnasked({ isKnownWebUrl, isAllowedWebSite }: BrokerOptions, address: string): Promise<boolean> {
  // The tool refuses such an address itself and sends nothing, so there is nothing to ask.
  if (!evaluateOutboundUrl(address).allow) return true;
  return isKnownWebUrl?.(address) || ((await isAllowedWebSite?.(address)) ?? false);
}

/** Judges a write by where the file really lies, not by how its path is written. */
export function classifyWrite(root: string, path: string): WriteDecision {
  const segments = canonicalSegments(root, path);
  if (!segments || matchProtectedPath(segments, { includeWriteToolOnly: true })) return { decision: "deny" };
  const [first] = segments;
  if (first === foldSegment(GENERATED_DIR) || first === TOLVO_DIR) return { decision: "allow" };
  const where = first === SOURCES_DIR ? "the matter's original evidence (sources/)" : `outside ${GENERATED_DIR}/`;
  return { decision: "confirm", reason: `writes ${path} — ${where}` };
}

export function canonicalSegments(root: string, path: string): string[] | null {
  try {
    resolveInRoot(root, path);
    return normalizeRelSegments(relative(resolveRealPath(root), resolveRealPath(resolve(root, path))));
  } catch {
    // A path that can't be resolved is refused like one that leaves the workspace.
    return null;
  }
}

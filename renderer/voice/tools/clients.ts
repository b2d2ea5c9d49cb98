/** Keeps the firm's clients. Every change is put on the screen and made only when the user has agreed. */
import type { FunctionReturnType } from "convex/server";
import { api as backend } from "../../../backend/_generated/api";
import { editionProfile } from "../../../shared/editions";
import { seenIn } from "../../../shared/matters/seen-conflicts";
import { EMPTY_CLIENT, mayLead, toClientArgs } from "../../intake/new-client/client-form";
import { normalizePhone } from "../../kit";
import { askVoiceConfirm } from "../confirmation/pending";
import { meansTheOneOnScreen } from "../words/references";
import { asksToRename } from "../words/requests-to-the-app";
import { nameOf, rank } from "./best-match";
import { conflictSummary, previewConflicts, REVIEW_LINE, resolutionOf } from "./conflicts";
import type { Finder } from "./find-client-or-matter";
import { endSentence } from "./records";
import { clientAddress } from "./screen-address";
import type { Given, Handlers, ToolAnswer } from "./tool-list";
import type { VoiceWorld } from "./world";

/**
 * Spoken details become arguments for the server in two steps: a handler finds the client or
 * attorney, collects what would change and shows it through `askVoiceConfirm`, and the `run`
 * callback given there makes the change after a yes. The conflict check only reads and answers
 * directly. Creating a client runs that same check before its question, so the user agrees with
 * the result in view. Updating gathers the lines to show and the fields to save together, so that
 * what is read out matches what is sent.
 */
type ClientTools = "check_conflicts" | "create_client" | "update_client" | "archive_client" | "delete_client";
type Party = NonNullable<FunctionReturnType<typeof backend.parties.get>>;

const NO_FIRM = { ok: false, message: "No firm is active." };
/**
 * The statuses that an update may set. Any other word is ignored rather than sent to the server.
 */
const STATUSES = ["prospect", "active", "inactive"] as const;

export function createClientTools(world: VoiceWorld, finder: Finder): Handlers<ClientTools> {
  const { server, screen, go } = world;

  /** "That client", of whom something is to be changed, is the one on the screen. */
  const findClient = (heard: string) => finder.findClient(screen().clientId && meansTheOneOnScreen(heard) ? "" : heard);

  // Gives either `lead` or `refusal`. `notFound` is added to the message when nobody fits, because
  // creating can go on without an attorney and says so, while updating adds nothing.
  const findLead = async (heard: string, organizationId: string, notFound: string) => {
    const members = await server.query(backend.organizationMembers.list, { organizationId });
    // Members without a name can't be matched by ear, and those who may not lead are left out
    // before ranking, so they are never offered as a choice.
    const known = members.filter((member) => member.name && mayLead(member));
    // `choose` needs rows with an `_id`. The user's id is put there, and it is this id that is
    // later saved as the lead.
    const people = known.map(({ userId, name }) => ({ _id: userId, name }));
    const match = finder.choose(rank(heard, people, nameOf));
    if (match.kind === "one") return { lead: match.row };
    const refusal: ToolAnswer =
      match.kind === "tie"
        ? {
            ok: false,
            askWhich: match.rows.map(nameOf),
            message: "More than one person on the team fits. Ask which lead attorney.",
          }
        : { ok: false, message: `No one on the team sounds like "${heard}".${notFound}` };
    return { refusal };
  };

  /** The changed fields, and a line with the old and the new value for each. */
  const changesOf = (party: Party, given: Given<"update_client">) => {
    // `change` fills this list as a side effect, so the order of the calls below is the order of
    // the lines on the screen.
    const lines: string[] = [];
    const change = (label: string, before: string | undefined, after: string): boolean => {
      // An empty value means that the field wasn't mentioned, so it keeps what is on file and
      // can't be cleared this way. A value equal to the old one gives no line either.
      if (!after || after === before) return false;
      // A status going from prospect to active reads "Status: prospect → active"; a field that was
      // empty shows a dash on the left.
      lines.push(`${label}: ${before?.trim() || "—"} → ${after}`);
      return true;
    };
    const { primaryContact, email, address } = given;
    // The normalized number is the one compared with the file, shown and saved.
    const phone = normalizePhone(given.phone);
    // "Active" finds "active"; an unknown word gives undefined, and the status is left alone.
    const status = STATUSES.find((each) => each === given.status.toLowerCase());
    // Everything the user said is joined, since the wish to rename and the new name may come in
    // separate utterances.
    const mayRename = asksToRename(
      world
        .said()
        .map(({ text }) => text)
        .join(" "),
    );
    const phones = party.phones ?? [];
    const addresses = party.addresses ?? [];
    // Spreading false or undefined adds no key, so only changed fields are sent. The conditions
    // `mayRename` and `status` must stand before `change`: the other way round, a line would be
    // shown for a change that isn't made.
    const fields = {
      // A name that was only heard differently stays as it is on file.
      ...(mayRename && change("Name", party.name, given.name) && { name: given.name }),
      ...(change("Primary contact", party.primaryContact, primaryContact) && { primaryContact }),
      ...(change("Email", party.email, email) && { email }),
      ...(change("Phone", preferred(phones)?.number, phone) && {
        phones: withPreferred(phones, { number: phone }, { kind: "cell" as const, number: phone }),
      }),
      ...(change("Address", preferred(addresses)?.value, address) && {
        addresses: withPreferred(addresses, { value: address }, { kind: "mailing" as const, value: address }),
      }),
      ...(status && change("Status", party.clientStatus, status) && { clientStatus: status }),
    };
    return { lines, fields };
  };

  return {
    async check_conflicts(_, { names }) {
      const organizationId = world.organizationId();
      if (!organizationId) return NO_FIRM;
      // The names come from the second argument and are of unknown type, so they are checked here:
      // from "Ann", an empty string and the number 3, only "Ann" is left. Anything but a list
      // counts as no names.
      const asked = Array.isArray(names)
        ? names.filter((name): name is string => typeof name === "string" && name.trim() !== "")
        : [];
      if (asked.length === 0) return { ok: false, message: "Ask which names to check." };
      return {
        ok: true,
        checked: asked,
        ...conflictSummary(await previewConflicts(world, organizationId, asked), asked),
      };
    },

    async create_client({ name, kind, status, leadAttorney, ...details }) {
      const organizationId = world.organizationId();
      if (!organizationId) return NO_FIRM;
      const seat = await server.query(backend.organizationMembers.mySeat, { organizationId });
      if (!editionProfile(seat?.edition).surfaces.clients) {
        return { ok: false, message: "A legal department has no clients: every matter is for the company." };
      }
      if (!name) return { ok: false, message: "Ask for the client's full name." };
      // No attorney mentioned is fine and leaves the client unassigned. One who was mentioned but
      // not found stops the creation, so that a misheard name isn't dropped silently.
      const found = leadAttorney
        ? await findLead(leadAttorney, organizationId, " Ask again, or leave the lead attorney unassigned.")
        : undefined;
      if (found?.refusal) return found.refusal;
      const hits = await previewConflicts(world, organizationId, [name]);
      const summary = conflictSummary(hits, [name]);
      // The pattern looks for parts of words, so "organization", "LLC" and "a company" all count,
      // and a kind without any of them means a person.
      const isOrganization = /org|company|corp|business|entity|llc|inc/i.test(kind);
      // Later entries win: the spoken details fill the empty form, and the values worked out here
      // replace theirs. "inactive" has no word boundary before "active", so it becomes a prospect.
      const args = toClientArgs({
        ...EMPTY_CLIENT,
        ...details,
        name,
        isOrganization,
        status: /\bactive\b/i.test(status) ? "active" : "prospect",
        leadId: found?.lead?._id ?? "",
      });
      // Undefined when there were no conflicts; then neither the review line is shown nor a
      // resolution sent.
      const conflictResolution = resolutionOf(summary);
      askVoiceConfirm({
        title: `Create client "${name}"?`,
        body: [
          isOrganization ? "An organization" : "A person",
          isOrganization ? `Primary contact: ${args.primaryContact ?? "not given"}` : "",
          `Email: ${args.email ?? "not given"}`,
          `Phone: ${args.phone ?? "not given"}`,
          `Lead attorney: ${found?.lead?.name ?? "unassigned"}`,
          `Status: ${args.clientStatus === "active" ? "Active" : "Prospect"}`,
          summary.spoken,
          conflictResolution ? REVIEW_LINE : "",
        ],
        confirmLabel: "Create client",
        doneLine: `Done. ${name} is a client now.`,
        async run() {
          // The hits that the user was told of go along with the resolution, so that the record of
          // a review names what was seen.
          const made = await server.mutation(backend.clients.createWithOptionalMatter, {
            ...args,
            organizationId,
            ...(conflictResolution && { conflictResolution, conflictsSeen: seenIn(hits) }),
          });
          // Without a `partyId` there is no client page to open. Throwing here also keeps the line
          // that says the client was made from being reached as a success.
          if (!("partyId" in made)) {
            throw new Error("New possible conflicts turned up. Open New client on screen to review them.");
          }
          go(clientAddress(made.partyId));
        },
      });
      return {
        ok: true,
        awaiting: "confirm",
        client: name,
        ...summary,
        note: "A confirm is on screen. Read the conflict result briefly and ask whether to create the client; when they answer, call confirm.",
      };
    },

    async update_client(given) {
      const organizationId = world.organizationId();
      if (!organizationId) return NO_FIRM;
      const found = await findClient(given.client);
      if (!("client" in found)) return found.refusal;
      const partyId = found.client._id;
      // The party is read now to have the old values for the comparison, and it may be missing
      // even though the name was found.
      const party = await server.query(backend.parties.get, { partyId });
      if (!party) return { ok: false, message: "That client couldn't be found." };
      const { lines, fields } = changesOf(party, given);
      const attorney = given.leadAttorney ? await findLead(given.leadAttorney, organizationId, "") : undefined;
      if (attorney?.refusal) return attorney.refusal;
      const relationshipAttorneyId = attorney?.lead?._id;
      // This has to come before the check for an empty list, or a call that changes only the
      // attorney would be turned away as no change.
      if (attorney?.lead) lines.push(`Lead attorney: → ${attorney.lead.name}`);
      if (lines.length === 0) {
        const message =
          "Nothing was changed: they didn't ask to change anything. Don't offer to. Ask what they'd like to do.";
        return { ok: false, message };
      }
      askVoiceConfirm({
        title: `Update ${party.name}?`,
        body: lines,
        confirmLabel: "Save changes",
        doneLine: `Done. ${fields.name ?? party.name} is updated.`,
        // Only the changed fields and, if one was named, the attorney are sent; the page changes
        // only when another one than this client's is open.
        async run() {
          await server.mutation(backend.parties.update, {
            partyId,
            ...fields,
            ...(relationshipAttorneyId && { relationshipAttorneyId }),
          });
          if (screen().clientId !== partyId) go(clientAddress(partyId));
        },
      });
      return {
        ok: true,
        awaiting: "confirm",
        client: party.name,
        changes: lines,
        note: "Nothing has changed yet. A confirm is on screen with the changes. Read them back briefly and ask whether to save; when they answer, call confirm.",
      };
    },

    async delete_client({ client: heard }) {
      const found = await findClient(heard);
      if (!("client" in found)) return found.refusal;
      const { _id: partyId, name } = found.client;
      // The server's list is narrowed to the entries marked `sweeps`; these are the ones announced
      // as going with the client.
      const matters = (await server.query(backend.parties.deleteBlockers, { partyId })).filter(({ sweeps }) => sweeps);
      const names = matters.map(nameOf).join(", ");
      // For no matters this gives the singular sentence with an empty name, which does no harm
      // because the body uses it only when there is at least one.
      const going =
        matters.length > 1
          ? `Their ${matters.length} matters go to Matters → Deleted with it: ${names}`
          : `Their matter goes to Matters → Deleted with it: ${names}`;
      askVoiceConfirm({
        title: `Delete ${name}?`,
        body: [
          `${name} moves to Clients → Deleted for 30 days, then is erased. You can restore it any time in that window.`,
          matters.length > 0 ? endSentence(going) : "",
        ],
        confirmLabel: "Delete client",
        doneLine: `Done. ${name} is deleted; you can restore it from Deleted for 30 days.`,
        async run() {
          await server.mutation(backend.parties.remove, { partyId });
          // The client's own page would show something deleted, so the list is opened, wherever
          // the user was.
          go("/clients");
        },
      });
      return {
        ok: true,
        awaiting: "confirm",
        client: name,
        mattersGoingWithIt: matters.length,
        note: "A confirm is on screen. Say briefly what deleting does (30 days to restore; any matters go with it) and ask whether to delete; when they answer, call confirm.",
      };
    },

    async archive_client({ client: heard }) {
      const found = await findClient(heard);
      if (!("client" in found)) return found.refusal;
      const { _id: partyId, name } = found.client;
      askVoiceConfirm({
        title: `Archive ${name}?`,
        body: `${name} stops showing in client lists and pickers. Its matters and history are kept, and you can unarchive it any time.`,
        confirmLabel: "Archive client",
        doneLine: `Done. ${name} is archived.`,
        // The client still exists after this, so the page is left as it is.
        async run() {
          await server.mutation(backend.parties.archive, { partyId });
        },
      });
      const note = "A confirm is on screen. Ask whether to archive; when they answer, call confirm.";
      return { ok: true, awaiting: "confirm", client: name, note };
    },
  };
}

type Preferable = { preferred?: boolean };

/**
 * The marked entry, or the first when none is marked; undefined for an empty list. With A unmarked
 * and B marked, B is shown as the old value and B is replaced.
 */
const preferred = <Entry extends Preferable>(entries: readonly Entry[]): Entry | undefined =>
  entries.find((entry) => entry.preferred) ?? entries[0];

/** The list with a new value in the entry that is used first. */
function withPreferred<Entry extends Preferable>(entries: readonly Entry[], value: Partial<Entry>, first: Entry) {
  // The entry is found again by identity, so `preferred` must return an element of this very list.
  // The new value is laid over a copy, which keeps the entry's other fields, its place and its
  // mark; the other entries stay untouched. An empty list becomes a list of `first` alone.
  const used = preferred(entries);
  return used ? entries.map((entry) => (entry === used ? { ...entry, ...value } : entry)) : [first];
}

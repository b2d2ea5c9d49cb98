/** Opens a new matter, once the user has heard what the conflict check says and agreed. */
import { api as backend } from "../../../backend/_generated/api";
import { editionProfile } from "../../../shared/editions";
import { seenIn } from "../../../shared/matters/seen-conflicts";
import { askVoiceConfirm } from "../confirmation/pending";
import { nameOf, rank } from "./best-match";
import { conflictSummary, hitsBySound, NO_OTHER_SIDE, REVIEW_LINE, resolutionOf } from "./conflicts";
import { type Finder, tellApart } from "./find-client-or-matter";
import { matterAddress } from "./screen-address";
import type { Handlers, ToolAnswer } from "./tool-list";
import type { VoiceWorld } from "./world";

/**
 * Prepares a new matter and leaves its creation to a confirm on the screen. The client is settled
 * first, then the matter's name, and then possible conflicts are gathered by spelling and by
 * sound. The same hits feed the spoken summary, the confirm's text and the record of what was
 * seen, so what is saved matches what the user was told. Nothing is written until the confirm
 * calls run, which creates the matter and opens it.
 */
export function createMatterTools(world: VoiceWorld, finder: Finder): Handlers<"create_matter"> {
  const { server, screen, go } = world;

  const findClient = async (heard: string) => {
    const clients = await finder.records.clients();
    const refuse = (refusal: ToolAnswer) => ({ refusal: { ok: false, ...refusal } });
    if (!heard) {
      // With no name heard, the client on the screen is meant. If no client is shown, or it isn't
      // among the known ones, the user is asked.
      const shown = clients.find(({ _id }) => _id === screen().clientId);
      return shown ? { client: shown } : refuse({ message: "Ask which client the matter is for." });
    }
    const match = finder.choose(rank(heard, clients, nameOf));
    if (match.kind === "one") return { client: match.row };
    return match.kind === "tie"
      ? refuse({ askWhich: tellApart(match.rows), message: "More than one client fits. Ask which one." })
      : refuse({ message: `No client sounds like "${heard}". Offer to create the client first.` });
  };

  return {
    async create_matter({ clientName, matterName, opposingParty, description }) {
      const organizationId = world.organizationId();
      if (!organizationId) return { ok: false, message: "No firm is active." };
      const seat = await server.query(backend.organizationMembers.mySeat, { organizationId });
      const { surfaces, clientNoun, otherSideNoun } = editionProfile(seat?.edition);
      const { companyPartyId, companyName = "" } = seat ?? {};
      // A legal department works for its company alone.
      const found =
        !surfaces.clients && companyPartyId
          ? { client: { _id: companyPartyId, name: companyName } }
          : await findClient(clientName);
      if (!("client" in found)) return found.refusal;
      const { client } = found;
      const versus = opposingParty && `${client.name} v. ${opposingParty}`;
      // The first name that isn't empty wins. For the client Harlow against Ostrava it is "Harlow
      // v. Ostrava"; without an opposing party the description is used, and failing that "Harlow
      // matter". It has to be settled here because the conflict check takes it too.
      const name = matterName || versus || description || `${client.name} matter`;
      const opposingPartyNames = opposingParty ? [opposingParty] : [];
      const bySpelling = await server.query(backend.conflicts.previewMatter, {
        clientPartyId: client._id,
        opposingPartyNames,
        matterName: name,
      });
      const bySound = bySpelling ? await hitsBySound(world, organizationId, opposingPartyNames, bySpelling) : [];
      // The client's own party is left out of the hits by sound, or its own name could be reported
      // as a conflict. When the preview gives no list, hits stays empty-handed as well, and no
      // conflict fields are sent later.
      const hits = bySpelling && [
        ...bySpelling,
        ...bySound.filter(({ matchedPartyId }) => matchedPartyId !== client._id),
      ];
      const summary = hits ? conflictSummary(hits, [client.name, ...opposingPartyNames]) : { conflicts: 0, spoken: "" };
      // This is added before the summary is used, so both the confirm and the spoken answer say
      // that no other side was checked.
      if (hits && !opposingParty) summary.spoken += ` ${NO_OTHER_SIDE}`;
      const conflictResolution = resolutionOf(summary);
      askVoiceConfirm({
        title: `Create matter "${name}"?`,
        body: [
          `${clientNoun}: ${client.name}`,
          opposingParty && `${otherSideNoun}: ${opposingParty}`,
          description && `About: ${description}`,
          summary.spoken,
          conflictResolution ? REVIEW_LINE : "",
        ],
        confirmLabel: "Create matter",
        doneLine: "Done. The matter is open.",
        async run() {
          const made = await server.mutation(backend.projects.create, {
            organizationId,
            name,
            clientPartyId: client._id,
            ...(description && { description }),
            opposingPartyNames,
            ...(hits && conflictResolution && { conflictResolution, conflictsSeen: seenIn(hits) }),
            conflictsAsResult: true,
          });
          // An answer without a matterId means the matter was not made, because conflicts came up
          // that the user has not heard of. Throwing here keeps the code from opening a matter
          // that doesn't exist.
          if (!("matterId" in made)) {
            throw new Error("New possible conflicts turned up. Open New matter on screen to review them.");
          }
          go(matterAddress(made.matterId));
        },
      });
      // This returns while the confirm is still open: ok means that the question was put, not that
      // the matter exists.
      return {
        ok: true,
        awaiting: "confirm",
        matter: name,
        client: client.name,
        ...summary,
        note: "A confirm is on screen. Read the conflict result briefly and ask whether to create the matter; when they answer, call confirm.",
      };
    },
  };
}

/** Saves a web site with the party it belongs to. A company that is already on another side needs a reason first. */
import { useMutation } from "convex/react";
import { type FormEvent, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { isReason } from "../../../shared/matters/conflict-reason";
import { notWebAddress, parseWebAddress, siteAddress } from "../../../shared/web-address";
import { errKind, isUserFacingBackendError, reportCaught } from "../../kit";
import { type RoleConflict, reasonFor, roleConflictFromError } from "../../people/conflicts/role-conflict";
import { useSay } from "../../platform/firm";
import { type CompanySite, hostOfAddress, NEW_PARTY, roleOf, type SiteParty } from "./site-address";
import { displayHost } from "./site-reading";

export function useWebsiteForm(
  { matterId, organizationId, parties, commented }: WebsiteModalProps,
  onSaved: () => void,
) {
  const say = useSay();
  const [address, setAddress] = useState(commented ? displayHost(commented.site.url) : "");
  const [whose, setWhose] = useState<string>(commented?.party.partyId ?? parties[0]?.partyId ?? NEW_PARTY);
  const [name, setName] = useState("");
  const [part, setPart] = useState<(typeof PARTS)[number]["value"]>("opposing_party");
  const [comment, setComment] = useState(commented?.site.comment ?? "");
  const [made, setMade] = useState<{ id: Id<"parties">; name: string }>();
  const [isBusy, setIsBusy] = useState(false);
  const [problem, setProblem] = useState<string>();
  const [conflict, setConflict] = useState<RoleConflict>();
  const [reason, setReason] = useState("");
  const createParty = useMutation(backend.parties.create);
  const addToMatter = useMutation(backend.matterParties.add);
  const setSite = useMutation(backend.companySites.setSiteForMatter);

  /** A reason given for one company on one side says nothing about others. */
  const dropConflict = () => {
    setConflict(undefined);
    setReason("");
  };

  const isNew = whose === NEW_PARTY;
  const companyName = name.trim() || hostOfAddress(address);
  const offered = commented ? [commented.party] : parties;
  const chosen = offered.find(({ partyId }) => partyId === whose);
  const isReady =
    address.trim() !== "" &&
    (isNew
      ? companyName !== "" && organizationId !== undefined && (!conflict || isReason(reason))
      : chosen !== undefined);

  const findParty = async (): Promise<Id<"parties"> | undefined> => {
    if (!isNew) return chosen?.partyId;
    if (!organizationId) return undefined;
    // A second attempt goes on with the company that the first one made.
    const isMade = made?.name === companyName;
    const partyId = isMade
      ? made.id
      : await createParty({ organizationId, name: companyName, entityType: "corporation" });
    setMade({ id: partyId, name: companyName });
    await addToMatter({
      matterId,
      partyId,
      role: part,
      ...reasonFor(conflict, reason),
    });
    return partyId;
  };
  const submit = async (event: FormEvent) => {
    event.preventDefault();
    if (!isReady || isBusy) return;
    // Otherwise a mistyped address would leave a company of that name among the matter's parties.
    const url = parseWebAddress(address);
    if (!url) return setProblem(notWebAddress(address));
    // Added once more without a comment, a site keeps what somebody has said of it.
    const known = commented ? undefined : chosen?.sites.find((site) => site.url === siteAddress(url));
    setIsBusy(true);
    setProblem(undefined);
    try {
      const partyId = await findParty();
      if (partyId)
        await setSite({ matterId, partyId, url: address.trim(), comment: comment.trim() || known?.comment || "" });
      onSaved();
    } catch (failure) {
      setIsBusy(false);
      const refused = roleConflictFromError(failure);
      setConflict(refused);
      if (refused) return;
      reportCaught("matter-website-save", errKind(failure));
      setProblem(isUserFacingBackendError(failure) ? failure.data.message : "That didn't save. Try again.");
    }
  };
  return {
    address,
    setAddress: (typed: string) => {
      setAddress(typed);
      // Without a name the company goes by its address.
      if (!name.trim()) dropConflict();
    },
    whose,
    setWhose,
    name,
    setName: (typed: string) => {
      setName(typed);
      dropConflict();
    },
    part,
    setPart: (chosen: typeof part) => {
      setPart(chosen);
      dropConflict();
    },
    comment,
    setComment,
    choices: [
      ...[...new Map(offered.map((party) => [party.partyId, party])).values()].map((party) => ({
        value: party.partyId as string,
        label: party.name,
        about: roleOf(party, say),
      })),
      ...(commented ? [] : [{ value: NEW_PARTY, label: "Someone new", about: "Not on this matter yet" }]),
    ],
    isNew,
    isReady,
    isBusy,
    problem,
    conflict,
    reason,
    setReason,
    submit,
  };
}

export const PARTS = [
  { value: "opposing_party", label: "The other side" },
  { value: "other", label: "Another party" },
] as const;

export type WebsiteModalProps = {
  matterId: Id<"projects">;
  organizationId?: Id<"organizations">;
  /** Whose web sites can be added here. */
  parties: readonly SiteParty[];
  /** The site that gets a comment; without it one is added. */
  commented?: { party: SiteParty; site: CompanySite };
  onClose: () => void;
};

/** The state of the dialog that puts somebody on a matter, and what its buttons do. */
import { useMutation, useQuery } from "convex/react";
import { useRef, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { isReason } from "../../../shared/matters/conflict-reason";
import { describeMutationError, normalizePhone } from "../../kit";
import { type RoleConflict, reasonFor, roleConflictFromError } from "../conflicts/role-conflict";
import { type PartyRecord, useDirectory } from "../directory";
import { nearMatches } from "../near-matches";
import type { EntityType, PartyRole } from "../party-roles";

export type AddPartyProps = {
  matterId: Id<"projects">;
  organizationId: Id<"organizations">;
  defaultRole?: PartyRole;
  initialName?: string;
  initialDesignation?: string;
  onClose: () => void;
};

type Picked = { id: Id<"parties">; name: string };
type Step = { id: "search" } | { id: "create" } | { id: "role"; party: Picked };

export type PartyForm = {
  name: string;
  /** Open for a name from the papers: what was not chosen, the name itself tells. */
  entityType: EntityType | undefined;
  email: string;
  phoneKind: "cell" | "home" | "work" | "other";
  phone: string;
  /** Open for somebody from the papers of whom they don't say it. */
  role: PartyRole | undefined;
  /** The name is only another one of the matter's client. */
  isAlias: boolean;
  designation: string;
  notes: string;
};

export function useAddParty(props: AddPartyProps, close: () => void) {
  const { matterId, organizationId, initialName = "" } = props;
  const emptyForm = (name: string, isAlias: boolean): PartyForm => ({
    name,
    entityType: initialName ? undefined : "individual",
    email: "",
    phoneKind: "cell",
    phone: "",
    role: props.defaultRole ?? (initialName ? undefined : "opposing_party"),
    isAlias,
    designation: props.initialDesignation ?? "",
    notes: "",
  });
  const { directory, current } = useDirectory(organizationId);
  const matter = useQuery(backend.projects.get, { matterId });
  const clientId = matter?.clientPartyId;
  const clientRecord = useQuery(backend.parties.get, clientId ? { partyId: clientId } : "skip");
  const client = clientRecord ?? undefined;
  /** Until it is, another name of the client would become a second client. */
  const isClientKnown = matter !== undefined && (!clientId || clientRecord !== undefined);
  const recent = useQuery(backend.matterParties.recentForClient, { matterId });
  const createParty = useMutation(backend.parties.create);
  const updateParty = useMutation(backend.parties.update);
  const addAlias = useMutation(backend.parties.addAlias);
  const addToMatter = useMutation(backend.matterParties.add);

  const [step, setStep] = useState<Step>({ id: initialName ? "create" : "search" });
  const [form, setForm] = useState(() => emptyForm(initialName, initialName !== ""));
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState<string>();
  const [conflict, setConflict] = useState<RoleConflict>();
  const [reason, setReason] = useState("");
  const [candidates, setCandidates] = useState<PartyRecord[]>();
  // A record that was made before its place on the matter was refused serves the next try.
  const made = useRef<Picked & { facts: string }>(undefined);
  /** Whom the typed name turned out to be. */
  const taken = useRef<Id<"parties">>(undefined);

  /** What was found for one person on one side says nothing about others: a reason for it must not go along. */
  const dropConflict = () => {
    setConflict(undefined);
    setReason("");
  };
  const go = (next: Step, seed = "", isAlias = false) => {
    setStep(next);
    setForm(emptyForm(seed, isAlias));
    setError(undefined);
    dropConflict();
    taken.current = undefined;
    setCandidates(undefined);
  };
  const change = (changed: Partial<PartyForm>) => {
    setForm((before) => ({ ...before, ...changed }));
    const isSomebodyElse = changed.name !== undefined && changed.name.trim() !== name;
    if (changed.name !== undefined) setCandidates(undefined);
    if (isSomebodyElse) taken.current = undefined;
    const isElsewhere = (["role", "isAlias"] as const).some((key) => key in changed && changed[key] !== form[key]);
    if (isSomebodyElse || isElsewhere) dropConflict();
  };

  const name = form.name.trim();
  const isAlias = form.role === "client" && client !== undefined && form.isAlias;
  const canPlace = form.role !== undefined && !isBusy && (!conflict || isReason(reason));
  /** Until the directory is here, nobody could be asked about a record that the firm has already. */
  const canCreate = name.length >= 2 && directory !== undefined && isClientKnown && canPlace;

  const send = async (work: () => Promise<unknown>) => {
    setIsBusy(true);
    setError(undefined);
    setCandidates(undefined);
    try {
      await work();
      close();
    } catch (failure) {
      const refused = roleConflictFromError(failure);
      if (refused) setConflict(refused);
      else {
        const fallback = "Could not add this person to the matter — try again.";
        setError(describeMutationError("matter-party-add", failure, { matterId }, fallback));
      }
    }
    setIsBusy(false);
  };
  const answer = reasonFor(conflict, reason);
  const contact = () => {
    const number = normalizePhone(form.phone);
    return { email: form.email.trim() || undefined, phone: number ? { kind: form.phoneKind, number } : undefined };
  };
  const place = async (partyId: Id<"parties">) => {
    if (!form.role) return;
    await addToMatter({
      matterId,
      partyId,
      role: form.role,
      designation: form.designation.trim() || undefined,
      matterNotes: form.notes.trim() || undefined,
      ...answer,
      ...(taken.current === partyId && { contact: contact() }),
    });
  };
  const makeParty = async (confirmNew: boolean): Promise<Id<"parties">> => {
    const { entityType } = form;
    const { email = "", phone } = contact();
    const phones = phone ? [phone] : [];
    const facts = JSON.stringify([entityType, email, phones]);
    const known = made.current?.name === name ? made.current : undefined;
    // What was put right before the next try belongs on the record too.
    if (known && known.facts !== facts) await updateParty({ partyId: known.id, entityType, email, phones });
    const id =
      known?.id ??
      (await createParty({
        organizationId,
        name,
        entityType,
        email: email || undefined,
        phones: phone ? phones : undefined,
        ...(confirmNew && { confirmNew }),
      }));
    made.current = { id, name, facts };
    return id;
  };

  return {
    step,
    go,
    form,
    change,
    matter,
    client,
    recent,
    current,
    isBusy,
    error,
    conflict,
    reason,
    setReason,
    candidates,
    isAlias,
    canPlace,
    canCreate,
    submitRole: (party: Picked) => {
      if (canPlace) void send(() => place(party.id));
    },
    submitNew: () => {
      if (!canCreate) return;
      if (isAlias) {
        return void send(() => addAlias({ partyId: client._id, alias: name, matterId, ...answer }));
      }
      const known = taken.current;
      if (known) return void send(() => place(known));
      const near = made.current?.name === name ? [] : nearMatches(name, directory);
      if (near.length > 0) setCandidates(near);
      else void send(async () => place(await makeParty(false)));
    },
    takeExisting: (partyId: Id<"parties">) => {
      if (isBusy) return;
      taken.current = partyId;
      void send(() => place(partyId));
    },
    insistOnNew: () => {
      if (canCreate) void send(async () => place(await makeParty(true)));
    },
  };
}

export type AddParty = ReturnType<typeof useAddParty>;

import { useMutation } from "convex/react";
import { type FormEvent, useId, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { notWebAddress, parseWebAddress, siteAddress } from "../../../shared/web-address";
import {
  BaseModal,
  ChoiceCards,
  Choices,
  Collapse,
  errKind,
  Field,
  FieldNote,
  INPUT,
  isUserFacingBackendError,
  ModalCancelButton,
  ModalSubmitButton,
  reportCaught,
  TextAreaField,
  useModalExit,
} from "../../kit";
import { type RoleConflict, RoleConflictNotice, roleConflictFromError } from "../../people/conflicts/role-conflict";
import {
  bareAddress,
  type CompanySite,
  hostOfAddress,
  NEW_PARTY,
  roleOf,
  type SiteParty,
  shownAddress,
} from "./site-words";

const MAX_COMMENT = 300;
const PARTS = [
  { value: "opposing_party", label: "The other side" },
  { value: "other", label: "Another party" },
] as const;

type WebsiteModalProps = {
  matterId: Id<"projects">;
  organizationId?: Id<"organizations">;
  /** Whose web sites can be added here. */
  parties: readonly SiteParty[];
  /** The site that gets a comment; without it one is added. */
  commented?: { party: SiteParty; site: CompanySite };
  onClose: () => void;
};

/** Adds a web site to a party, who may be new to the matter, or says why a site matters. */
export function WebsiteModal(props: WebsiteModalProps) {
  const { commented } = props;
  const { isExiting, beginExit } = useModalExit(props.onClose);
  const form = useWebsiteForm(props, beginExit);
  const { isBusy, isNew } = form;
  return (
    <BaseModal
      eyebrow="Websites"
      title={commented ? "Comment on this website" : "Add a website"}
      description={
        commented
          ? "Tolvo reads your comment with the site, so it knows why it matters."
          : "Tolvo reads the site once and learns who they are and what they do. It is what they say about themselves, not the record."
      }
      maxWidth="max-w-2xl"
      isExiting={isExiting}
      onRequestClose={beginExit}
      onSubmit={form.submit}
      footer={
        <>
          {form.problem && (
            <span className="mr-auto min-w-0 text-left">
              <FieldNote error={form.problem} />
            </span>
          )}
          <ModalCancelButton onClick={beginExit} disabled={isBusy} />
          <ModalSubmitButton disabled={!form.isReady || isBusy}>
            {commented ? "Save comment" : "Add website"}
          </ModalSubmitButton>
        </>
      }
    >
      <fieldset disabled={isBusy} className="grid grid-cols-[minmax(0,1fr)] gap-4">
        <AddressField
          value={form.address}
          disabled={commented !== undefined}
          onChange={(typed) => form.setAddress(bareAddress(typed))}
        />
        <Field label="Whose website">
          {(aria) => (
            <ChoiceCards
              {...aria}
              value={form.whose}
              onChange={form.setWhose}
              disabled={isBusy || commented !== undefined}
              options={form.choices}
            />
          )}
        </Field>
        {!commented && (
          <Collapse open={isNew} openMs={200} closeMs={160}>
            <div className="grid grid-cols-[minmax(0,1fr)] gap-x-4 gap-y-3 rounded-control bg-canvas p-4 sm:grid-cols-2">
              <Field label="Company name" optional>
                {(aria) => (
                  <input
                    {...aria}
                    placeholder={hostOfAddress(form.address) || "Company name"}
                    value={form.name}
                    onChange={({ target }) => form.setName(target.value)}
                    className={`h-9 ${INPUT}`}
                  />
                )}
              </Field>
              <Field label="Part in this matter">
                {(aria) => <Choices {...aria} columns={2} value={form.part} onChange={form.setPart} options={PARTS} />}
              </Field>
              <p className="text-small text-pretty text-muted sm:col-span-2">
                The company is added to this matter's People. Without a name, it is listed by the website's address.
              </p>
            </div>
          </Collapse>
        )}
        <TextAreaField
          label="Comment"
          optional
          rows={2}
          maxLength={MAX_COMMENT}
          data-first-focus={commented ? "" : undefined}
          placeholder="Why this site matters: parent company, the product line this deal is about…"
          value={form.comment}
          onChange={form.setComment}
        />
        {form.conflict && (
          <RoleConflictNotice conflict={form.conflict} reason={form.reason} onReasonChange={form.setReason} />
        )}
      </fieldset>
    </BaseModal>
  );
}

function AddressField(props: { value: string; disabled: boolean; onChange: (typed: string) => void }) {
  const id = useId();
  return (
    <div className="grid gap-1.5">
      <label htmlFor={id} className="text-ui font-semibold">
        Website address
      </label>
      <span className="flex overflow-clip rounded-control border border-line-field bg-surface focus-within:border-transparent focus-within:outline-2 focus-within:-outline-offset-1 focus-within:outline-focus">
        <span aria-hidden="true" className="flex items-center border-r border-line bg-sunken px-3 text-muted">
          https://
        </span>
        <input
          id={id}
          aria-label="Website address, after https://"
          data-first-focus={props.disabled ? undefined : ""}
          placeholder="example.com"
          spellCheck={false}
          autoCapitalize="off"
          disabled={props.disabled}
          value={props.value}
          onChange={({ target }) => props.onChange(target.value)}
          className="h-9 min-w-0 flex-1 px-3 outline-none placeholder:text-muted disabled:bg-sunken disabled:text-muted"
        />
      </span>
    </div>
  );
}

function useWebsiteForm({ matterId, organizationId, parties, commented }: WebsiteModalProps, onSaved: () => void) {
  const [address, setAddress] = useState(commented ? shownAddress(commented.site.url) : "");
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
    address.trim() !== "" && (isNew ? companyName !== "" && organizationId !== undefined : chosen !== undefined);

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
      roleConflictReason: (conflict && reason.trim()) || undefined,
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
    setAddress,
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
        about: roleOf(party),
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

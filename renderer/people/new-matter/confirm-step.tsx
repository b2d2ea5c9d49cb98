/**
 * The last look at a new matter before the assistant reads: its name, client and lead attorney, each of which can be
 * put right here.
 */
import { type ReactNode, useEffect, useRef, useState } from "react";
import type { Id } from "../../../backend/_generated/dataModel";
import { CAPS, INPUT, Notice, PlainButton, SecondaryButton, Select, SteadyLabel } from "../../kit";
import { useSay } from "../../platform/firm";
import { NameConflicts } from "../conflicts/name-conflicts";
import { PartyPicker } from "../party-picker";
import { personName } from "../team-roles";
import type { NewMatter } from "./use-new-matter";
import type { NewTeam, SetupRow } from "./use-new-team";

/**
 * Three rows and a notice. In house the company takes the place of the client row and has no
 * Change button; its name falls back to the client's and then to “…”. The notice cuts one full
 * stop off the end of the company's name, so that “Velt Inc.” doesn't end its sentence with two.
 */
export function ConfirmStep({ flow, team }: { flow: NewMatter; team: NewTeam }) {
  const say = useSay();
  // Undefined when nobody on the roster has the lead's id; the row then shows “…”.
  const lead = team.roster.find(({ userId }) => userId === team.lead);
  return (
    <>
      <div className="rounded-card border border-line">
        <Row flow={flow} team={team} row="matter" label="Matter" value={team.name} />
        {flow.inHouse ? (
          <RowFrame label="Company">{flow.companyName ?? flow.clientName ?? "…"}</RowFrame>
        ) : (
          <Row flow={flow} team={team} row="client" label={say("Client")} value={flow.clientName} />
        )}
        <Row flow={flow} team={team} row="lead" label="Lead attorney" value={lead && personName(lead)} />
      </div>
      <Notice>
        {flow.inHouse
          ? `Tolvo works this matter for ${(flow.companyName ?? "the company").replace(/\.$/, "")}. Once it has read the documents it will ask you, once, to confirm the people it found.`
          : say(
              "Once Tolvo has read the documents it will ask you, once, to confirm the people it found and which party this firm represents. Until then it double-checks the client’s identity before drafting anything adversarial.",
            )}
      </Notice>
    </>
  );
}

/**
 * Closed rows, open rows and the company's line share this frame, so a label keeps its place when
 * its row opens. Without an `action` the content takes the whole width.
 */
const RowFrame = ({ label, action, children }: { label: string; action?: ReactNode; children: ReactNode }) => (
  <div className="flex min-h-12 items-center gap-3 border-t border-line px-3.5 py-2 first:border-t-0">
    <span className={`w-28 flex-none ${CAPS}`}>{label}</span>
    <div className="min-w-0 flex-1 font-medium wrap-anywhere">{children}</div>
    {action}
  </div>
);

/**
 * `team.openRow` is a single value for the whole step, so at most one row is open. While one is,
 * the Change buttons of the others are disabled, and so they are while the flow is busy.
 */
function Row(props: { flow: NewMatter; team: NewTeam; row: SetupRow; label: string; value: string | undefined }) {
  const { flow, team, row, label } = props;
  // The editor is mounted afresh whenever its row opens, so its drafts start from the values of
  // that moment and are gone once it closes.
  if (team.openRow === row) return <OpenRow flow={flow} team={team} row={row} label={label} />;
  return (
    <RowFrame
      label={label}
      action={
        <PlainButton
          size="sm"
          aria-label={`Change ${label.toLowerCase()}`}
          disabled={team.openRow !== undefined || flow.isBusy}
          onClick={() => team.open(row)}
        >
          Change
        </PlainButton>
      }
    >
      {props.value ?? "…"}
    </RowFrame>
  );
}

/**
 * Holds the drafts of one row. They reach the team only through `save`; Cancel just closes the
 * row.
 */
function OpenRow({ flow, team, row, label }: { flow: NewMatter; team: NewTeam; row: SetupRow; label: string }) {
  const [name, setName] = useState(team.name);
  // Undefined until another client is picked. The picker shows the flow's client meanwhile, and a
  // save without a pick sends no client id.
  const [client, setClient] = useState<{ id: Id<"parties">; name: string }>();
  const [resolution, setResolution] = useState("");
  const [lead, setLead] = useState(team.lead);
  const editor = useRef<HTMLDivElement>(null);
  // Runs once on opening, so that the keyboard goes on in the field that replaced the Change
  // button. Run after every render, it would pull the focus back from the resolution field.
  useEffect(() => editor.current?.querySelector<HTMLElement>("input, select")?.focus(), []);
  // Every draft is sent along with the row's name; those that belong to other rows still have
  // their starting values.
  const save = () => team.saveChange(row, { name, client: client?.id, clientName: client?.name, resolution, lead });
  // Only the client row can have hits. Undefined leaves Save free, whereas any list, even an empty
  // one, shows the resolution field and blocks Save until it holds more than spaces.
  const hits = row === "client" ? team.clientHits : undefined;
  // One editor for each kind of row, of which only `editors[row]` is drawn. The lead's choice
  // comes back as plain text and is looked up in the roster, so an unknown value becomes
  // undefined.
  const editors = {
    matter: (
      <input
        type="text"
        aria-label={label}
        value={name}
        onChange={(event) => setName(event.target.value)}
        onKeyDown={(press) => {
          // An Enter that ends the composing of a character, as in Japanese input, belongs to the
          // input method and must not save a half-typed name.
          if (press.key !== "Enter" || press.nativeEvent.isComposing) return;
          // Keeps the browser from also acting on the key, as by submitting a form around the
          // field.
          press.preventDefault();
          save();
        }}
        className={`h-9 ${INPUT}`}
      />
    ),
    client: (
      <PartyPicker
        ariaLabel={label}
        organizationId={flow.organizationId}
        value={client?.id ?? flow.client}
        onChange={(id, chosen) => {
          // Hits and resolution belong to the client picked before. Both are dropped with a new
          // pick, or the old explanation would be saved for somebody it wasn't written about.
          setClient({ id, name: chosen });
          setResolution("");
          team.forgetHits();
        }}
        roleFilter="client"
      />
    ),
    lead: (
      <Select
        aria-label={label}
        value={lead ?? ""}
        onChange={(chosen) => setLead(team.roster.find(({ userId }) => userId === chosen)?.userId)}
        options={team.roster.map((member) => ({ value: member.userId, label: personName(member) }))}
      />
    ),
  };
  return (
    <RowFrame label={label}>
      <div ref={editor} className="grid grid-cols-[minmax(0,1fr)] gap-2 font-normal">
        {editors[row]}
        {hits && (
          <NameConflicts hits={hits} matterId={flow.matterId} resolution={resolution} onResolution={setResolution} />
        )}
        <div className="flex gap-1">
          <SecondaryButton size="sm" onClick={save} disabled={flow.isBusy || (hits && !resolution.trim())}>
            <SteadyLabel show={flow.isBusy ? "Saving…" : "Save"} labels={["Save", "Saving…"]} />
          </SecondaryButton>
          <PlainButton size="sm" onClick={() => team.open(undefined)} disabled={flow.isBusy}>
            Cancel
          </PlainButton>
        </div>
      </div>
    </RowFrame>
  );
}

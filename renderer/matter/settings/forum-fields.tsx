/*
 * Edits where a matter is heard: court system, case number, jurisdiction, court and venue, each
 * written through the save function passed in. The courts on offer follow from system and
 * jurisdiction, so a change of either goes out in one save with the emptied court, and the record
 * never pairs it with the old one. Text fields save when left; if the trimmed text equals the
 * record they answer true without saving, which lets LeftField drop what was typed.
 */
import { useQuery } from "convex/react";
import { api as backend } from "../../../backend/_generated/api";
import { STATES } from "../../../shared/legal/courts/forum-rows";
import { courtNameFor, courtOptions, stateCodeFor } from "../../../shared/legal/courts/forums";
import { Choices, COURT_SYSTEMS, Field, SearchSelect } from "../../kit";
import { useSay } from "../../platform/firm";
import { courtSystemOf, type MatterRecord } from "../../platform/matter/matter-record";
import { LeftField } from "./field-saved-on-leave";
import { courtNote } from "./forum-rules";
import type { SaveRecord } from "./use-save-record";

const SYSTEMS = COURT_SYSTEMS.map(({ id, label }) => ({ value: id, label }));

/** Where the matter is heard. A new court system or jurisdiction has other courts, so it clears the court. */
export function ForumFields({ matter, save }: { matter: MatterRecord; save: SaveRecord }) {
  const courtSystem = courtSystemOf(matter);
  // With “none” the venue field is disabled, but the case number stays editable.
  const isHeard = courtSystem !== "none";
  return (
    <>
      <Field label="Court system" hint="Picks the rule set and which courts the Court field offers.">
        {(aria) => (
          <Choices
            {...aria}
            value={courtSystem}
            options={SYSTEMS}
            onChange={(system) => void save({ courtSystem: system, court: "" })}
          />
        )}
      </Field>
      <LeftField
        label="Case number"
        placeholder="Assigned by the clerk when filed"
        className="font-mono text-ui"
        stored={matter.caseNumber}
        onLeave={async (text) => text.trim() === (matter.caseNumber ?? "") || save({ caseNumber: text })}
      />
      <Jurisdiction matter={matter} save={save} />
      <Court matter={matter} save={save} />
      <div className="@lg:col-span-2">
        <LeftField
          label="Division / venue"
          optional="·"
          placeholder="e.g. Civil Division AA, West Palm Beach"
          disabled={!isHeard}
          stored={matter.venue}
          onLeave={async (text) => text.trim() === (matter.venue ?? "") || save({ venue: text })}
        />
      </div>
    </>
  );
}

function Jurisdiction({ matter, save }: { matter: MatterRecord; save: SaveRecord }) {
  const say = useSay();
  // The list is undefined while it loads, hence the optional chain; the fields work without it, as
  // it serves only the “Firm default” tag.
  const firm = useQuery(backend.organizations.listForUser, {})?.find(({ _id }) => _id === matter.organizationId);
  const firmState = stateCodeFor(firm?.defaultJurisdiction);
  const stored = matter.jurisdiction ?? "";
  // Stored text that is not recognised as a state leaves this undefined. The text itself is then
  // put first among the options, so that the picker can still show it.
  const known = stateCodeFor(stored);
  const options = STATES.map(({ code, name }) => ({
    id: code as string,
    label: name as string,
    tag: code === firmState ? say("Firm default") : undefined,
  }));
  return (
    <Field label="Jurisdiction" hint="Governing law — drives limitations and state procedure.">
      {(aria) => (
        <SearchSelect
          {...aria}
          ariaLabel="Jurisdiction"
          placeholder="Search a state…"
          value={(known ?? stored) || undefined}
          options={stored && !known ? [{ id: stored, label: stored }, ...options] : options}
          onChange={(picked = "") => {
            // Compared with the state's code where there is one: if the stored text is read as FL,
            // picking FL again saves nothing and so keeps the court. Clearing the field gives an
            // empty text, which is saved unless nothing was stored.
            if (picked !== (known ?? stored)) void save({ jurisdiction: picked, court: "" });
          }}
        />
      )}
    </Field>
  );
}

function Court({ matter, save }: { matter: MatterRecord; save: SaveRecord }) {
  const courtSystem = courtSystemOf(matter);
  const stateCode = stateCodeFor(matter.jurisdiction);
  const courts = courtOptions(stateCode, courtSystem);
  const note = courtNote({ courtSystem, stateCode });
  const stored = matter.court ?? "";
  // Without a list the court is typed by hand. The key holds system and state, so a change of
  // either mounts a fresh field. Leaving it saves nothing if the text is the stored value or the
  // name shown for it.
  if (courts.length === 0) {
    return (
      <LeftField
        key={`${courtSystem} ${stateCode}`}
        label="Court"
        hint={note}
        disabled={courtSystem === "none"}
        placeholder={
          courtSystem === "none" ? "Pick a court system first" : "Type the court as it appears in the caption"
        }
        stored={courtNameFor(stored)}
        onLeave={async (text) => [stored, courtNameFor(stored)].includes(text.trim()) || save({ court: text.trim() })}
      />
    );
  }
  return (
    <Field label="Court" hint={note}>
      {(aria) => (
        <SearchSelect
          {...aria}
          ariaLabel="Court"
          placeholder="Search courts…"
          allowCustom
          value={stored || undefined}
          options={courts}
          onChange={(court = "") => {
            // A cleared picker gives an empty text, which is saved when a court was stored;
            // picking the same court again saves nothing.
            if (court !== stored) void save({ court });
          }}
        />
      )}
    </Field>
  );
}

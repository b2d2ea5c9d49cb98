/*
 * Lays out the standing details of a matter as groups of fields that save themselves, one patch
 * per change. `DetailsSection` gets a single `save` and its `error` from `useSaveRecord` and hands
 * `save` down to the engagement, forum and date fields, so a failure in any of these shows in the
 * one heading. Text and dates are sent when their field is left, and only if they changed; selects
 * and choices are sent at once. The edition of the organization decides between the in-house
 * fields and those of a law firm.
 */
import type { ReactNode } from "react";
import { matterTypesFor } from "../../../shared/editions";
import { Choices, dayKey, Field, GroupHead, LinkButton, Paper, Select, Stamp, startOfTodayUtc } from "../../kit";
import { useEdition } from "../../platform/firm";
import { LimitationNote } from "../../platform/matter/limitation-note";
import { computesLimitation, firmRoleOf, type MatterRecord } from "../../platform/matter/matter-record";
import { goSection } from "../../platform/matter/matter-view";
import { usePlatform } from "../../platform/platform";
import { ClientField } from "./client-field";
import { ClientLibraryField, WebSearchField } from "./client-files-and-web-search";
import { LeftDateField, LeftField } from "./field-saved-on-leave";
import { ForumFields } from "./forum-fields";
import { PeopleOnMatter } from "./people-on-matter";
import { type RecordPatch, type SaveRecord, useSaveRecord } from "./use-save-record";

/**
 * The record's own values, with the words shown for them. `firmRoleOf` picks the one selected.
 */
const FIRM_ROLES = [
  { value: "counsel", label: "Representing — we are counsel" },
  { value: "observer", label: "Observing — monitoring only" },
] as const;
/**
 * There is no option for "not chosen yet": while `phiStatus` is unset neither is selected, and the
 * hint says that the matter counts as PHI. "none" is an answer, not a missing one.
 */
const PHI = [
  { value: "none", label: "No PHI" },
  { value: "phi", label: "Contains PHI" },
] as const;

/** The matter's standing record. There is no save button: each change goes out by itself. */
export function DetailsSection({ matter }: { matter: MatterRecord }) {
  // Each save clears the error first, so the heading speaks of the latest attempts and not of an
  // old failure. Calling the hook once per field would split that message up.
  const { save, error } = useSaveRecord(matter);
  // In-house matters have a company and a business unit where a firm's have a client and a firm
  // role.
  const { inHouse } = useEdition(matter.organizationId);
  return (
    <section aria-label="Matter details" className="grid gap-2">
      <GroupHead label="Matter details">
        {error ? (
          <span role="alert" className="font-normal text-danger">
            {error}
          </span>
        ) : (
          <span className="font-normal text-muted">Saved as you go</span>
        )}
      </GroupHead>
      <Paper className="@container grid gap-6 p-5">
        <FieldGroup label={inHouse ? "Matter — what it is, and for whom" : "Engagement — who we act for, and how"}>
          <EngagementFields matter={matter} save={save} />
        </FieldGroup>
        <FieldGroup label="Forum — where the matter is heard">
          <ForumFields matter={matter} save={save} />
        </FieldGroup>
        <FieldGroup label="Dates">
          <IncidentDate matter={matter} save={save} />
          <Field label="Opened" hint="Set when the matter was created.">
            {(aria) => <ReadOnly {...aria}>{dayKey(startOfTodayUtc(matter.createdAt))}</ReadOnly>}
          </Field>
        </FieldGroup>
        <PeopleOnMatter matterId={matter._id} />
      </Paper>
    </section>
  );
}

/**
 * Leaving the field with the day it already had answers true without a save. With nothing stored,
 * an empty field compares "" with "" and sends nothing either; emptying a stored day does send "".
 */
function IncidentDate({ matter, save }: { matter: MatterRecord; save: SaveRecord }) {
  const platform = usePlatform();
  // Decides both the stamp and the hint, so that the promise of a computed limitation date is made
  // only for matters that get one. The others are pointed to the calendar instead.
  const isComputed = computesLimitation(matter);
  return (
    <LeftDateField
      label={
        <span className="flex items-center justify-between">
          Incident date {isComputed && <Stamp>Seeds SOL</Stamp>}
        </span>
      }
      lies="past"
      isWide
      tells={(day) => <LimitationNote matter={matter} incidentDate={day} />}
      hint={
        isComputed ? (
          "Changing it re-seeds the statute-of-limitations clock for review."
        ) : (
          <>
            No limitation date is computed for this matter, only for Florida injury and criminal matters. Add it to the{" "}
            <LinkButton onClick={() => goSection(platform, "calendar")}>calendar</LinkButton> yourself.
          </>
        )
      }
      stored={matter.incidentDate}
      onLeave={async (day) => day === (matter.incidentDate ?? "") || save({ incidentDate: day })}
    />
  );
}

const FieldGroup = ({ label, children }: { label: string; children: ReactNode }) => (
  <section className="grid gap-4">
    <GroupHead label={label} />
    <div className="grid grid-cols-[minmax(0,1fr)] items-start gap-x-6 gap-y-5 @lg:grid-cols-2">{children}</div>
  </section>
);

/** As high as a field, for what can't be typed here. */
const ReadOnly = ({ id, children }: { id?: string; children: ReactNode }) => (
  <output
    id={id}
    className="flex h-9 items-center gap-2 truncate rounded-control border border-line bg-sunken px-3 text-soft"
  >
    {children}
  </output>
);

/**
 * The two text fields treat blank input differently. A blank matter name is never sent, since
 * `onLeave` answers true for it just as for an unchanged one; a blank business unit is sent,
 * because that is how it is removed. Both compare the trimmed text: "Smith " over a stored "Smith"
 * saves nothing. The selects and choices ignore what `save` answers, as a failed update is already
 * reported by the hook.
 */
function EngagementFields({ matter, save }: { matter: MatterRecord; save: SaveRecord }) {
  // `edition` sets which matter types are offered, `inHouse` which fields appear, and `say` words
  // the label of the firm role.
  const { inHouse, companyName, edition, say } = useEdition(matter.organizationId);
  // The select wants `value` where a matter type has `id`. An empty choice is put before these
  // below, so that a matter without a type has an option to show.
  const types = matterTypesFor(edition).map(({ id, label }) => ({ value: id, label }));
  return (
    <>
      <div className="@lg:col-span-2">
        <LeftField
          label="Matter name"
          placeholder="Matter name"
          stored={matter.name}
          onLeave={async (text) => ["", matter.name].includes(text.trim()) || save({ name: text.trim() })}
        />
      </div>
      {inHouse ? (
        <Field label="Company">{(aria) => <ReadOnly {...aria}>{companyName ?? "—"}</ReadOnly>}</Field>
      ) : (
        <ClientField matter={matter} />
      )}
      <ClientLibraryField matter={matter} />
      <WebSearchField matterId={matter._id} />
      {inHouse ? (
        <LeftField
          label="Business unit"
          placeholder="e.g. Hospice operations, Finance"
          stored={matter.businessUnit}
          onLeave={async (text) => text.trim() === (matter.businessUnit ?? "") || save({ businessUnit: text.trim() })}
        />
      ) : (
        <Field
          label={say("Firm role")}
          hint={
            <span title="Observed cases carry no filing duties; Tolvo produces intelligence for the related engagement instead of drafting for this caption.">
              Observing: no filing duties; Tolvo produces intelligence for the related engagement.
            </span>
          }
        >
          {(aria) => (
            <Select
              {...aria}
              value={firmRoleOf(matter)}
              options={FIRM_ROLES}
              onChange={(role) => void save({ firmRole: role === "observer" ? "observer" : "counsel" })}
            />
          )}
        </Field>
      )}
      <Field label="Matter type">
        {(aria) => (
          <Select
            {...aria}
            value={matter.matterType ?? ""}
            options={[{ value: "", label: "— set type —" }, ...types]}
            onChange={(type) => void save({ matterType: type as RecordPatch["matterType"] })}
          />
        )}
      </Field>
      <Field
        label="Protected health information"
        hint={
          matter.phiStatus
            ? "Medical records, treatment, or health billing information."
            : "Not attested yet — treated as PHI until you choose."
        }
      >
        {(aria) => (
          <Choices
            {...aria}
            value={matter.phiStatus}
            options={PHI}
            onChange={(phiStatus) => void save({ phiStatus })}
          />
        )}
      </Field>
    </>
  );
}

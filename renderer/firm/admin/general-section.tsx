/** The firm's profile (name, website, state, time zone, practice areas), which the assistant reads on every matter. */
import { useMutation } from "convex/react";
import { type FormEvent, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { STATES } from "../../../shared/legal/courts/forum-rows";
import {
  CheckBox,
  describeMutationError,
  FormLine,
  INPUT,
  LinkButton,
  PrimaryButton,
  Section,
  Select,
  SteadyLabel,
  Subject,
} from "../../kit";
import { LeaveGuard } from "../../platform/leave-guard";
import type { UserOrganization } from "../../platform/session/user";
import { openWeb, SUPPORT_EMAIL } from "../../platform/web";
import { PRACTICE_AREAS, TIME_ZONES } from "../firm-details";
import { changesOf, type ProfileEdits, storedProfile } from "./profile-form";

export function GeneralSection({ firm }: { firm: UserOrganization }) {
  const update = useMutation(backend.organizations.update);
  // Only what was touched here: the rest follows the firm's record, also while the form is open.
  const [edits, setEdits] = useState<ProfileEdits>({});
  const [isSaving, setIsSaving] = useState(false);
  const [outcome, setOutcome] = useState<{ saved: boolean; text: string }>();
  // Read from the firm on every render and never copied into state, so a change made elsewhere
  // appears in each field that was not touched.
  const stored = storedProfile(firm);
  // Edits lie on top of the stored values. With a stored name “Smith” and an edit of only the
  // website, the form shows “Smith” and the new website.
  const form = { ...stored, ...edits };
  // Undefined when there is nothing to save. The save button, the guard in `save` and the
  // LeaveGuard all go by this one value.
  const changes = changesOf(stored, edits);
  // Takes only the fields that change and keeps the earlier edits of the others.
  const edit = (change: ProfileEdits) => setEdits({ ...edits, ...change });

  const save = async (event: FormEvent) => {
    event.preventDefault();
    // A submit with nothing to send, or while another save is running, is dropped.
    if (!changes || isSaving) return;
    setIsSaving(true);
    setOutcome(undefined);
    try {
      // Sends the changed fields only, so untouched ones are not written back over newer values.
      // Afterwards each edit that is still the value from the time of the submit is removed, and
      // its field follows the record again. If the name was sent as “Smith” and has become “Smith
      // LLP” meanwhile, it stays as an edit and can be saved next. Practice areas are compared by
      // identity, and every tick makes a new array, so a tick during the save is kept too.
      await update({ id: firm._id, ...changes });
      // What was typed meanwhile is still to be saved.
      setEdits((now) =>
        Object.fromEntries(Object.entries(now).filter(([key, value]) => value !== edits[key as "name"])),
      );
      setOutcome({ saved: true, text: "Saved." });
    } catch (error) {
      // The edits are left alone on failure, so nothing has to be typed again before the next try.
      const text = describeMutationError("firm-general-save", error, { organizationId: firm._id }, "Could not save");
      setOutcome({ saved: false, text });
    } finally {
      setIsSaving(false);
    }
  };

  // Widened to string because the stored state may be a name that is not in the list, and
  // `includes` on the literal type would refuse it.
  const stateNames = STATES.map(({ name }) => name as string);
  // The blank choice exists only while no state is set; once there is one, it can be replaced here
  // but not emptied. A stored name missing from STATES is put first, as the Select would otherwise
  // have no option for its own value.
  const states = [
    ...(form.primaryState ? [] : [{ value: "", label: "Select a state" }]),
    ...[
      ...(form.primaryState && !stateNames.includes(form.primaryState) ? [form.primaryState] : []),
      ...stateNames,
    ].map((name) => ({ value: name, label: name })),
  ];
  // `map` makes a new array, so the push below does not touch the shared TIME_ZONES.
  const zones = TIME_ZONES.map(({ id, label }) => ({ value: id as string, label: label as string }));
  // A stored zone that is not offered is added under its own id, so the field can show it and
  // saving other fields does not change it.
  if (!zones.some(({ value }) => value === form.timeZone)) zones.push({ value: form.timeZone, label: form.timeZone });

  return (
    <Subject
      title={<Section>General</Section>}
      about="The firm's profile, with Offices. Tolvo reads both on every matter, so they never need repeating in the playbook."
    >
      <form onSubmit={save} className="@container rounded-card border border-line bg-surface">
        <FormLine label="Firm name">
          {(aria) => (
            <input
              {...aria}
              value={form.name}
              onChange={(event) => edit({ name: event.target.value })}
              className={`h-9 max-w-sm ${INPUT}`}
            />
          )}
        </FormLine>
        <FormLine label="Website">
          {(aria) => (
            <input
              {...aria}
              type="url"
              pattern="[Hh][Tt][Tt][Pp][Ss]?://.+"
              // The browser's own sentence asks for "a URL".
              onInvalid={({ currentTarget }) =>
                currentTarget.setCustomValidity("Write the whole address, such as https://yourfirm.example.")
              }
              onInput={({ currentTarget }) => currentTarget.setCustomValidity("")}
              placeholder="https://yourfirm.example"
              value={form.website}
              onChange={(event) => edit({ website: event.target.value })}
              className={`h-9 max-w-sm ${INPUT}`}
            />
          )}
        </FormLine>
        <FormLine
          label="Handle"
          hint={
            <>
              A stable internal identifier for your firm.{" "}
              <LinkButton
                onClick={() =>
                  openWeb(`mailto:${SUPPORT_EMAIL}?subject=${encodeURIComponent("Change our firm's handle")}`)
                }
              >
                Contact support
              </LinkButton>{" "}
              to change it.
            </>
          }
        >
          {(aria) => (
            <input
              {...aria}
              readOnly
              value={firm.slug}
              className="h-9 w-full max-w-sm rounded-control border border-line bg-sunken px-3 font-mono text-ui text-soft"
            />
          )}
        </FormLine>
        <FormLine label="Primary state">
          {(aria) => (
            <Select
              {...aria}
              options={states}
              value={form.primaryState}
              onChange={(primaryState) => edit({ primaryState })}
              className="max-w-sm"
            />
          )}
        </FormLine>
        <FormLine label="Time zone" hint="The day Tolvo puts on letters it generates for you.">
          {(aria) => (
            <Select
              {...aria}
              options={zones}
              value={form.timeZone}
              onChange={(timeZone) => edit({ timeZone })}
              className="max-w-sm"
            />
          )}
        </FormLine>
        <FormLine label="Practice areas" isGroup>
          {({ id: _id, ...aria }) => (
            // biome-ignore lint/a11y/useSemanticElements: a fieldset takes its name from a legend inside it
            <div role="group" {...aria} className="grid max-w-[36rem] grid-cols-2 gap-x-4 gap-y-2.5 py-2">
              {PRACTICE_AREAS.map(({ id, label }) => {
                // Ticking appends the id and unticking filters it out, each time into a new array,
                // so the stored list is never altered in place. Ids that the firm has but
                // PRACTICE_AREAS does not offer get no box, yet they stay in the list when another
                // box changes.
                const isOn = form.practiceAreas.includes(id);
                return (
                  <CheckBox
                    key={id}
                    checked={isOn}
                    onChange={(on) =>
                      edit({
                        practiceAreas: on
                          ? [...form.practiceAreas, id]
                          : form.practiceAreas.filter((area) => area !== id),
                      })
                    }
                  >
                    <span className={isOn ? "font-medium" : "text-soft"}>{label}</span>
                  </CheckBox>
                );
              })}
            </div>
          )}
        </FormLine>
        <div className="flex items-center justify-end gap-3 border-t border-line px-4 py-2.5">
          {outcome && (
            <p
              role={outcome.saved ? "status" : "alert"}
              className={`text-ui font-medium ${outcome.saved ? "text-success" : "text-danger"}`}
            >
              {outcome.text}
            </p>
          )}
          <PrimaryButton type="submit" disabled={!changes || isSaving}>
            <SteadyLabel show={isSaving ? "Saving…" : "Save changes"} labels={["Save changes", "Saving…"]} />
          </PrimaryButton>
        </div>
      </form>
      <LeaveGuard on={changes !== undefined}>
        What you changed in the firm’s profile is not saved and would be lost.
      </LeaveGuard>
    </Subject>
  );
}

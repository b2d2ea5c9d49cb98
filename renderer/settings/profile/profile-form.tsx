/*
 * Draws the profile of the signed-in person as one form with a single save. Each field reads from
 * the profile that useProfile returns and reports changes through edit, so the form holds no field
 * state of its own. The photo line is the exception: it sits inside the form but stores its
 * picture by itself, without the save bar. An incomplete bar admission puts the save bar at rest
 * with a message, and it holds the leave guard on just as unsaved changes do.
 */
import type { InputHTMLAttributes } from "react";
import { Bones, CheckBox, FormLine, INPUT, SaveBar, Subject, typePhone } from "../../kit";
import { useSay } from "../../platform/firm";
import { LeaveGuard } from "../../platform/leave-guard";
import { type UserRecord, useUser } from "../../platform/session/user";
import { BarAdmissions } from "./bar-admissions";
import { PhotoLine } from "./photo-line";
import type { ProfileText } from "./profile-edits";
import { useProfile } from "./use-profile";

/** Who somebody is wherever the assistant names them: on papers, letters and e-mails. */
export function ProfileForm() {
  // undefined and null mean different things here: undefined shows the loading bones, null the
  // words that nobody is signed in. Form is mounted only with a real user, so useProfile never has
  // to deal with a missing one.
  const { user } = useUser();
  return (
    <Subject title="My profile" about="Who you are, everywhere Tolvo names you">
      {user && <Form user={user} />}
      {user === undefined && <Bones className="rounded-card border border-line bg-surface p-4" />}
      {user === null && <p className="text-muted">Not signed in.</p>}
    </Subject>
  );
}

/** Fields share a left edge and this right one. */
const HALF = "max-w-[19rem]";

function Form({ user }: { user: UserRecord }) {
  const say = useSay();
  // What is left in form is rows, setRows, lacksBarPart, hasChanges, saving and save. Switching
  // off the personal address only hides its textarea: the text stays in profile.address, so
  // ticking the box again before a save brings it back. Only what is sent to the backend has the
  // address emptied.
  const { profile, edit, office, ...form } = useProfile(user);
  // The caller's attributes are spread first, so value, onChange and className below win over
  // them. Of these only the class name is read back: the extension field passes "max-w-20" and
  // gets that width in place of HALF. The phone field hands typePhone the input element itself,
  // not just its text; the other fields pass on what was typed as it is, and trimming waits until
  // the save.
  const field = (name: ProfileText, more: InputHTMLAttributes<HTMLInputElement> = {}) => (
    <input
      {...more}
      value={profile[name]}
      onChange={({ target }) => edit({ [name]: name === "phone" ? typePhone(target) : target.value })}
      className={`h-9 ${INPUT} ${more.className ?? HALF}`}
    />
  );
  // Blank parts are dropped before joining, so "Ada" with an empty last name gives "Ada" without a
  // trailing space. With both blank the join is empty and the general hint shows instead. The
  // result is a placeholder only and is not saved as the displayed name.
  const fullName = [profile.firstName, profile.lastName].map((part) => part.trim()).filter(Boolean);
  return (
    <>
      <form
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and load the page anew, losing
          // what was typed.
          event.preventDefault();
          // The promise can be dropped because save catches its own failures and puts them into
          // form.saving. It also returns early when there is nothing to save, so submitting with
          // Enter needs no check here.
          void form.save();
        }}
        className="@container rounded-card border border-line bg-surface"
      >
        <FormLine label="Photo" isGroup>
          {() => <PhotoLine user={user} />}
        </FormLine>
        <FormLine label="Name" isGroup>
          {() => (
            <div className="flex gap-2.5">
              {field("firstName", { "aria-label": "First name", autoComplete: "given-name" })}
              {field("lastName", { "aria-label": "Last name", autoComplete: "family-name" })}
            </div>
          )}
        </FormLine>
        <FormLine label="Name as displayed">
          {(aria) =>
            field("displayName", { ...aria, placeholder: fullName.join(" ") || "On your work, letters and emails" })
          }
        </FormLine>
        <FormLine label="Goes by">
          {(aria) =>
            field("preferredName", { ...aria, placeholder: profile.firstName.trim() || "What people call you" })
          }
        </FormLine>
        <FormLine label="Title">
          {(aria) => field("title", { ...aria, placeholder: say("Partner, Paralegal, …") })}
        </FormLine>
        <FormLine label="Phone">
          {(aria) => (
            <div className="flex gap-2.5">
              {field("phone", { ...aria, type: "tel", autoComplete: "tel", placeholder: "+1 (555) 123-4567" })}
              {field("extension", { "aria-label": "Extension", placeholder: "Ext.", className: "max-w-20" })}
            </div>
          )}
        </FormLine>
        <FormLine label="Website">{(aria) => field("website", { ...aria, placeholder: "https://…" })}</FormLine>
        <FormLine label="Bar admissions" isGroup>
          {() => <BarAdmissions rows={form.rows} onChange={form.setRows} />}
        </FormLine>
        <FormLine label="Email">
          {(aria) => (
            <div className="flex flex-wrap items-center gap-x-2.5 gap-y-1.5">
              <input {...aria} disabled value={user.email} className={`h-9 ${INPUT} ${HALF}`} />
              <p className="min-w-0 flex-[1_1_14rem] text-small text-pretty text-muted">
                Changes go through the sign-in page, where the new address can be verified.
              </p>
            </div>
          )}
        </FormLine>
        <FormLine label="Mailing address" isGroup>
          {() => (
            <div className="grid gap-2">
              <span className="flex min-h-9 items-center justify-end">
                <CheckBox checked={profile.usePersonal} onChange={(usePersonal) => edit({ usePersonal })}>
                  Use a personal address
                </CheckBox>
              </span>
              {profile.usePersonal ? (
                <textarea
                  aria-label="Personal address"
                  rows={3}
                  placeholder="Street, city, state ZIP"
                  value={profile.address}
                  onChange={({ target }) => edit({ address: target.value })}
                  className={`resize-y py-2 ${INPUT}`}
                />
              ) : (
                <OfficeAddress {...office} />
              )}
            </div>
          )}
        </FormLine>
        <FormLine label="Email reminders" isGroup>
          {() => (
            <div className="pt-2 pb-1">
              <CheckBox checked={profile.digest} onChange={(digest) => edit({ digest })}>
                <span>
                  Daily deadline digest
                  <span className="block text-small text-pretty text-muted">
                    A morning email listing unconfirmed deadlines on your matters that are overdue or due in the next 7
                    days.
                  </span>
                </span>
              </CheckBox>
            </div>
          )}
        </FormLine>
        <SaveBar
          saving={form.lacksBarPart ? { state: "rest" } : form.saving}
          hasChanges={form.hasChanges}
          missing={form.lacksBarPart && "Each bar admission needs a state and a number."}
        >
          Your name and details appear on documents Tolvo drafts for you.
        </SaveBar>
      </form>
      <LeaveGuard on={form.hasChanges || form.lacksBarPart}>
        What you changed in your profile is not saved and would be lost.
      </LeaveGuard>
    </>
  );
}

/**
 * Stands in for the textarea while no personal address is used, and is read-only. A null or
 * undefined address brings up the hint about the admin, and the label with its dot is left out
 * when there is none.
 */
const OfficeAddress = ({ label, address }: { label?: string | null; address?: string | null }) => {
  // This hook and useUser both run ahead of the early return. A hook placed after it would run on
  // some renders only, which breaks the fixed order React relies on.
  const say = useSay();
  // A guest of others' matters has neither an office nor an admin who could add one.
  if (useUser().activeOrg?.isPersonal)
    return <p className="text-ui text-muted">You work in no firm, so there is no office address to use.</p>;
  return (
    <div>
      <p className="min-h-9 rounded-control border border-line bg-sunken px-3 py-1.5 whitespace-pre-line text-soft">
        {address ?? say("No firm office address yet — your admin can add one in Firm admin → Offices.")}
      </p>
      <p className="pt-1.5 text-small text-muted">
        {label ? `${label} · ` : ""}
        {say("Firm office — managed by your admin")}
      </p>
    </div>
  );
};

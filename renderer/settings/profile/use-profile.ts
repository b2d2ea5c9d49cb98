/*
 * Lays what somebody has typed over the stored record and works out what a save must send. Edits
 * hold only the fields that differ from the record, while bar admissions are kept apart as rows
 * and compared as JSON text. One save may call two mutations, and its outcome goes into saving.
 */
import { useMutation, useQuery } from "convex/react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { describeMutationError, type Saving } from "../../kit";
import type { UserRecord } from "../../platform/session/user";
import { type BarRow, barRow, filledBars, isIncomplete } from "./bar-rows";
import { isSameProfile, type ProfileEdits, profileArgs, storedProfile, withEdit, withoutSent } from "./profile-edits";

/** The profile that is being edited; fields that nobody touched follow the record, also while others are edited. */
export function useProfile(user: UserRecord) {
  const context = useQuery(backend.users.settingsContext, { organizationId: user.activeOrganizationId });
  const updateProfile = useMutation(backend.users.updateProfile);
  const setDigest = useMutation(backend.users.setDeadlineDigest);
  const [edits, setEdits] = useState<ProfileEdits>({});
  const [saving, setSaving] = useState<Saving>({ state: "rest" });
  const { rows, setRows, bars, isBarsChanged } = useBarRows(context?.barAdmissions);

  const stored = storedProfile(user);
  const profile = { ...stored, ...edits };
  // Both sides are compared in stored form, so an added space or another way of writing the same
  // phone number is no change.
  const isProfileChanged = !isSameProfile(profile, stored);
  const isDigestChanged = profile.digest !== stored.digest;
  const lacksBarPart = rows.some(isIncomplete);
  const hasChanges = isProfileChanged || isBarsChanged || isDigestChanged;

  const save = async () => {
    if (!hasChanges || lacksBarPart || saving.state === "saving") return;
    setSaving({ state: "saving" });
    try {
      if (isProfileChanged || isBarsChanged) {
        await updateProfile({ ...profileArgs(profile), ...(isBarsChanged && { barAdmissions: bars }) });
      }
      if (isDigestChanged) await setDigest({ enabled: profile.digest });
      // edits is the set captured when the save began, while now may hold newer typing, which must
      // survive.
      setEdits((now) => withoutSent(now, edits));
      setSaving({ state: "saved" });
    } catch (error) {
      const problem = describeMutationError("account-settings-save", error, undefined, "Could not save");
      setSaving({ state: "failed", problem });
    }
  };
  return {
    profile,
    edit: (change: ProfileEdits) => setEdits((now) => withEdit(stored, now, change)),
    rows,
    setRows,
    lacksBarPart,
    hasChanges,
    saving,
    save,
    office: { label: context?.officeLabel, address: context?.officeAddress },
  };
}

type Bars = ReturnType<typeof filledBars>;

function useBarRows(saved: Bars | undefined) {
  // This is undefined until the context has loaded, and isBarsChanged stays false that long.
  const text = saved && JSON.stringify(saved.map(({ state, number }) => ({ state, number })));
  const [rows, setRows] = useState<BarRow[]>([]);
  const [seen, setSeen] = useState<string>();
  const bars = filledBars(rows);
  const typed = JSON.stringify(bars);
  // State is set during render, so React renders again at once with the new rows. Without setSeen
  // the condition would hold each time and the rendering would loop.
  if (saved && text !== seen) {
    setSeen(text);
    // Rows that already say what is stored keep their fields, and typed ones their text.
    const isTyped = typed !== (seen ?? "[]") || rows.some(isIncomplete);
    if (typed !== text && !isTyped) setRows(saved.map(({ state, number }) => barRow(state, number)));
  }
  return { rows, setRows, bars, isBarsChanged: text !== undefined && typed !== text };
}

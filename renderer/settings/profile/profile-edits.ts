/** What a person edits of their profile, laid over what is stored: untouched fields follow the record. */
import { formatPhone, normalizePhone } from "../../kit/fields/phone";

const TEXTS = [
  "firstName",
  "lastName",
  "displayName",
  "preferredName",
  "title",
  "phone",
  "extension",
  "website",
  "address",
] as const;

export type ProfileText = (typeof TEXTS)[number];
export type Profile = Record<ProfileText, string> & { usePersonal: boolean; digest: boolean };
export type ProfileEdits = Partial<Profile>;

type StoredUser = Partial<Record<ProfileText, string>> & { reminderPrefs?: { deadlineDigest?: boolean } };

export function storedProfile(user: StoredUser): Profile {
  const texts = Object.fromEntries(TEXTS.map((name) => [name, user[name] ?? ""])) as Record<ProfileText, string>;
  return {
    ...texts,
    phone: formatPhone(texts.phone),
    usePersonal: texts.address.trim() !== "",
    digest: user.reminderPrefs?.deadlineDigest !== false,
  };
}

/** A field that is put back to what is stored is no edit any more. */
export const withEdit = (stored: Profile, edits: ProfileEdits, change: ProfileEdits): ProfileEdits =>
  Object.fromEntries(
    Object.entries({ ...edits, ...change }).filter(([name, value]) => value !== stored[name as keyof Profile]),
  );

/** What a save leaves: whatever was typed after it had been sent. */
export const withoutSent = (edits: ProfileEdits, sent: ProfileEdits): ProfileEdits =>
  Object.fromEntries(Object.entries(edits).filter(([name, value]) => value !== sent[name as keyof Profile]));

/** The texts as they are stored. */
export function profileArgs({ usePersonal, digest, ...texts }: Profile): Record<ProfileText, string> {
  const trimmed = Object.fromEntries(TEXTS.map((name) => [name, texts[name].trim()])) as Record<ProfileText, string>;
  return { ...trimmed, phone: normalizePhone(texts.phone), address: usePersonal ? trimmed.address : "" };
}

export const isSameProfile = (one: Profile, other: Profile): boolean => {
  const [left, right] = [profileArgs(one), profileArgs(other)];
  return TEXTS.every((name) => left[name] === right[name]);
};

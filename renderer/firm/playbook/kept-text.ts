import { playbookDraftKey, readDraft, storeDraft } from "../../platform/stored-drafts";

/** What somebody typed and has not saved, and the stored text it began with. It outlives a closed or locked window. */
type KeptText = { text: string; base: string };

export function readKeptText(ownerId: string): KeptText | undefined {
  try {
    const kept: unknown = JSON.parse(readDraft(playbookDraftKey(ownerId)) || "null");
    return isKeptText(kept) ? kept : undefined;
  } catch {
    return undefined;
  }
}

export const keepText = (ownerId: string, kept: KeptText | undefined): void =>
  storeDraft(playbookDraftKey(ownerId), kept ? JSON.stringify(kept) : "");

const isKeptText = (value: unknown): value is KeptText => {
  const { text, base } = (value ?? {}) as Partial<KeptText>;
  return typeof text === "string" && typeof base === "string";
};

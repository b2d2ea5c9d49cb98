/** Which chat of the Desk made each of its files. The Desk has no watcher: a turn's files are found when it ends. */
import type { ReportError } from "../../../shared/reports";
import { changedFiles, type GeneratedSnapshot } from "../roots";
import type { KeyedJsonStore } from "../stores/keyed-json";

export function createDeskAttribution({
  store,
  snapshot,
  ownerKey,
  finish,
  reportError,
}: {
  store: KeyedJsonStore<Record<string, string>>;
  snapshot: (organizationId: string) => GeneratedSnapshot;
  /** Throws when nobody is signed in. */
  ownerKey: (organizationId: string) => string;
  /** What is still to be done to a file that a turn has written. */
  finish: (organizationId: string, path: string) => Promise<unknown>;
  reportError: ReportError;
}) {
  async function load(organizationId: string): Promise<Record<string, string>> {
    const key = ownerKey(organizationId);
    const own = await store.load(key);
    if (Object.keys(own).length > 0) return own;
    // Once everybody of the organisation shared one map on this computer; the first person who comes takes it over.
    const shared = await store.load(organizationId);
    if (Object.keys(shared).length === 0) return own;
    Object.assign(own, shared);
    await store.save(key, own);
    await store.save(organizationId, {});
    return own;
  }

  return {
    beforeTurn(organizationId: string): GeneratedSnapshot | undefined {
      try {
        return snapshot(organizationId);
      } catch (error) {
        reportError("desk-attribution", error);
        return undefined;
      }
    },

    async recordTurn(organizationId: string, chatId: string, before: GeneratedSnapshot | undefined): Promise<void> {
      if (!before) return;
      try {
        const chats = await load(organizationId);
        const written = [...changedFiles(snapshot(organizationId), before).keys()];
        await Promise.all(written.map((path) => finish(organizationId, path)));
        const changed = written.filter((path) => chats[path] !== chatId);
        for (const path of changed) chats[path] = chatId;
        if (changed.length > 0) await store.save(ownerKey(organizationId), chats);
      } catch (error) {
        console.warn(`[desk-attribution] failed for chat ${chatId}:`, error);
        reportError("desk-attribution", error, { chatId });
      }
    },

    chatFor: async (organizationId: string, path: string): Promise<string | undefined> =>
      (await load(organizationId))[path],

    async forget(organizationId: string, paths: readonly string[]): Promise<void> {
      try {
        const chats = await load(organizationId);
        const known = paths.filter((path) => path in chats);
        for (const path of known) delete chats[path];
        if (known.length > 0) await store.save(ownerKey(organizationId), chats);
      } catch (error) {
        console.warn("[desk-attribution] forget failed:", error);
      }
    },
  };
}

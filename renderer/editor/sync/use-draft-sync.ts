/** Binds an editor to the shared text of a draft. */
import { type AnyExtension, type Editor, Extension, type JSONContent } from "@tiptap/core";
import { useConvex } from "convex/react";
import { collab, getVersion } from "prosemirror-collab";
import { useEffect, useState } from "react";
import { api } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { errKind, refusalCode, reportCaught } from "../../kit";
import { createDraftSync, type DraftTransport, type PendingSteps, pendingSteps } from "./draft-sync";
import { transportFor } from "./draft-transport";
import { noteUnsentWords, type OpenDraft, openDraft } from "./open-drafts";
import { loadDocument, openUnsentSteps, resend, type StrandedWords, sendForgottenSteps } from "./unsent-steps";

/**
 * Counted anew after each sending, so a run of quick changes ends in one snapshot.
 */
const SNAPSHOT_AFTER_MS = 1000;
const RETRY_AFTER_MS = 2000;
const STILL_OPEN_MS = 60_000;
/** Without a connection a call doesn't fail, it waits. */
const SLOW_MS = 1500;

type Client = ReturnType<typeof useConvex>;
type Request = { documentId: string; syncId: string; userId: string; canEdit: boolean; savedSyncVersion: number };

type DraftHandle = {
  extension: AnyExtension | null;
  isLoading: boolean;
  initialContent: JSONContent | null;
};

/**
 * "unsent": the connection is to blame, and what was typed stands on disk; "unkept": it could not be written there
 * either. "refused": the backend can't place what was typed here, now or later.
 */
type SyncTrouble = "unopened" | "unsent" | "unkept" | "refused" | undefined;

export type SyncedDraft = {
  sync: DraftHandle;
  trouble: SyncTrouble;
  startAfresh: () => void;
  stranded: StrandedWords[];
  dropStranded: () => void;
};

/**
 * Opening runs in an effect: it sends what earlier windows left, loads the text, registers the
 * draft and builds the extension that keeps the editor in step. Until that is done `isLoading`
 * holds.
 */
export function useDraftSync(request: Request): SyncedDraft {
  const client = useConvex();
  const { documentId, syncId, userId, canEdit, savedSyncVersion } = request;
  const [opened, setOpened] = useState<{ extension: AnyExtension; content: JSONContent | null }>();
  const [trouble, setTrouble] = useState<SyncTrouble>();
  // Its number means nothing in itself; raising it makes the opening effect run again.
  const [openings, setOpenings] = useState(0);
  const [draft, setDraft] = useState<OpenDraft>();
  const [stranded, setStranded] = useState<StrandedWords[]>([]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: what was saved later reaches the draft below
  useEffect(() => {
    let isGone = false;
    setOpened(undefined);
    const transport = transportFor(client, syncId);
    const begin = async () => {
      // This comes before loading, so that the text loaded next already holds the words sent here.
      const left = await sendForgottenSteps(syncId, userId, transport);
      const loaded = await loadDocument(transport);
      // The draft may have been changed or closed during the two waits; a late result must not
      // replace the state of its successor.
      if (isGone) return;
      setStranded(left);
      const entry = openDraft(documentId, savedSyncVersion, loaded?.version ?? 0);
      setDraft(entry);
      const version = loaded?.version ?? 0;
      const extension = liveSync({ client, transport, documentId, syncId, userId, version, entry, tell: setTrouble });
      setOpened({ extension, content: (loaded?.doc.toJSON() as JSONContent) ?? null });
    };
    void begin().catch((error) => {
      reportCaught("live-draft-sync", errKind(error), { documentId });
      if (!isGone) setTrouble("unopened");
    });
    return () => {
      isGone = true;
    };
  }, [client, documentId, syncId, userId, openings]);

  useEffect(() => draft?.noteSaved(savedSyncVersion), [draft, savedSyncVersion]);
  // A draft that failed to open had no editor to type in, so that trouble leaves no words to warn
  // about.
  const hasUnsentWords = trouble !== undefined && trouble !== "unopened";
  useEffect(() => (hasUnsentWords ? noteUnsentWords(documentId) : undefined), [hasUnsentWords, documentId]);
  // Tells the backend at once and then each minute that the draft is open, but only for those who
  // may edit.
  useEffect(() => {
    if (!canEdit) return;
    const tell = () =>
      void client
        .mutation(api.liveDrafts.keepOpen, { documentId: documentId as Id<"documents"> })
        .catch((error) => reportCaught("live-draft-open", errKind(error), { documentId }));
    tell();
    const timer = setInterval(tell, STILL_OPEN_MS);
    return () => clearInterval(timer);
  }, [client, documentId, canEdit]);

  const sync = {
    extension: opened?.extension ?? null,
    isLoading: opened === undefined,
    initialContent: opened?.content ?? null,
  };
  const startAfresh = () => {
    draft?.forget();
    setTrouble(undefined);
    setOpenings(openings + 1);
  };
  const dropStranded = () => {
    // Without this the entries would stay on disk and the same words would turn up again at the
    // next opening.
    for (const { drop } of stranded) drop();
    setStranded([]);
  };
  return { sync, trouble, startAfresh, stranded, dropStranded };
}

/**
 * This one code counts as final; any other failure is taken for a passing one and tried again.
 */
const isRefused = (error: unknown) => refusalCode(error) === "INVALID";

type SyncOptions = {
  client: Client;
  transport: DraftTransport;
  documentId: string;
  syncId: string;
  userId: string;
  version: number;
  entry: OpenDraft;
  tell: (trouble: SyncTrouble) => void;
};

function liveSync(options: SyncOptions): AnyExtension {
  const { client, transport, documentId, syncId, userId, version, entry, tell } = options;
  const report = (error: unknown) => reportCaught("live-draft-sync", errKind(error), { documentId });
  /** A new page style makes a new editor, whose steps must not pass for those of the one before. */
  const clientIds = new WeakMap<Editor, string>();
  // The collab plugin and the key on disk must carry the same id, so the first call makes it and
  // later ones find it. It begins with the person's id, by which a later window finds the entry.
  const clientIdOf = (editor: Editor): string => {
    const id = clientIds.get(editor) ?? `${userId}.${crypto.randomUUID()}`;
    clientIds.set(editor, id);
    return id;
  };
  const running = new WeakMap<Editor, { go: () => void; stop: () => void }>();
  return Extension.create({
    name: "liveSync",
    addProseMirrorPlugins() {
      return [collab({ version, clientID: clientIdOf(this.editor) })];
    },
    onCreate() {
      running.set(this.editor, start(this.editor));
    },
    onUpdate() {
      running.get(this.editor)?.go();
    },
    onDestroy() {
      running.get(this.editor)?.stop();
    },
  });

  // Runs the exchange for one editor, from its creation until `stop`. `go` is the one way in for
  // typing, retries and news from the backend.
  function start(editor: Editor) {
    const clientId = clientIdOf(editor);
    const unsent = openUnsentSteps(syncId, clientId);
    let resting: ReturnType<typeof setTimeout> | undefined;
    let retry: ReturnType<typeof setTimeout> | undefined;
    let isUnsent = false;
    /** Nobody is told that words are kept before they are. */
    const keepPending = (pending: PendingSteps | undefined) => {
      // Taken when the write begins: once words count as unsent, they are written strictly, and
      // "unsent" is told only if that still holds when the write is done. A failed write tells
      // "unkept" if words are unsent by then, even if it began as a relaxed one.
      const isPromised = isUnsent;
      unsent.keep(pending, isPromised ? "strict" : "relaxed").then(
        () => isPromised && isUnsent && tell("unsent"),
        (error) => {
          report(error);
          if (isUnsent) tell("unkept");
        },
      );
    };
    // With nothing pending it stays silent, so a slow connection alone troubles nobody who has
    // typed nothing. The flag has to be set before the write, which reads it.
    const noteUnsent = () => {
      const pending = pendingSteps(editor.state);
      if (!pending) return;
      isUnsent = true;
      keepPending(pending);
    };
    const sync = createDraftSync({
      editor: { state: () => editor.state, dispatch: (transaction) => editor.view.dispatch(transaction) },
      transport,
      keepPending,
      onReceived: ({ clientIds: senders }) => entry.noteReceived(senders, clientId, getVersion(editor.state)),
      onSent() {
        clearTimeout(resting);
        resting = setTimeout(() => {
          const copy = { syncId, version: getVersion(editor.state), content: JSON.stringify(editor.getJSON()) };
          client.mutation(api.liveDrafts.submitSnapshot, copy).catch(report);
        }, SNAPSHOT_AFTER_MS);
      },
    });
    const go = () => {
      clearTimeout(retry);
      // A call that hangs never reaches the error branch, so after 1.5 seconds the words are noted
      // as unsent while the call goes on waiting.
      const slow = setTimeout(noteUnsent, SLOW_MS);
      const ended = sync.sync().finally(() => clearTimeout(slow));
      ended.then(
        () => {
          isUnsent = false;
          tell(undefined);
        },
        (error) => {
          report(error);
          if (isRefused(error)) {
            // Lowered first, so that a disk write still under way can't replace "refused" with
            // "unsent" or "unkept". No retry is set, as the same steps would be refused again.
            isUnsent = false;
            tell("refused");
            return;
          }
          noteUnsent();
          retry = setTimeout(go, RETRY_AFTER_MS);
        },
      );
    };
    let isForgotten = false;
    const disconnect = entry.connect(
      sync,
      clientId,
      () => editor.state,
      () => {
        isForgotten = true;
      },
    );
    // A new version at the backend starts an exchange too, which brings in the steps of others.
    const unwatch = client.watchQuery(api.liveDrafts.latestVersion, { syncId }).onUpdate(go);
    go();
    return {
      go,
      stop() {
        // A forgotten draft has nothing to send: its pending steps are passed over here and its
        // entry is erased below.
        const pending = isForgotten ? undefined : pendingSteps(editor.state);
        sync.stop();
        // From here on, writes that finish late tell nothing to a view that may show another draft
        // by now.
        isUnsent = false;
        if (isForgotten) keepPending(undefined);
        clearTimeout(resting);
        clearTimeout(retry);
        unwatch();
        disconnect();
        // Without its editor, the last words are sent from the disk; if that fails, by the next opening of the draft.
        const sent: Promise<unknown> = pending
          ? resend(pending, transport).then((isSent) => (isSent ? unsent.keep(undefined) : undefined))
          : Promise.resolve();
        // The lock is given up last, whether sending worked or not. Released earlier, it would let
        // another window take the same entry and send it a second time.
        sent.catch(report).finally(unsent.release);
      },
    };
  }
}

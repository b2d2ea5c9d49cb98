/** Makes a chat of somebody's desk a chat of a matter, with its drafts. */
import { useAction, useQuery } from "convex/react";
import { useEffect, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { baseName } from "../../../shared/file-names";
import { attachedFiles } from "../../chat/message/attached-files";
import {
  BaseModal,
  Bones,
  errKind,
  extractError,
  Field,
  FileTypeIcon,
  isUserFacingBackendError,
  LinkButton,
  ModalCancelButton,
  ModalError,
  ModalSubmitButton,
  Notice,
  reportCaught,
  reportOnly,
  Select,
  SteadyLabel,
  useLatest,
  useModalExit,
} from "../../kit";
import { NewMatterModal } from "../../people/new-matter/new-matter-modal";
import { PartyPicker } from "../../people/party-picker";
import { useEdition } from "../../platform/firm";
import { chatName } from "../../platform/matter/chat-name";
import type { DeskChat } from "./research-home";

type FileToMatterProps = {
  organizationId: Id<"organizations">;
  chat: DeskChat;
  /** Brings what the chat has written to the firm: what is not there stays behind. */
  finishUploads: (chatId: string) => Promise<void>;
  /**
   * Awaited before the dialog closes. By then the chat is already filed, so a rejection is
   * reported and not shown as a failed move.
   */
  onFiled: (filed: { matterId: Id<"projects">; chatId: DeskChat["_id"] }) => Promise<void>;
  onClose: () => void;
};

/**
 * Leads from client to matter to the move itself. Opening the dialog already starts collecting the
 * chat's drafts, so that the list can show them; the move collects them once more before it files
 * the chat. Matters, drafts and messages are live queries, each undefined until its first result
 * arrives.
 */
export function FileToMatterModal({ organizationId, chat, onClose, ...props }: FileToMatterProps) {
  const { isExiting, beginExit } = useModalExit(onClose);
  const fileToMatter = useAction(backend.deskNode.fileToMatter);
  const matters = useQuery(backend.projects.list, { organizationId });
  // While the query is loading this is an empty list, so "none" is not yet certain; isCollected
  // helps to tell the two apart in the display. The list grows by itself as uploads are
  // registered.
  const drafts = (useQuery(backend.workProduct.listDesk, { organizationId }) ?? []).filter(
    ({ generatedFromChatId }) => generatedFromChatId === chat._id,
  );
  const messages = useQuery(backend.chats.listMessages, { chatId: chat._id });
  // Before the messages arrive this is empty and no warning appears, which is why canMove also
  // waits for them.
  const attached = attachedFiles(messages ?? []);
  const isCollected = useCollectedDrafts(chat._id, props.finishUploads);
  const { inHouse, companyPartyId, profile, say } = useEdition(organizationId);
  const [pickedClient, setClientId] = useState<Id<"parties">>();
  // A legal department has one client, and is not asked for it.
  const clientId = inHouse ? companyPartyId : pickedClient;
  // Kept when the client changes, so it may name another client's matter. Use matterId, which
  // checks it, and not this value.
  const [chosen, setChosen] = useState<Id<"projects">>();
  const [isMaking, setIsMaking] = useState(false);
  const [isMoving, setIsMoving] = useState(false);
  const [error, setError] = useState<string>();

  const ofClient = clientId ? (matters ?? []).filter(({ clientPartyId }) => clientPartyId === clientId) : [];
  const only = ofClient.length === 1 ? ofClient[0]?._id : undefined;
  // A choice counts only if it is among the client's matters; otherwise a sole matter is taken by
  // itself. Say matter 1 of client A was chosen: after a switch to client B, who has just matter
  // 3, the result is 3. If B has two matters, it is undefined and the move stays disabled until
  // one is picked.
  const matterId = ofClient.some(({ _id }) => _id === chosen) ? chosen : only;
  // While a move runs or the form for a new matter is open, the dialog can be neither closed nor
  // submitted.
  const isHeld = isMoving || isMaking;
  // Before the messages are there, nobody can read which files stay behind.
  const canMove = matterId !== undefined && messages !== undefined && !isHeld;

  // Uploads, files the chat, lets the owner follow, then closes, in that order. Only a failure in
  // the first two steps is shown to the user and leaves the dialog open for another try.
  const move = async () => {
    if (!canMove) return;
    setIsMoving(true);
    setError(undefined);
    const filing = { chatId: chat._id, matterId };
    try {
      // Repeated although opening the dialog has collected the drafts once: that run may have
      // failed, or a draft may have changed since. It must come before the filing, because a
      // failure here leaves the chat where it was.
      await props.finishUploads(chat._id);
      await fileToMatter(filing);
    } catch (failure) {
      // Errors the backend words for the user are shown without a report; others are reported by
      // their kind, together with the chat.
      if (!isUserFacingBackendError(failure)) reportCaught("desk-file", errKind(failure), { chatId: chat._id });
      setError(extractError(failure) ?? "Moving failed — nothing was moved. Try again.");
      // Released on failure alone. After a success the dialog stays held, so the same chat cannot
      // be submitted again while it closes.
      setIsMoving(false);
      return;
    }
    // The chat has moved, whatever comes after it.
    await props.onFiled(filing).catch(reportOnly("desk-file-to-matter", filing));
    beginExit();
  };
  return (
    <>
      <BaseModal
        eyebrow="Chats"
        title="Move to matter"
        description={`“${chatName(chat)}” becomes a chat on the matter you choose — visible to everyone on that matter, with its drafts moved in as matter documents.`}
        maxWidth="max-w-lg"
        isExiting={isExiting}
        onRequestClose={() => !isHeld && beginExit()}
        onSubmit={(event) => {
          event.preventDefault();
          void move();
        }}
        footer={
          <>
            <ModalCancelButton onClick={beginExit} disabled={isHeld} />
            <ModalSubmitButton disabled={!canMove}>
              <SteadyLabel show={isMoving ? "Moving…" : "Move to matter"} labels={["Move to matter", "Moving…"]} />
            </ModalSubmitButton>
          </>
        }
      >
        {!inHouse && (
          <Field label="Client">
            {(aria) => (
              <PartyPicker
                {...aria}
                organizationId={organizationId}
                value={clientId}
                onChange={setClientId}
                autoFocus
                roleFilter="client"
                disabled={isMoving}
              />
            )}
          </Field>
        )}
        <Field label="Matter">
          {(aria) =>
            !clientId ? (
              <p className="rounded-control border border-line bg-sunken px-3 py-2 text-muted">
                Choose the client first — then pick or create their matter
              </p>
            ) : (
              <>
                {!matters ? (
                  <Bones widths={[60]} />
                ) : ofClient.length > 0 ? (
                  <Select
                    {...aria}
                    value={matterId ?? ""}
                    disabled={isMoving}
                    onChange={(id) => setChosen(ofClient.find(({ _id }) => _id === id)?._id)}
                    options={[
                      { value: "", label: "Choose a matter…" },
                      ...ofClient.map(({ _id, name }) => ({ value: _id, label: name })),
                    ]}
                  />
                ) : (
                  <p className="text-muted">{say("No matters for this client yet — create the first one below.")}</p>
                )}
                <span className="justify-self-start text-ui">
                  <LinkButton onClick={() => !isMoving && setIsMaking(true)}>
                    {inHouse ? "+ New matter" : "+ New matter for this client"}
                  </LinkButton>
                </span>
              </>
            )
          }
        </Field>
        <MovedFiles
          isCollected={isCollected}
          names={drafts.map(({ fileName, title }) => baseName(fileName || title))}
        />
        {attached.length > 0 && (
          <Notice tone="warn">
            {attached.length === 1 ? "The file you attached stays" : "The files you attached stay"} on your computer and
            won’t move: {attached.join(", ")}. Add what the matter needs to its Files.
          </Notice>
        )}
        {profile.surfaces.conflicts && (
          <p className="text-small text-muted">
            Moving to an existing matter doesn’t run a conflict check (creating a matter here does, like always). If
            this work involves a new party, run one with “Manage people” in the matter’s Settings after moving.
          </p>
        )}
        {error && <ModalError>{error}</ModalError>}
      </BaseModal>
      {isMaking && (
        <NewMatterModal
          organizationId={organizationId}
          initialClientId={clientId}
          onClose={() => setIsMaking(false)}
          onCreated={(made) => {
            // The new matter takes effect as soon as the live list contains it under the current
            // client; until then matterId does not accept it.
            setChosen(made);
            setIsMaking(false);
          }}
        />
      )}
    </>
  );
}

/** The newest drafts are listed only when the firm has them. Whatever fails here is tried again, and told of, by the move. */
function useCollectedDrafts(chatId: string, finishUploads: FileToMatterProps["finishUploads"]): boolean {
  const [isCollected, setIsCollected] = useState(false);
  // The ref always holds the newest callback without being a reason to run the effect again. If
  // the effect depended on the function itself, a parent passing a new one at each render would
  // start the collecting over and over.
  const finish = useLatest(finishUploads);
  useEffect(() => {
    const done = () => setIsCollected(true);
    // Success and failure both end the waiting, so a failed upload does not leave the dialog
    // saying that it is still looking.
    finish.current(chatId).then(done, done);
  }, [chatId, finish]);
  return isCollected;
}

/**
 * Names take precedence over isCollected: two known drafts are listed as "(2)" even while more are
 * being collected. With no names, false shows the searching notice and true says that the chat has
 * no drafts.
 */
function MovedFiles({ names, isCollected }: { names: string[]; isCollected: boolean }) {
  return (
    <section className="grid gap-1.5">
      <h3 className="text-ui font-semibold">
        {names.length > 0 ? `Files that move with it (${names.length})` : "Files"}
      </h3>
      {names.length > 0 ? (
        <ul className="divide-y divide-line rounded-card border border-line">
          {names.map((name, place) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: files of two folders may have one name
            <li key={place} className="flex min-h-10 items-center gap-2.5 px-3">
              <FileTypeIcon filename={name} size={22} />
              <span dir="auto" title={name} className="truncate">
                {name}
              </span>
            </li>
          ))}
        </ul>
      ) : !isCollected ? (
        <p role="status" className="text-muted">
          Looking for its drafts…
        </p>
      ) : (
        <p className="text-muted">
          This session has no drafts of its own — the conversation moves on its own, and any files it produces later
          will land in the matter.
        </p>
      )}
    </section>
  );
}

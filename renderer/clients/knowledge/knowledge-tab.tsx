/*
 * Lays out what is kept about a client across matters: the card, two notes and, for an
 * organization, its websites. The client record comes in as a prop, and edits go out through
 * mutations rather than being copied into state here. Each note passes its text and the text its
 * edit began with down to one shared update, so the backend can tell what the writer had seen.
 * Phones, addresses and websites are changed in dialogs, which the tab opens from callbacks given
 * to its children. The website list joins the client's own addresses with a separate query about
 * how far each has been read.
 */
import { useMutation, useQuery } from "convex/react";
import { ChevronRight } from "lucide-react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { AddChip, Collapse, Door, ListRow, RowName, Rows } from "../../kit";
import { displayHost, siteLine } from "../../knowledge/websites/site-reading";
import { useSay } from "../../platform/firm";
import { usePlatform } from "../../platform/platform";
import { type Client, isOrganization } from "../page/client-facts";
import { ClientCard } from "./client-card";
import { AddressesModal, PhonesModal, WebsitesModal } from "./contact-modals";
import { EditableField } from "./editable-field";

type KnowledgeTabProps = { client: Client; canEdit: boolean; isCompany: boolean };

/**
 * Title, hint and empty text for the second note, which is `client.notes` in both cases; only the
 * wording depends on `isCompany`. They are spread into `NoteCard`, so the keys must match its
 * props.
 */
const BACKGROUND = {
  company: {
    title: "Background",
    hint: "What the company is and does, for every matter.",
    emptyText:
      "Write what the company does, where it operates, its ownership and key people, its regulators and licenses.",
  },
  client: {
    title: "Intake and contact notes",
    hint: "How the client came to the firm. Read by everyone working on this client's matters.",
    emptyText: "Write how the client came to the firm, their situation, and any cautions about contacting them.",
  },
} as const;

/** The client's Knowledge tab: its card, the notes that hold on every matter, and its web sites. */
export function KnowledgeTab({ client, canEdit, isCompany }: KnowledgeTabProps) {
  const say = useSay();
  // The id is also the key of the outer element. Showing another client therefore mounts fresh
  // fields, and an open draft can't carry over from one client to the next.
  const { _id: partyId, legalName, legalForm, stateOfOrganization, knowledgeNote } = client;
  // Shared by both notes. Each sends only its own field, with the starting text under the same
  // name in `seenTexts`, so saving one note doesn't send the other.
  const update = useMutation(backend.parties.update);
  // One value for all three dialogs, so two can't be open together. Each is mounted only while it
  // is named here and so starts anew at every opening.
  const [dialog, setDialog] = useState<"phones" | "addresses" | "websites">();
  const close = () => setDialog(undefined);
  return (
    <div key={partyId} className="grid grid-cols-[minmax(0,1fr)] gap-5">
      <p className="max-w-thread text-pretty text-soft">
        {say(
          "What holds for this client on every matter. Tolvo finds it the way it finds any other source, and everyone working on this client's matters can read it.",
        )}
      </p>
      <ClientCard
        client={client}
        canEdit={canEdit}
        isCompany={isCompany}
        onPhones={() => setDialog("phones")}
        onAddresses={() => setDialog("addresses")}
      />
      <div className="grid grid-cols-[minmax(0,1fr)] gap-x-7 gap-y-5 @4xl:grid-cols-[repeat(2,minmax(0,1fr))]">
        <NoteCard
          id="client-standing-notes"
          title="Notes for every matter"
          hint={say(
            "Everyone working on this client's matters can read it. Notes about one matter belong on that matter.",
          )}
          emptyText={say(
            "Write what should be known on every matter for this client: who signs, how it is owned, what it always wants in its papers.",
          )}
          value={knowledgeNote}
          canEdit={canEdit}
          onSave={(text, from) => update({ partyId, knowledgeNote: text, seenTexts: { knowledgeNote: from } })}
        />
        <NoteCard
          id="client-background"
          {...BACKGROUND[isCompany ? "company" : "client"]}
          value={client.notes}
          canEdit={canEdit}
          onSave={(notes, from) => update({ partyId, notes, seenTexts: { notes: from } })}
        />
      </div>
      {isOrganization(client) && (
        <Websites client={client} canEdit={canEdit} isCompany={isCompany} onAdd={() => setDialog("websites")} />
      )}
      {[legalName, legalForm, stateOfOrganization, knowledgeNote].some(Boolean) && (
        <p className="text-small text-muted">
          {say(
            "Tolvo reads this record on every matter of this client. It is not listed among the client's documents.",
          )}
        </p>
      )}
      {dialog === "phones" && <PhonesModal client={client} isCompany={isCompany} onClose={close} />}
      {dialog === "addresses" && <AddressesModal client={client} isCompany={isCompany} onClose={close} />}
      {dialog === "websites" && <WebsitesModal client={client} onClose={close} />}
    </div>
  );
}

type NoteCardProps = {
  /**
   * Becomes the id of the element in the page, so it has to be unique there.
   */
  id: string;
  title: string;
  hint: string;
  emptyText: string;
  value: string | undefined;
  canEdit: boolean;
  /**
   * Handed unchanged to `EditableField`: `from` is the text the edit began with, and a rejected
   * promise keeps the words in the field.
   */
  onSave: (text: string, from: string) => Promise<unknown>;
};

/**
 * Frames one multiline note. Whoever can edit gets the field even when it is empty, with
 * `emptyText` both as the invitation and as the placeholder. A reader sees the field only if there
 * is text, and otherwise “No note yet.”, since an invitation to write would be no use to them.
 */
const NoteCard = ({ id, title, hint, emptyText, value, canEdit, onSave }: NoteCardProps) => (
  <div id={id} className="min-w-0">
    <Door label={title} fills>
      <div className="grid grid-cols-[minmax(0,1fr)] gap-3 p-4">
        <p className="text-small text-muted">{hint}</p>
        {canEdit || value ? (
          <EditableField
            multiline
            label={title}
            value={value}
            canEdit={canEdit}
            emptyText={emptyText}
            placeholder={emptyText}
            onSave={onSave}
          />
        ) : (
          <p className="text-muted">No note yet.</p>
        )}
      </div>
    </Door>
  </div>
);

/**
 * Lists the client's websites, each row leading to that site's own page. The rows come from the
 * client record; the query only adds the line of facts, so a site is listed even before anything
 * is known about its reading.
 */
function Websites({ client, canEdit, isCompany, onAdd }: KnowledgeTabProps & { onAdd: () => void }) {
  const say = useSay();
  const { _id: partyId, websites } = client;
  const { navigate } = usePlatform();
  // The query gives undefined while it loads. The empty list lets the rows appear at once, and
  // their facts are filled in when the answer comes.
  const sites = useQuery(backend.companySites.forCompany, { partyId })?.sites ?? [];
  // The company's page has no id in its path, while a client's does. The chosen site is added as
  // `?site=` with its display host, encoded because it goes into a query string.
  const page = isCompany ? "/company/websites" : `/clients/${partyId}/websites`;
  return (
    <div id="client-websites">
      <Door label="Websites" actions={canEdit && <AddChip label="Website" onClick={onAdd} />}>
        <Collapse open={websites.length > 0} openMs={300} closeMs={200}>
          <Rows label="Websites">
            {websites.map((site) => (
              <ListRow key={site.url} lines={2}>
                <RowName
                  name={displayHost(site.url)}
                  facts={siteLine(site, sites)}
                  onOpen={() => navigate(`${page}?site=${encodeURIComponent(displayHost(site.url))}`)}
                />
                <ChevronRight aria-hidden="true" className="icon icon-sm text-muted" />
              </ListRow>
            ))}
          </Rows>
        </Collapse>
        <p className="border-t border-line px-4 py-3 text-ui text-muted">
          {websites.length === 0
            ? say("Add the client's website and Tolvo reads it whole.")
            : "Tolvo searches a website as one source. Open one to see what Tolvo read, or to delete it."}
        </p>
      </Door>
    </div>
  );
}

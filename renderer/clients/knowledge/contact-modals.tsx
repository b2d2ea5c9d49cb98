/** The dialogs for what has more than one part: numbers, addresses, and a web site to read. */
import { useMutation } from "convex/react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { CheckBox, formatPhone, INPUT, SecondaryButton, Select, TextField, typePhone } from "../../kit";
import { filledAddresses, filledPhones } from "../../people/party/party-form";
import { useSay } from "../../platform/firm";
import {
  ADDRESS_KINDS,
  ADDRESS_LABEL,
  type Address,
  COMPANY_PHONE_LABEL,
  kindOptions,
  PHONE_KINDS,
  PHONE_LABEL,
  type Phone,
} from "./contact-kinds";
import {
  ContactModal,
  type ContactModalProps,
  OneOfRows,
  useAddedMeanwhile,
  useRows,
  useSave,
} from "./contact-modal-frame";

/**
 * Three dialogs that change a client's telephone numbers, addresses and websites through the same
 * parties.update mutation. The first two edit the whole list: stored entries become local rows,
 * and on saving the rows lose their local ids, pass through filledPhones or filledAddresses, and
 * are merged with what was stored in the meantime. The third only appends one website to the list.
 * In all three the fieldsets are disabled while a save runs, so what is on screen cannot drift
 * from what was sent, and a failed save leaves the input in place.
 */
export function PhonesModal({ client, isCompany, onClose }: ContactModalProps) {
  const say = useSay();
  // The stored kind is "work" for a company, which the labels below show as "Main"; a person
  // starts with "cell".
  const firstKind = isCompany ? "work" : "cell";
  // Numbers are formatted once, for the opening rows; after that typePhone handles each keystroke.
  // A blank row for a company is "work" each time, while for a person the first is "cell" and
  // further ones are "other". Only a first row starts as preferred.
  const list = useRows(
    client.phones.map((phone) => ({ ...phone, number: formatPhone(phone.number) })),
    (isFirst): Phone => ({ kind: isFirst || isCompany ? firstKind : "other", number: "", preferred: isFirst }),
  );
  // A number is recognized by its digits as stored, not by its kind, extension or note.
  const withOthers = useAddedMeanwhile<Phone>(client.phones, ({ number }) => number);
  const update = useMutation(backend.parties.update);
  // The id exists only to tell rows apart in the dialog and must not reach the mutation. The list
  // is sent as a whole, so withOthers comes last: without it, a number that a colleague added
  // while the dialog was open would be missing from what is sent.
  const save = useSave(onClose, () =>
    update({ partyId: client._id, phones: withOthers(filledPhones(list.rows.map(({ id, ...phone }) => phone))) }),
  );
  // Only the words differ; the stored kinds are the same, so "cell" reads "Mobile" for a company
  // and "Cell" for a person.
  const labels = isCompany ? COMPANY_PHONE_LABEL : PHONE_LABEL;
  return (
    <ContactModal
      title="Telephone numbers"
      description={
        isCompany
          ? "The company's telephone numbers."
          : say("The client's telephone numbers. How they prefer to be reached is under Settings.")
      }
      save={save}
      addLabel="+ Add telephone number"
      onAdd={list.add}
    >
      {list.rows.map((row) => (
        <fieldset key={row.id} disabled={save.isBusy} className="flex flex-wrap items-center gap-2">
          <Select
            aria-label="Kind of telephone"
            value={row.kind}
            onChange={(kind) => list.change(row.id, { kind: kind as Phone["kind"] })}
            options={kindOptions(PHONE_KINDS, labels, { isCompany, current: row.kind })}
            className="w-27"
          />
          <input
            data-first-focus=""
            aria-label="Telephone number"
            inputMode="tel"
            placeholder="+1 (202) 555-0148"
            value={row.number}
            onChange={({ target }) => list.change(row.id, { number: typePhone(target) })}
            className={`h-9 flex-[1_1_9.5rem] ${INPUT}`}
          />
          <input
            aria-label="Extension"
            placeholder="ext."
            value={row.extension ?? ""}
            onChange={({ target }) => list.change(row.id, { extension: target.value })}
            className={`h-9 w-16! ${INPUT}`}
          />
          <input
            aria-label="Note about this number"
            placeholder={`Note, for example: ${isCompany ? "the legal department's line" : "after 5 pm only"}`}
            value={row.notes ?? ""}
            onChange={({ target }) => list.change(row.id, { notes: target.value })}
            className={`h-9 flex-[2_1_8rem] ${INPUT}`}
          />
          <OneOfRows
            name={list.group}
            label={isCompany ? "Main" : "Preferred"}
            isOn={row.preferred ?? false}
            onChoose={() => list.prefer(row.id)}
          />
          <SecondaryButton size="sm" onClick={() => list.remove(row.id)}>
            Remove
          </SecondaryButton>
        </fieldset>
      ))}
    </ContactModal>
  );
}

/**
 * Works like the dialog for telephone numbers, with a text area because an address may run over
 * several lines. A company is not offered "Home" unless the row already has that kind, and once
 * the row is changed to another kind the choice is gone.
 */
export function AddressesModal({ client, isCompany, onClose }: ContactModalProps) {
  const say = useSay();
  const firstKind = isCompany ? "work" : "home";
  // Here a further row is "other" for a company too: a company's first blank row is "work", shown
  // as "Office", and the second is "other".
  const list = useRows(
    client.addresses,
    (isFirst): Address => ({ kind: isFirst ? firstKind : "other", value: "", preferred: isFirst }),
  );
  // The text of an address is its key, so kind, note and the main mark play no part in the
  // comparison.
  const withOthers = useAddedMeanwhile<Address>(client.addresses, ({ value }) => value);
  const update = useMutation(backend.parties.update);
  // As with telephone numbers, the local id is taken off, then the rows are filtered by
  // filledAddresses, then merged; the result stands for the whole list of addresses.
  const save = useSave(onClose, () =>
    update({
      partyId: client._id,
      addresses: withOthers(filledAddresses(list.rows.map(({ id, ...address }) => address))),
    }),
  );
  return (
    <ContactModal
      title="Addresses"
      description={say(
        "Where the client is: its main address, a mailing address, an address for notice. One is the main address.",
      )}
      save={save}
      addLabel="+ Add address"
      onAdd={list.add}
    >
      {list.rows.map((row) => (
        <fieldset
          key={row.id}
          disabled={save.isBusy}
          className="grid grid-cols-[minmax(0,1fr)] gap-2 rounded-card border border-line p-3"
        >
          <div className="flex flex-wrap items-center gap-2">
            <Select
              aria-label="Kind of address"
              value={row.kind}
              onChange={(kind) => list.change(row.id, { kind: kind as Address["kind"] })}
              options={kindOptions(ADDRESS_KINDS, ADDRESS_LABEL, { isCompany, current: row.kind })}
              className="w-30"
            />
            <OneOfRows
              name={list.group}
              label="Main"
              isOn={row.preferred ?? false}
              onChoose={() => list.prefer(row.id)}
            />
            <SecondaryButton size="sm" className="ml-auto" onClick={() => list.remove(row.id)}>
              Remove
            </SecondaryButton>
          </div>
          <textarea
            data-first-focus=""
            aria-label="Address"
            rows={2}
            placeholder={"1418 Lamont Street NW\nWashington, DC 20010"}
            value={row.value}
            onChange={({ target }) => list.change(row.id, { value: target.value })}
            className={`resize-y py-2 ${INPUT}`}
          />
          <input
            aria-label="Note about this address"
            placeholder="Note, for example: headquarters, registered agent, address for notice"
            value={row.notes ?? ""}
            onChange={({ target }) => list.change(row.id, { notes: target.value })}
            className={`h-9 ${INPUT}`}
          />
        </fieldset>
      ))}
    </ContactModal>
  );
}

/**
 * Takes no isCompany, since neither its wording nor its fields depend on it.
 */
export function WebsitesModal({ client, onClose }: Omit<ContactModalProps, "isCompany">) {
  const say = useSay();
  const update = useMutation(backend.parties.update);
  const [url, setUrl] = useState("");
  const [isKept, setIsKept] = useState(true);
  // The existing websites must be sent along, because the property holds the whole list and the
  // new one is only its last entry. They come from the client as last rendered, not from a copy
  // made at opening, so no merge is needed. A site without keepUpdated is sent as true, which
  // matches how siteLine words it. The address is only trimmed here, so the message for a failed
  // save asks the user to check it.
  const save = useSave(
    onClose,
    () =>
      update({
        partyId: client._id,
        websites: [
          ...client.websites.map((site) => ({ url: site.url, keepUpdated: site.keepUpdated !== false })),
          { url: url.trim(), keepUpdated: isKept },
        ],
      }),
    "That didn't save. Check it is a website address, like hartwellbakehouse.com, and try again.",
  );
  // Without onAdd the frame shows no button for further rows: one website is added at a time. An
  // address of nothing but spaces keeps the submit button disabled.
  return (
    <ContactModal
      title="Add a website"
      description={say(
        "One of the client's own websites. Tolvo reads it whole when you save, and searches it as one source on every matter of this client.",
      )}
      save={save}
      submitLabel="Add website"
      isReady={url.trim() !== ""}
      maxWidth="max-w-lg"
    >
      <fieldset disabled={save.isBusy} className="grid grid-cols-[minmax(0,1fr)] gap-4">
        <TextField
          label="Website address"
          data-first-focus=""
          inputMode="url"
          placeholder="hartwellbakehouse.com"
          value={url}
          onChange={setUrl}
        />
        <CheckBox checked={isKept} onChange={setIsKept}>
          <span>
            Keep updated
            <span className="block text-ui text-muted">
              Tolvo checks the website again each week and reads what changed.
            </span>
          </span>
        </CheckBox>
      </fieldset>
    </ContactModal>
  );
}

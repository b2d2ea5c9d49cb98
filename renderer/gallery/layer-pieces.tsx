/** The gallery's popovers and pickers, values that are edited in place, and areas that take files. */
import { Download } from "lucide-react";
import { useState } from "react";
import {
  BaseModal,
  DropArea,
  EditableValue,
  Field,
  ModalCancelButton,
  notify,
  Paper,
  PersonPicker,
  type PickerGroup,
  Popover,
  RowMenuItem,
  SaveBar,
  SaveNote,
  type Saving,
  SearchSelect,
  SecondaryButton,
  SplitButton,
  Stamp,
  TextField,
  TypeToConfirm,
  useModalExit,
} from "../kit";
import { Avatar } from "../platform/avatar";
import { Specimen, Wide } from "./specimen";

/**
 * Lets the floating and editing pieces of the kit be tried with timed results: wait succeeds after
 * a delay, 700 ms unless told otherwise, and fail rejects after the same delay. FloatingPieces
 * keeps what is open and what was picked, and mounts PickerDialog only while a party is being
 * chosen. A choice travels from the dialog through onPick into the text beside the button.
 * EditingPieces keeps the edited values in its own state, so a save lasts only as long as the
 * component is mounted.
 */
const wait = (ms = 700) => new Promise<void>((done) => setTimeout(done, ms));
/**
 * Waits first, so that the time before the failure can be seen as well as the failure itself. It
 * serves as the undo of one notice and as onSave of two EditableValues.
 */
const fail = async () => {
  await wait();
  throw new Error("This part of the gallery always fails.");
};

export function FloatingPieces() {
  const [isOpen, setIsOpen] = useState(false);
  // Undefined until an order is chosen. It is kept here and not inside the Popover, so the choice
  // is still there when the Popover is closed and opened again.
  const [order, setOrder] = useState<string>();
  const [isPicking, setIsPicking] = useState(false);
  // Belongs to the parent of the dialog, so the name stays after PickerDialog is gone.
  const [picked, setPicked] = useState("Nobody yet");
  return (
    <>
      <Specimen name="SplitButton" use="An action and its menu in one frame.">
        <SplitButton
          onClick={() => notify("Downloaded.")}
          menuLabel="More ways to download"
          menu={(close) => (
            <>
              <RowMenuItem label="Download as PDF/A" onClick={close} />
              <RowMenuItem label="Open in system viewer" onClick={close} />
            </>
          )}
        >
          <Download aria-hidden="true" className="icon size-3.5!" />
          Download
        </SplitButton>
      </Specimen>
      <Specimen name="Popover" use="A few controls that hang on a button. It opens where there is room.">
        <span>
          <SecondaryButton size="sm" aria-expanded={isOpen} onClick={() => setIsOpen(!isOpen)}>
            Arrange
          </SecondaryButton>
          {isOpen && (
            <Popover label="Arrange the list" onClose={() => setIsOpen(false)}>
              <Field label="Order">
                {(aria) => (
                  <SearchSelect
                    {...aria}
                    value={order}
                    onChange={setOrder}
                    options={["By name", "By date", "By size"].map((label) => ({ id: label, label }))}
                  />
                )}
              </Field>
            </Popover>
          )}
        </span>
      </Specimen>
      <Specimen name="PersonPicker" use="Somebody the firm knows, or somebody new. In a dialog or a Popover.">
        <SecondaryButton size="sm" onClick={() => setIsPicking(true)}>
          Add party
        </SecondaryButton>
        <span className="text-muted">{picked}</span>
      </Specimen>
      <Specimen name="notify" use="What has been done, with “Undo”. Never the only way to act.">
        <SecondaryButton size="sm" onClick={() => notify("3 documents moved to Evidence.", { undo: () => wait() })}>
          Move, with a way back
        </SecondaryButton>
        <SecondaryButton size="sm" onClick={() => notify("Chat archived.", { undo: fail })}>
          Archive, and undo fails
        </SecondaryButton>
      </Specimen>
      {isPicking && <PickerDialog onPick={setPicked} onClose={() => setIsPicking(false)} />}
    </>
  );
}

/**
 * This list is built while the module loads and calls person, which stands further down. That
 * works because function declarations are hoisted; as a const arrow function, person would not be
 * ready yet and the module would fail to load. In the row that is already on the matter, disabled
 * comes after the spread and so is added to what person returns. The generated rows run from place
 * 0 to 11 and are numbered 2 to 13.
 */
const PEOPLE: PickerGroup[] = [
  {
    id: "near",
    label: "On this client’s other matters",
    rows: [person("Dr. Leon Marsh", "Expert on Reyes: workers’ compensation · Radiologist")],
  },
  {
    id: "all",
    label: "All firm parties",
    rows: [
      person("Howard Street Medical Center", "records@howardstreet.example · (202) 555-0164", "Organization"),
      person("Norvelle Group plc", "No contact on file", "Organization"),
      person("Thomas Corrigan", "tcorrigan@corriganvale.example"),
      { ...person("Dana Whitlock", "Already on this matter"), disabled: true },
      ...Array.from({ length: 12 }, (_, place) => person(`Lorraine Petty ${place + 2}`, "(312) 555-0119")),
    ],
  },
];

/**
 * Makes one row of the picker. The name is also the id, so two rows with the same name would share
 * an id; this is why the generated people carry numbers. The facts are both shown and given as
 * words, and kind becomes the text of the stamp.
 */
function person(name: string, facts: string, kind = "Individual") {
  return {
    id: name,
    name,
    facts,
    words: [facts],
    face: <Avatar name={name} />,
    mark: <Stamp tone="plain">{kind}</Stamp>,
  };
}

/**
 * Picking a known person and creating a new one both end in take, which reports the name and then
 * starts the exit.
 */
function PickerDialog({ onPick, onClose }: { onPick: (name: string) => void; onClose: () => void }) {
  // The ways out of the dialog call beginExit, and onClose goes only to the hook. Calling onClose
  // directly would unmount the dialog at once, because the parent renders it only while isPicking
  // is true, and isExiting would never have its turn.
  const { isExiting, beginExit } = useModalExit(onClose);
  // The parent gets the name before the exit starts. A picked row gives its name as it is, while a
  // typed "Ann" arrives as "Ann, who is new".
  const take = (name: string) => {
    onPick(name);
    beginExit();
  };
  return (
    <BaseModal
      eyebrow="Who"
      title="Add party"
      description="Pick someone the firm already knows. You choose their role on this matter next."
      maxWidth="max-w-lg"
      isExiting={isExiting}
      onRequestClose={beginExit}
      footer={<ModalCancelButton onClick={beginExit} />}
    >
      <PersonPicker
        label="Who to add"
        placeholder="Search by name, email or phone…"
        groups={PEOPLE}
        verb="Add"
        onPick={({ name }) => take(name)}
        createLabel="New party"
        onCreate={(typed) => take(`${typed}, who is new`)}
      />
    </BaseModal>
  );
}

/**
 * The state of each entry is its React key in the list of SaveNotes, so each state may appear only
 * once. The failed entry is the one that brings its own text.
 */
const SAVINGS: Saving[] = [
  { state: "saving" },
  { state: "saved" },
  { state: "failed", problem: "Not saved. Check your connection and try again." },
];

export function EditingPieces() {
  const [name, setName] = useState("Hartwell Bakehouse LLC");
  const [words, setWords] = useState("Hartwell Bakehouse LLC, a District of Columbia limited liability company");
  // The parent holds the text because TypeToConfirm gets it through typed and hands changes back
  // through onChange.
  const [typed, setTyped] = useState("");
  // Keeps names only; the dropped files are not read or sent. A file with a relative path is
  // listed by that path and any other by its name, so a file at "Lease/a.pdf" and a plain "b.pdf"
  // give "Lease/a.pdf, b.pdf". Both drop areas write here, and the later drop replaces the earlier
  // text.
  const [files, setFiles] = useState("Nothing dropped yet");
  // "Partner" is the saved value that SaveBar's hasChanges compares with and that onDiscard
  // restores, so the three have to change together. Typing "Associate" makes hasChanges true, and
  // since onSave does nothing it stays true until the text is put back. An empty title counts as a
  // change and also sets missing.
  const [title, setTitle] = useState("Partner");
  return (
    <>
      <Specimen name="EditableValue" use="Text that is its own field. It saves when one leaves it.">
        <Wide>
          <EditableValue
            label="Name"
            value={name}
            className="text-title font-semibold"
            check={(value) => (value ? undefined : "A client needs a name.")}
            onSave={async (value) => {
              // The name changes only after the wait, so for 700 ms the field has a save under way
              // while value is still the old one. An empty name is turned down by check, which
              // returns the problem as text, or undefined when there is none.
              await wait();
              setName(value);
            }}
          />
          <EditableValue
            label="Written in papers as"
            value={words}
            multiline
            className="font-serif text-read"
            onSave={async (value) => setWords(value)}
          />
          <EditableValue label="Industry" value="" placeholder="Add an industry" onSave={fail} />
          <EditableValue label="Client since" value="March 18, 2026" readOnly onSave={fail} />
        </Wide>
      </Specimen>
      <Specimen name="SaveNote" use="The one way to say how a save goes; useSaving runs it.">
        {SAVINGS.map((saving) => (
          <SaveNote key={saving.state} saving={saving} onRetry={() => {}} />
        ))}
      </Specimen>
      <Specimen name="SaveBar" use="Stays at the pane’s foot under a long form.">
        <Wide>
          <Paper>
            <div className="p-4">
              <TextField label="Title" value={title} onChange={setTitle} />
            </div>
            <SaveBar
              saving={{ state: "rest" }}
              hasChanges={title !== "Partner"}
              missing={title ? undefined : "A title is needed for signatures."}
              onSave={() => {}}
              onDiscard={() => setTitle("Partner")}
            >
              Your name and details appear on documents Tolvo drafts for you.
            </SaveBar>
          </Paper>
        </Wide>
      </Specimen>
      <Specimen name="DropArea" use="Drop files, or press to choose them. useFileDrop makes anything else take them.">
        <Wide>
          {(["large", "strip"] as const).map((look) => (
            <DropArea
              key={look}
              look={look}
              label="Drop files to upload"
              about="or click to choose files — any type."
              folders={look === "strip"}
              onFiles={({ items }) =>
                setFiles(items.map(({ file, relativePath }) => relativePath ?? file.name).join(", "))
              }
            />
          ))}
          <p role="status" className="text-ui text-muted">
            {files}
          </p>
        </Wide>
      </Specimen>
      <Specimen name="TypeToConfirm" use="Before what can’t be taken back.">
        <div className="w-96">
          <TypeToConfirm expected="Hartwell Bakehouse: lease" typed={typed} onChange={setTyped} />
        </div>
      </Specimen>
    </>
  );
}

/** The gallery's dialogs, drawers and menus. */
import { Archive, Download, Trash2 } from "lucide-react";
import { type MouseEvent, useState } from "react";
import {
  BaseModal,
  Collapse,
  ConfirmModal,
  ContextMenu,
  Drawer,
  Field,
  MenuSeparator,
  MenuSurface,
  ModalCancelButton,
  ModalError,
  ModalSubmitButton,
  menuPoint,
  RowMenuItem,
  SearchSelect,
  SecondaryButton,
  type SheetWidth,
  TextField,
  useModalExit,
} from "../kit";
import { Specimen, Wide } from "./specimen";

/**
 * Names the overlays that a button can open, one at a time. Overlays holds the name in its state;
 * each button sets it, and close clears it. The form, long, stepped and palette dialogs are
 * mounted only while they are shown, so they start afresh at each opening. The two ConfirmModals
 * and the RecordDrawer are rendered all the time and told through open. The context menu stands
 * apart, because it needs a position and not a name.
 */
type Shown = "sheet" | "wide" | "steps" | "palette" | "confirm" | "delete" | "drawer" | "menu";

/** Each opens as it would on a screen: with its own keys, its trap for focus, and the way back to the button. */
export function Overlays() {
  const [shown, setShown] = useState<Shown>();
  // The position is also the switch: ContextMenu is rendered while there is a point, and clearing
  // it closes the menu. Picking an item and closing the menu both clear it.
  const [point, setPoint] = useState<{ x: number; y: number }>();
  // One flag sets the button's word, its aria-expanded and the Collapse, so the three can't
  // disagree.
  const [isRevealed, setIsRevealed] = useState(false);
  const close = () => setShown(undefined);
  // A plain function that returns an element, called while rendering, and not a component. Its
  // first argument is typed as Shown, so a misspelt name does not compile.
  const opener = (which: Shown, label: string) => (
    <SecondaryButton size="sm" onClick={() => setShown(which)}>
      {label}
    </SecondaryButton>
  );
  return (
    <>
      <Specimen name="BaseModal" use="The frame of every dialog. Escape closes the top layer only.">
        {opener("sheet", "A form")}
        {opener("wide", "Long and wide")}
        {opener("steps", "In steps")}
        {opener("palette", "As a palette")}
      </Specimen>
      <Specimen name="ConfirmModal" use="Before what can’t be taken back.">
        {opener("confirm", "Confirm")}
        {opener("delete", "Delete, which fails")}
      </Specimen>
      <Specimen name="Drawer" use="A record beside its list; the arrow keys go on to the next.">
        {opener("drawer", "Open drawer")}
      </Specimen>
      <Specimen name="MenuSurface, RowMenuItem" use="A menu that hangs on its button.">
        <div className="relative">
          {opener("menu", "Open menu")}
          {shown === "menu" && (
            <MenuSurface aria-label="Document" onClose={close} className="w-52">
              <MenuItems onPick={close} />
            </MenuSurface>
          )}
        </div>
      </Specimen>
      <Specimen name="ContextMenu" use="A menu at the pointer.">
        <SecondaryButton size="sm" onClick={(press: MouseEvent) => setPoint(menuPoint(press))}>
          Open here
        </SecondaryButton>
        {point && (
          <ContextMenu {...point} onClose={() => setPoint(undefined)}>
            <MenuItems onPick={() => setPoint(undefined)} />
          </ContextMenu>
        )}
      </Specimen>
      <Specimen name="Collapse" use="Shows or hides a block with its height.">
        <Wide>
          <SecondaryButton
            size="sm"
            className="justify-self-start"
            aria-expanded={isRevealed}
            onClick={() => setIsRevealed(!isRevealed)}
          >
            {isRevealed ? "Hide" : "Show"} the steps
          </SecondaryButton>
          <Collapse open={isRevealed}>
            <p className="text-soft">Read 4 documents and searched the file for “notice”.</p>
          </Collapse>
        </Wide>
      </Specimen>
      <Specimen name="data-tip" use="The tooltip of any element.">
        <span data-tip="Close · Esc" className="border-b border-dotted border-line-field">
          Rest the pointer here
        </span>
      </Specimen>

      {shown === "sheet" && <FormDialog onClose={close} />}
      {shown === "wide" && <LongDialog maxWidth="max-w-3xl" onClose={close} />}
      {shown === "steps" && <SteppedDialog onClose={close} />}
      {shown === "palette" && <PaletteDialog onClose={close} />}
      <ConfirmModal
        open={shown === "confirm"}
        title="Close this matter?"
        body="It leaves the list of active matters. You can reopen it at any time."
        confirmLabel="Close matter"
        busyLabel="Closing…"
        onConfirm={() => new Promise((done) => setTimeout(done, 800))}
        onClose={close}
      />
      <ConfirmModal
        open={shown === "delete"}
        tone="danger"
        title={`Delete “${UNBROKEN}”?`}
        body="This permanently removes the chat and its full conversation for everyone on the matter."
        confirmLabel="Delete chat"
        busyLabel="Deleting…"
        onConfirm={async () => {
          // In an async function a throw becomes a rejected promise, which is how ConfirmModal
          // gets the failure. The other ConfirmModal gets a promise that resolves after 800 ms.
          throw new Error("The server did not answer. The chat is still here.");
        }}
        onClose={close}
      />
      <RecordDrawer open={shown === "drawer"} onClose={close} />
    </>
  );
}

/**
 * Shared by the hanging menu and the menu at the pointer. Each passes its own way to close as
 * onPick, which is all that an item does here.
 */
const MenuItems = ({ onPick }: { onPick: () => void }) => (
  <>
    <RowMenuItem icon={<Download aria-hidden="true" className="icon icon-sm" />} label="Download" onClick={onPick} />
    <RowMenuItem
      icon={<Archive aria-hidden="true" className="icon icon-sm" />}
      label="Archive"
      disabled
      onClick={onPick}
    />
    <MenuSeparator />
    <RowMenuItem
      icon={<Trash2 aria-hidden="true" className="icon icon-sm" />}
      label="Delete"
      tone="danger"
      onClick={onPick}
    />
  </>
);

/**
 * What the dialogs here have in common. LongDialog adds a width to it and RecordDrawer adds open.
 */
type DialogProps = { onClose: () => void };

/**
 * A form with its error in view from the start. Cancel and a valid submit both leave through
 * beginExit; the ModalError at the end is always shown and does not depend on the input.
 */
function FormDialog({ onClose }: DialogProps) {
  const { isExiting, beginExit } = useModalExit(onClose);
  // Begins without an ending after the @, so the field's error can be seen without typing.
  const [email, setEmail] = useState("ruth.okafor@hartwell");
  const [folder, setFolder] = useState<string>();
  // Wants an @, at least one character, a dot, and then only word characters up to the end.
  // "ruth.okafor@hartwell" fails, because its one dot stands before the @; with ".com" added it
  // passes.
  const isWhole = /@.+\.\w+$/.test(email);
  return (
    <BaseModal
      eyebrow="Files"
      title="Request files"
      description="Email a secure upload link — what they send waits for your review before it joins the case file."
      maxWidth="max-w-lg"
      isExiting={isExiting}
      onRequestClose={beginExit}
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew.
        event.preventDefault();
        // With an incomplete address the dialog stays open, and the field goes on showing why.
        if (isWhole) beginExit();
      }}
      footer={
        <>
          <ModalCancelButton onClick={beginExit} />
          <ModalSubmitButton>Send request</ModalSubmitButton>
        </>
      }
    >
      <TextField
        label="Email"
        type="email"
        value={email}
        onChange={setEmail}
        error={isWhole ? undefined : "This address has no ending such as .com."}
      />
      <Field label="Folder" optional>
        {(aria) => (
          <SearchSelect {...aria} placeholder="Find a folder" value={folder} onChange={setFolder} options={FOLDERS} />
        )}
      </Field>
      <ModalError>The request was not sent because the server did not answer. Your text is still here.</ModalError>
    </BaseModal>
  );
}

/**
 * A long name without a single space, used in the title of the delete dialog to show how a heading
 * deals with it. Overlays stands above this line but reads it only when it renders, after the
 * module has loaded.
 */
const UNBROKEN = "2026-03-16_Hartwell_Notice-of-non-renewal_signed_FINAL_2.pdf";

/**
 * The id equals the label, so the folder kept by FormDialog is the label itself.
 */
const FOLDERS = ["Correspondence", "Depositions", "Evidence", "Lease and amendments", "Pleadings", "Research"].map(
  (label) => ({ id: label, label }),
);

/**
 * Thirty paragraphs make the body taller than most windows, so it has to scroll. Each line holds
 * its own number and can therefore serve as its key.
 */
function LongDialog({ onClose, maxWidth }: DialogProps & { maxWidth: SheetWidth }) {
  const { isExiting, beginExit } = useModalExit(onClose);
  return (
    <BaseModal
      title="Terms"
      maxWidth={maxWidth}
      closeOnBackdrop
      isExiting={isExiting}
      onRequestClose={beginExit}
      footer={<ModalSubmitButton onClick={beginExit}>Done</ModalSubmitButton>}
    >
      {Array.from({ length: 30 }, (_, place) => `Section ${place + 1}. What does not fit scrolls in the body.`).map(
        (line) => (
          <p key={line}>{line}</p>
        ),
      )}
    </BaseModal>
  );
}

/**
 * The order here is the order of the dialog, and next is the label of the button that leaves the
 * step. The step count and the test for the last step use the length, so a step can be added here
 * alone.
 */
const STEPS = [
  { title: "Who is the client?", text: "A name is enough.", next: "Continue" },
  {
    title: "Who is on the other side?",
    text: "Their names are checked for conflicts. Leave it empty if nobody is.",
    next: "Continue",
  },
  { title: "Ready", text: "The matter opens with its first chat.", next: "Open matter" },
];

function SteppedDialog({ onClose }: DialogProps) {
  const { isExiting, beginExit } = useModalExit(onClose);
  // Counts from 0, while the eyebrow adds 1: place 0 reads "Step 1 of 3". At place 2 the main
  // button begins the exit and does not move on.
  const [place, setPlace] = useState(0);
  const step = STEPS[place];
  // Covers a place outside the list and lets the code below use step without further checks. The
  // buttons stay within 0 to 2, since Back is missing at 0 and the last step leaves. The hooks
  // stand above this return so that they run at each render.
  if (!step) return null;
  return (
    <BaseModal
      step={place}
      eyebrow={`Step ${place + 1} of ${STEPS.length}`}
      title={step.title}
      isExiting={isExiting}
      onRequestClose={beginExit}
      footer={
        <>
          {place > 0 && <ModalCancelButton onClick={() => setPlace(place - 1)}>Back</ModalCancelButton>}
          <ModalSubmitButton onClick={() => (place === STEPS.length - 1 ? beginExit() : setPlace(place + 1))}>
            {step.next}
          </ModalSubmitButton>
        </>
      }
    >
      <p>{step.text}</p>
    </BaseModal>
  );
}

/**
 * Has no visible title, so ariaLabel gives the dialog its name. The input keeps its own text,
 * which is gone once the dialog is unmounted.
 */
function PaletteDialog({ onClose }: DialogProps) {
  const { isExiting, beginExit } = useModalExit(onClose);
  return (
    <BaseModal
      ariaLabel="Find"
      align="palette"
      maxWidth="max-w-xl"
      rounded
      closeOnBackdrop
      isExiting={isExiting}
      onRequestClose={beginExit}
      bodyClassName="px-5 py-4"
    >
      <input aria-label="Find" placeholder="Find a matter" className="w-full text-head outline-none" />
    </BaseModal>
  );
}

/**
 * The "of 3" in the drawer's text is written by hand, so it has to change along with this list.
 */
const RECORDS = ["Notice of non-renewal", "Lease, Pier 9 warehouse", "Courier receipt"];

function RecordDrawer({ open, onClose }: DialogProps & { open: boolean }) {
  // The two setters do not check the range; hasPrev and hasNext tell the Drawer where it ends. At
  // place 2, hasNext is 2 < 2, which is false. As the drawer's component stays mounted, it opens
  // again at the record where it was closed.
  const [place, setPlace] = useState(0);
  return (
    <Drawer
      open={open}
      onClose={onClose}
      title={RECORDS[place]}
      widthPx={560}
      onPrev={() => setPlace(place - 1)}
      onNext={() => setPlace(place + 1)}
      hasPrev={place > 0}
      hasNext={place < RECORDS.length - 1}
      footer={<SecondaryButton onClick={onClose}>Done</SecondaryButton>}
    >
      <p className="p-6 text-soft">Document {place + 1} of 3.</p>
    </Drawer>
  );
}

/** How a client comes into the firm: typed in, or read from their own files. */
import { type FormEvent, type ReactNode, useRef, useState } from "react";
import type { Id } from "../../../backend/_generated/dataModel";
import {
  BaseModal,
  ModalCancelButton,
  ModalSubmitButton,
  SectionErrorBoundary,
  Stamp,
  SteadyLabel,
  useModalExit,
} from "../../kit";
import { LeaveGuard } from "../../platform/leave-guard";
import type { IntakeStart } from "../papers/drop-start";
import { useClientIntakeFlow } from "../papers/intake-flow";
import { ClientConflicts } from "./client-conflicts";
import { type FirmMember, isBegun } from "./client-form";
import { NewClientFromFilesNotice, useSeenNotice } from "./files-notice";
import { TypedClient } from "./typed-client";
import { useNewClient } from "./use-new-client";

/**
 * Both ways in share these members: the typed form lists them as possible lead attorneys, and the
 * file intake receives them too.
 */
export type ClientIntakeProps = {
  organizationId: Id<"organizations">;
  members: readonly FirmMember[];
  /** Tells first that a client can come in by their files. */
  intro: boolean;
  onClose: () => void;
  onCreatedMatter: (matterId: Id<"projects">) => void;
};

const HEIGHT = "min(36rem, calc(100dvh - 4rem))";
const WIDE_HEIGHT = "min(60rem, calc(100dvh - 4rem))";

/**
 * Both flows are called on every render, since hooks can't be conditional, and the file intake
 * takes the dialog over as soon as it returns something. Until then the typed client is shown,
 * with its notice, form and conflict pages.
 */
export function ClientIntakeModal(props: ClientIntakeProps) {
  const { organizationId, members, intro, onCreatedMatter } = props;
  // A ref, not state: it is written just before the exit begins and read when the exit calls back,
  // and nothing on screen depends on it.
  const made = useRef<Id<"projects">>(undefined);
  // The dialog is closed before the new matter is handed on. After a cancel, or a client created
  // without a matter, the ref is empty and only onClose is called.
  const { isExiting, beginExit } = useModalExit(() => {
    props.onClose();
    if (made.current) onCreatedMatter(made.current);
  });
  const finish = (matterId?: Id<"projects">) => {
    made.current = matterId;
    beginExit();
  };
  // Reads intro once, at mount. A later change of the prop doesn't bring the notice back.
  const [isNotice, setIsNotice] = useState(intro);
  // Set by the drop area on the typed page and read by the intake flow, which is how dropped files
  // lead from one to the other.
  const [start, setStart] = useState<IntakeStart>();
  const flow = useNewClient({ organizationId, members, onCreated: finish });
  const intake = useClientIntakeFlow({ organizationId, members, start, onDone: finish, onCancelled: beginExit });
  useSeenNotice(intro);
  // Guards as soon as files were dropped or any text was typed; a changed status or lead alone
  // doesn't count. It is switched off during the exit, or finishing would itself be taken for
  // leaving. Escape is left to it only while the intake isn't shown.
  const guard = (
    <LeaveGuard on={!isExiting && (start !== undefined || isBegun(flow.form))} isForEscape={intake === undefined}>
      The client is not created yet, and what you entered or dropped here would be lost.
    </LeaveGuard>
  );

  if (intake) {
    return (
      <BaseModal
        beside={guard}
        eyebrow={intake.eyebrow}
        title={intake.title}
        description={intake.description}
        top={intake.header}
        maxWidth={intake.maxWidth}
        height={intake.maxWidth === "max-w-5xl" ? WIDE_HEIGHT : HEIGHT}
        step={intake.page}
        isExiting={isExiting}
        onRequestClose={intake.requestClose}
        onSubmit={intake.onSubmit}
        footer={intake.footer}
      >
        <SectionErrorBoundary section="client-intake">{intake.body}</SectionErrorBoundary>
      </BaseModal>
    );
  }

  // The notice goes before everything else. After that the presence of hits decides, so going back
  // to the form means clearing them, which flow.back does, along with the note and the chosen
  // client.
  const step = isNotice ? "notice" : flow.hits ? "conflicts" : "form";
  // The Record type makes the compiler demand a page for each step. All three are built on every
  // render, but these are only elements: the hooks inside a body run only once that body is
  // rendered.
  const steps: Record<typeof step, { title: ReactNode; description: string; footer: ReactNode; body: ReactNode }> = {
    notice: {
      title: (
        <span className="grid justify-items-start gap-1.5">
          <Stamp tone="gold">New feature</Stamp>
          Drop the client’s files. Tolvo opens the client and the matter.
        </span>
      ),
      description: "You no longer have to type a new client in. You still can.",
      footer: <ModalSubmitButton>Got it</ModalSubmitButton>,
      body: <NewClientFromFilesNotice />,
    },
    form: {
      title: "New client",
      description:
        "Drop the client's files and Tolvo fills this in, or type a name. Everything else can be set now or later on the client's Settings.",
      footer: (
        <>
          <ModalCancelButton onClick={beginExit} disabled={flow.isBusy} />
          <CreateButton flow={flow} label={flow.form.opensMatter ? "Create client + matter" : "Create client"} />
        </>
      ),
      body: <TypedClient flow={flow} onStarted={setStart} />,
    },
    conflicts: {
      title: "Possible match",
      description: "Tolvo checked the firm's book before creating anything.",
      footer: (
        <>
          <ModalCancelButton onClick={flow.back} disabled={flow.isBusy}>
            Back
          </ModalCancelButton>
          <CreateButton
            flow={flow}
            label={flow.sameClient ? "Record & use the client on record" : "Record & create new client"}
          />
        </>
      ),
      body: <ClientConflicts flow={flow} hits={flow.hits ?? []} />,
    },
  };
  // The body is taken out because it goes inside the error boundary as a child, while the title,
  // description and footer are passed on as props.
  const { body, ...shown } = steps[step];
  return (
    <BaseModal
      beside={guard}
      {...shown}
      eyebrow="Client"
      maxWidth="max-w-xl"
      height={isNotice ? undefined : HEIGHT}
      step={step}
      isExiting={isExiting}
      onRequestClose={beginExit}
      onSubmit={(event: FormEvent) => {
        // Without this the browser would submit the form itself and reload the page.
        event.preventDefault();
        // On the notice, submitting only moves on to the form. Elsewhere canSubmit is asked here
        // too, not just by the button, so an incomplete form or a blank note sends nothing.
        if (isNotice) setIsNotice(false);
        else if (flow.canSubmit) void flow.submit();
      }}
    >
      <SectionErrorBoundary section="new-client">{body}</SectionErrorBoundary>
    </BaseModal>
  );
}

/**
 * canSubmit covers both pages: the form needs a name, and a matter name if one is opened, while
 * the conflicts page needs a note. It is false while a call is under way.
 */
const CreateButton = ({ flow, label }: { flow: ReturnType<typeof useNewClient>; label: string }) => (
  <ModalSubmitButton disabled={!flow.canSubmit}>
    <SteadyLabel show={flow.isBusy ? "Creating…" : label} labels={[label, "Creating…"]} />
  </ModalSubmitButton>
);

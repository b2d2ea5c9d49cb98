/**
 * The dialogs that screens use: with steps that turn, with Cancel and a submitting button, or asking for a plain yes.
 */
import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from "react";
import { PlainButton, PrimaryButton } from "../buttons";
import { errName, extractError, isUserFacingBackendError } from "../errors";
import { useLatest } from "../held-values";
import { Notice } from "../page";
import { reportCaught } from "../report";
import { SteadyLabel } from "../steady-label";
import { Sheet, type SheetProps } from "./sheet";

/** How long the old step of a dialog is shown turning out. */
export const TURN_OUT_MS = 140;

/** The dialog that screens use: a sheet, and with `step` one whose pages turn. */
export function BaseModal(props: Omit<SheetProps, "turn" | "turnKey">) {
  const { step } = props;
  const [shownStep, setShownStep] = useState(step);
  const [hasTurned, setHasTurned] = useState(false);
  const held = useRef(props);
  const isLeaving = step !== shownStep;
  useLayoutEffect(() => {
    if (!isLeaving) held.current = props;
  });
  useEffect(() => {
    if (!isLeaving) return;
    const timer = setTimeout(() => {
      setShownStep(step);
      setHasTurned(true);
    }, TURN_OUT_MS);
    return () => clearTimeout(timer);
  }, [isLeaving, step]);

  if (step === undefined) return <Sheet {...props} />;
  const shown = isLeaving ? held.current : props;
  return (
    <Sheet
      {...shown}
      beside={props.beside}
      isExiting={props.isExiting}
      onRequestClose={props.onRequestClose}
      turn={isLeaving ? "out" : hasTurned ? "in" : undefined}
      turnKey={shownStep}
    />
  );
}

/** Plays a dialog's exit before its owner takes it away. */
export function useModalExit(onClose: () => void, exitMs = 150) {
  const [isExiting, setIsExiting] = useState(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const latest = useLatest(onClose);
  useEffect(() => () => clearTimeout(timer.current), []);
  const [beginExit] = useState(() => () => {
    if (timer.current !== undefined) return;
    setIsExiting(true);
    timer.current = setTimeout(() => {
      timer.current = undefined;
      setIsExiting(false);
      latest.current();
    }, exitMs);
  });
  return { isExiting, beginExit };
}

export const ModalCancelButton = (props: { onClick: () => void; disabled?: boolean; children?: ReactNode }) => (
  <PlainButton onClick={props.onClick} disabled={props.disabled}>
    {props.children ?? "Cancel"}
  </PlainButton>
);

/** Submits the dialog's form, or is a plain button when it has an action of its own; it keeps its width while busy. */
export function ModalSubmitButton(
  props: { onClick?: () => void; disabled?: boolean } & (
    | { children: string; isBusy: boolean; busyLabel: string }
    | { children: ReactNode; busyLabel?: undefined }
  ),
) {
  return (
    <PrimaryButton type={props.onClick ? "button" : "submit"} onClick={props.onClick} disabled={props.disabled}>
      {props.busyLabel === undefined ? (
        props.children
      ) : (
        <SteadyLabel
          show={props.isBusy ? props.busyLabel : props.children}
          labels={[props.children, props.busyLabel]}
        />
      )}
    </PrimaryButton>
  );
}

/** Why the dialog is still open. */
export const ModalError = ({ children }: { children: ReactNode }) => (
  <div ref={reveal}>
    <Notice tone="bad">{children}</Notice>
  </div>
);

/** As a `ref` of what appears in answer to a press: at the end of a long form nobody would see it. */
export const reveal = (element: HTMLElement | null): void => element?.scrollIntoView?.({ block: "nearest" });

type ConfirmModalProps = {
  open: boolean;
  title: ReactNode;
  description?: ReactNode;
  /** Of a list each text is a paragraph. */
  body: ReactNode | readonly string[];
  confirmLabel?: string;
  cancelLabel?: string;
  busyLabel?: string;
  tone?: "primary" | "danger";
  zIndex?: SheetProps["zIndex"];
  /** What it asks about is being done already, started elsewhere. */
  isBusy?: boolean;
  /** What is said of a failure that has no words of its own. */
  fallback?: string;
  /** Answers `false` when there is something to read first: the dialog stays. */
  onConfirm: () => unknown;
  onClose: () => void;
};

export function ConfirmModal(props: ConfirmModalProps) {
  return props.open ? <OpenConfirmModal {...props} /> : null;
}

function OpenConfirmModal(props: ConfirmModalProps) {
  const { confirmLabel = "Confirm", cancelLabel = "Cancel", busyLabel = "Working…", tone = "primary" } = props;
  const { isExiting, beginExit } = useModalExit(props.onClose);
  const [isConfirming, setIsConfirming] = useState(false);
  const isBusy = isConfirming || props.isBusy === true;
  const [error, setError] = useState<string>();
  const confirm = async () => {
    setIsConfirming(true);
    setError(undefined);
    try {
      if ((await props.onConfirm()) !== false) beginExit();
    } catch (failure) {
      if (!isUserFacingBackendError(failure)) reportCaught("confirm-action", errName(failure));
      setError(extractError(failure) ?? props.fallback ?? "Something went wrong");
    } finally {
      setIsConfirming(false);
    }
  };
  return (
    <BaseModal
      title={props.title}
      description={props.description}
      zIndex={props.zIndex ?? 130}
      isExiting={isExiting}
      onRequestClose={beginExit}
      footer={
        <>
          <ModalCancelButton onClick={beginExit} disabled={isBusy}>
            {cancelLabel}
          </ModalCancelButton>
          {/* Return does what was asked for, unless that cannot be undone. */}
          <PrimaryButton
            tone={tone}
            data-first-focus={tone === "primary" ? "" : undefined}
            onClick={confirm}
            disabled={isBusy}
          >
            <SteadyLabel show={isBusy ? busyLabel : confirmLabel} labels={[confirmLabel, busyLabel]} />
          </PrimaryButton>
        </>
      }
    >
      <div className="wrap-anywhere">
        {Array.isArray(props.body)
          ? props.body.map((text) => (
              <p key={text} className="not-first:mt-2">
                {text}
              </p>
            ))
          : props.body}
      </div>
      {error && <ModalError>{error}</ModalError>}
    </BaseModal>
  );
}

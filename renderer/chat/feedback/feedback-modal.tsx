/** The form through which users tell the makers what works and what does not. */
import { useAction, useMutation } from "convex/react";
import { type ReactNode, useEffect, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import {
  BaseModal,
  CheckBox,
  errName,
  ModalCancelButton,
  ModalError,
  ModalSubmitButton,
  notify,
  reportCaught,
  SelectField,
  TextAreaField,
  useLatest,
  useModalExit,
  useShown,
} from "../../kit";
import { usePlatform } from "../../platform/platform";
import { useConnectionHealth } from "../../platform/session/connection-health";
import { type FeedbackCategory, type FeedbackVariant, registerFeedbackForm } from "./feedback-store";

/**
 * Being a `Record` over the variants, this stops compiling when a kind is added without a title.
 */
const TITLES: Record<FeedbackVariant, string> = {
  up: "Give praise",
  down: "Help us improve",
  bug: "Report a problem",
  contact: "Contact support",
};

const CATEGORIES: { value: FeedbackCategory; label: string }[] = [
  { value: "ui-bug", label: "UI bug" },
  { value: "wrong-behavior", label: "Incorrect functionality" },
  { value: "not-correct", label: "Not factually correct" },
  { value: "incomplete", label: "Incomplete response" },
  { value: "other", label: "Other" },
];

/**
 * Applied to the initial text and to changes from outside as well as to the field, because the
 * field's `maxLength` limits only what the user types.
 */
const MAX_DETAILS = 5000;
const FAILED = "Couldn't send your feedback — please try again.";

/** What the window can do for a report. */
export type FeedbackHost = {
  platform: "desktop" | "web";
  appVersion?: string;
  /** A picture of the application's window; calls back once the user has allowed it. */
  capture?: (options: { onGranted?: () => void }) => Promise<Blob | undefined>;
  /**
   * False means that the picture did not arrive, which fails the whole submission. A host without
   * this function sends the report with no picture.
   */
  putToUrl?: (url: string, headers: Record<string, string>, image: Blob) => Promise<boolean>;
  /** Whoever opens the form takes the picture before. */
  eagerCapture?: boolean;
};

/**
 * The `initial…` values and the preset tick for `screenshot` are read when the form mounts. Later
 * changes to an open form come through its registered handle, not through these props.
 */
export type FeedbackModalProps = {
  variant: FeedbackVariant;
  host: FeedbackHost;
  onClose: () => void;
  onSubmitted?: () => void;
  /** The address of the screen that the feedback is about. */
  route?: string;
  matterId?: Id<"projects">;
  chatId?: Id<"chats">;
  messageId?: Id<"chatMessages">;
  screenshot?: Blob;
  initialCategory?: FeedbackCategory;
  initialDetails?: string;
  /** Tolvo fills it in with the user, who says "yes, send it" to Tolvo and not into the field. */
  isAssisted?: boolean;
};

/** The host as a reply knows it, which is never pictured: the words are at hand. */
export function useReplyFeedbackHost(): FeedbackHost {
  // With no `capture` here, the form offers a screenshot only if one is passed to it.
  const { host } = usePlatform();
  return { platform: host.kind, appVersion: host.appVersion };
}

/**
 * The form's state lives here, and `useScreenshot` holds the picture beside it. Both the submit
 * button and the registered handle go through `submit`, so they share the same busy state, error
 * handling and closing.
 */
export function FeedbackModal(props: FeedbackModalProps) {
  const { variant, host, messageId } = props;
  const { isExiting, beginExit } = useModalExit(props.onClose);
  // The empty string stands for "Select…" in the list and is turned into undefined when the form
  // is sent.
  const [category, setCategory] = useState<FeedbackCategory | "">(props.initialCategory ?? "");
  const [details, setDetails] = useState((props.initialDetails ?? "").slice(0, MAX_DETAILS));
  // Counts only when there is a `messageId`; without one the box is not drawn and the value is not
  // sent.
  const [includesThread, setIncludesThread] = useState(true);
  const picture = useScreenshot(props);
  const send = useFeedbackSubmit(props);
  const [isBusy, setIsBusy] = useState(false);
  const { online } = useConnectionHealth();
  // Trouble with the connection is what people report. It is sent later, and nobody waits for that in front of a form.
  const isLater = isBusy && !online;
  const isShown = useShown();
  const [error, setError] = useState<string>();
  // Only praise or criticism of a message counts as being about it. A bug report with a
  // `messageId` keeps the screenshot choice and the general placeholder.
  const isAboutMessage = messageId !== undefined && (variant === "up" || variant === "down");

  // Resolves to whether the report went out and does not throw when sending fails, so that the
  // handle can turn the result into "sent" or "failed".
  const submit = async (): Promise<boolean> => {
    // A second press while the first is under way would send the report twice.
    if (isBusy) return false;
    setIsBusy(true);
    setError(undefined);
    try {
      await send({ category: category || undefined, details: details.trim(), includesThread, image: picture.toSend });
    } catch (failure) {
      reportCaught("feedback-submit", errName(failure));
      // A form that was closed to be sent later has no place left for its error, so the failure
      // appears as a passing notice.
      if (isShown.current) setError(FAILED);
      else notify(FAILED, { tone: "bad" });
      // Only failure frees the form for another try. After success it stays busy while it leaves
      // the screen, so nothing can be sent again in that time.
      setIsBusy(false);
      return false;
    }
    // Runs even when the form has been closed meanwhile, since the report has arrived either way.
    props.onSubmitted?.();
    if (isShown.current) beginExit(); // Closed before, it would take along the form that was opened since.
    return true;
  };
  useRegisteredForm(variant, {
    hasScreenshot: () => picture.toSend !== undefined,
    // An undefined entry leaves its field as it is, while an empty `details` clears the text. So
    // `{ category: "other" }` changes the category and keeps what the user has written.
    update(change) {
      if (change.category !== undefined) setCategory(change.category);
      if (change.details !== undefined) setDetails(change.details.slice(0, MAX_DETAILS));
      // This only sets the tick and takes no picture. With none at hand `toSend` stays undefined,
      // and `hasScreenshot` answers accordingly.
      if (change.screenshot !== undefined) picture.setIncluded(change.screenshot);
    },
    // Blank text is answered with "empty" and nothing is sent. The submit button has no such
    // check, as the details are optional there.
    send: async () => (details.trim() === "" ? "empty" : (await submit()) ? "sent" : "failed"),
    close: beginExit,
  });

  // The form steps aside so that the picture shows the application behind it. The component stays
  // mounted, so the text and choices are still there when it returns.
  if (picture.isCapturing) return null;
  return (
    <BaseModal
      eyebrow="Tolvo"
      title={TITLES[variant]}
      isExiting={isExiting}
      onRequestClose={() => (!isBusy || isLater) && beginExit()}
      onSubmit={(event) => {
        // Otherwise the browser would submit the form itself and load the page anew.
        event.preventDefault();
        void submit();
      }}
      footer={
        <>
          <ModalCancelButton onClick={beginExit} disabled={isBusy && !isLater}>
            {isLater ? "Close, and send later" : "Cancel"}
          </ModalCancelButton>
          <ModalSubmitButton disabled={isBusy} isBusy={isBusy} busyLabel="Sending…">
            Submit
          </ModalSubmitButton>
        </>
      }
    >
      {(variant === "down" || variant === "bug") && (
        <SelectField
          label="What type of issue do you wish to report?"
          optional
          value={category}
          onChange={(value) => setCategory(value as FeedbackCategory | "")}
          options={[{ value: "", label: "Select…" }, ...CATEGORIES]}
        />
      )}
      <TextAreaField
        label="Please provide details:"
        optional
        rows={4}
        maxLength={MAX_DETAILS}
        autoFocus
        data-draft-field=""
        data-voice-chat={props.isAssisted ? "" : undefined}
        placeholder={placeholderOf(variant, isAboutMessage)}
        value={details}
        onChange={setDetails}
      />
      {variant === "bug" && messageId && <Note>The technical error from this turn is attached automatically.</Note>}
      {messageId && (
        <CheckBox checked={includesThread} onChange={setIncludesThread}>
          Include this conversation so our team can investigate
        </CheckBox>
      )}
      {!isAboutMessage && picture.isOffered && <ScreenshotChoice picture={picture} platform={host.platform} />}
      <Note>This goes to Tolvo's support team so we can investigate. Your data is never used to train models.</Note>
      {error && <ModalError>{error}</ModalError>}
    </BaseModal>
  );
}

function placeholderOf(variant: FeedbackVariant, isAboutMessage: boolean): string {
  if (variant === "bug") return "What went wrong, or what were you trying to do?";
  if (variant === "contact") return "How can we help?";
  if (variant === "up") {
    return isAboutMessage ? "What was satisfying about this response?" : "What's working well for you?";
  }
  return isAboutMessage ? "What was unsatisfying about this response?" : "What's not working well?";
}

const Note = ({ children }: { children: ReactNode }) => <p className="text-small text-muted">{children}</p>;

type Picture = ReturnType<typeof useScreenshot>;

/**
 * Having a picture and sending it are kept apart: `available` is what exists, `isIncluded` is the
 * tick, and `toSend` needs both.
 */
function useScreenshot({ host, variant, screenshot }: FeedbackModalProps) {
  // A picture taken in advance is ticked for complaints and bugs. With praise or a support request
  // it is merely offered, and goes along only if the user ticks the box.
  const [isIncluded, setIsIncluded] = useState(screenshot !== undefined && (variant === "down" || variant === "bug"));
  const [captured, setCaptured] = useState<Blob>();
  const [isCapturing, setIsCapturing] = useState(false);
  const [hasFailed, setHasFailed] = useState(false);
  const available = screenshot ?? captured;
  const capture = async () => {
    if (!host.capture) return;
    try {
      // The form stays visible while permission is being asked and hides only once it is granted.
      const image = await host.capture({ onGranted: () => setIsCapturing(true) });
      setCaptured(image);
      setIsIncluded(image !== undefined);
      // No picture without an error, as after a refusal, shows the same note as a failure and
      // leaves the box unticked.
      setHasFailed(image === undefined);
    } catch (error) {
      console.warn("[feedback] screenshot capture failed:", error);
      reportCaught("feedback-capture", errName(error));
      setHasFailed(true);
    } finally {
      // Runs on every outcome; without it a failed capture would leave the form hidden.
      setIsCapturing(false);
    }
  };
  return {
    isCapturing,
    hasFailed,
    isIncluded,
    isOffered: available !== undefined || host.capture !== undefined,
    toSend: isIncluded ? available : undefined,
    setIncluded: setIsIncluded,
    /** Ticks the box, taking the picture first when there is none. */
    choose(wanted: boolean) {
      if (wanted) setHasFailed(false);
      // Unticking keeps the picture, so ticking again reuses it. With none at hand, the box
      // becomes ticked only when `capture` has brought one.
      if (!wanted || available || !host.capture) setIsIncluded(wanted);
      else void capture();
    },
  };
}

function ScreenshotChoice({ picture, platform }: { picture: Picture; platform: FeedbackHost["platform"] }) {
  return (
    <div className="grid gap-2">
      <CheckBox checked={picture.isIncluded} onChange={picture.choose}>
        <span>
          Include a screenshot of the app
          <span className="block text-small text-muted">
            {platform === "web"
              ? "Only this Tolvo tab is captured — never anything else on your screen. Your browser will ask to share the tab."
              : "Only Tolvo's own window is captured — never anything else on your screen."}
          </span>
        </span>
      </CheckBox>
      {picture.hasFailed && (
        <Note>Screenshot capture was canceled or unavailable — you can still submit without one.</Note>
      )}
      {picture.toSend && <Preview image={picture.toSend} />}
    </div>
  );
}

function Preview({ image }: { image: Blob }) {
  const [address, setAddress] = useState<string>();
  // An object URL holds its image in memory until it is revoked, so each one is released when the
  // image changes or the preview goes.
  useEffect(() => {
    const made = URL.createObjectURL(image);
    setAddress(made);
    return () => URL.revokeObjectURL(made);
  }, [image]);
  if (!address) return null;
  return (
    <img
      src={address}
      alt="Screenshot that will be attached"
      className="max-h-40 justify-self-start rounded-control border border-line"
    />
  );
}

type Filled = { category?: FeedbackCategory; details: string; includesThread: boolean; image?: Blob };

/**
 * The picture is uploaded first and the report then refers to it by its key. If the upload throws,
 * the report is not submitted either, and the caller sees one failure for both.
 */
function useFeedbackSubmit(props: FeedbackModalProps): (filled: Filled) => Promise<void> {
  const { variant, host, route, matterId, chatId, messageId } = props;
  const requestUpload = useAction(backend.storage.requestFeedbackScreenshotUploadUrl);
  const submit = useMutation(backend.feedback.submit);
  const upload = async (image: Blob): Promise<string | undefined> => {
    if (!host.putToUrl) return undefined;
    // A blob may carry no type, and the upload request needs one.
    const contentType = image.type || "image/png";
    const ticket = await requestUpload({ matterId, contentType, sizeBytes: image.size });
    const isUploaded = await host.putToUrl(ticket.uploadUrl, ticket.requiredHeaders, image);
    // Turned into an error so that the user can try again, rather than a report going out without
    // the picture that was ticked.
    if (!isUploaded) throw new Error("The screenshot could not be uploaded.");
    return ticket.storageKey;
  };
  return async ({ category, details, includesThread, image }) => {
    // "bug" and "contact" are not ratings. A bug report on a message is therefore sent with source
    // "screen", no rating and its `route`, and still carries the `messageId`.
    const rating = variant === "up" || variant === "down" ? variant : undefined;
    const isAboutMessage = messageId !== undefined && rating !== undefined;
    await submit({
      platform: host.platform,
      appVersion: host.appVersion,
      source: isAboutMessage ? "message" : "screen",
      rating,
      category,
      details: details || undefined,
      route: isAboutMessage ? undefined : route,
      matterId,
      chatId,
      messageId,
      includeThread: messageId ? includesThread : undefined,
      screenshotKey: image && (await upload(image)),
    });
  };
}

/** Keeps the open form within reach of the rest of the window, always in its latest state. */
function useRegisteredForm(
  variant: FeedbackVariant,
  form: Omit<Parameters<typeof registerFeedbackForm>[0] & object, "variant">,
): void {
  // The handle is registered once for each variant and looks up the current functions on every
  // call. Registering at each render would notify the store's listeners with every letter typed,
  // and a fixed handle would send outdated text.
  const latest = useLatest(form);
  useEffect(() => {
    registerFeedbackForm({
      variant,
      hasScreenshot: () => latest.current.hasScreenshot(),
      update: (change) => latest.current.update(change),
      send: () => latest.current.send(),
      close: () => latest.current.close(),
    });
    // Tells the store's listeners that no form is open any more; from then on `sendFeedbackForm`
    // answers "closed".
    return () => registerFeedbackForm(undefined);
  }, [variant, latest]);
}

/** Lets code that has no handle on the feedback form open, fill, send and close it. One form a window. */
import { useSyncExternalStore } from "react";
import { FEEDBACK_CATEGORIES } from "../../../shared/record-words";

export type FeedbackVariant = "up" | "down" | "bug" | "contact";
export type FeedbackCategory = (typeof FEEDBACK_CATEGORIES)[number];
export const isFeedbackCategory = (text: string): text is FeedbackCategory =>
  (FEEDBACK_CATEGORIES as readonly string[]).includes(text);

export type FeedbackRequest = { variant: FeedbackVariant; details?: string; category?: FeedbackCategory };
export type FeedbackChange = { details?: string; category?: FeedbackCategory; screenshot?: boolean };

export type FeedbackFormHandle = {
  variant: FeedbackVariant;
  /** Whether a screenshot would go along if the form were sent now. */
  hasScreenshot: () => boolean;
  update: (change: FeedbackChange) => void;
  send: () => Promise<"empty" | "sent" | "failed">;
  close: () => void;
};
type Opener = (request: FeedbackRequest) => unknown;

let opener: Opener | undefined;
let form: FeedbackFormHandle | undefined;
const listeners = new Set<() => void>();

export function registerFeedbackOpener(next: Opener | undefined): void {
  opener = next;
}

export function registerFeedbackForm(next: FeedbackFormHandle | undefined): void {
  form = next;
  for (const listener of listeners) listener();
}

export const feedbackFormOpen = (): boolean => form !== undefined;

export const useFeedbackFormOpen = (): boolean => useSyncExternalStore(subscribe, feedbackFormOpen);

function subscribe(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/** Fills the open form of this kind, or opens one; false when nothing on screen can open it. */
export async function openFeedbackForm(request: FeedbackRequest): Promise<boolean> {
  const { variant, ...change } = request;
  if (form?.variant === variant) {
    form.update(change);
    return true;
  }
  if (!opener) return false;
  await opener(request);
  return true;
}

export function changeFeedbackForm(change: FeedbackChange): boolean {
  form?.update(change);
  return form !== undefined;
}

export const feedbackFormHasScreenshot = (): boolean => form?.hasScreenshot() ?? false;

export const sendFeedbackForm = async (): Promise<"empty" | "sent" | "failed" | "closed"> =>
  form ? form.send() : "closed";

export const closeFeedbackForm = (): void => form?.close();

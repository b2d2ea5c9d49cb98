/** Fills in the support form where the user sees it, and sends it only on the user's own word. */
import { api as backend } from "../../../backend/_generated/api";
import {
  changeFeedbackForm,
  closeFeedbackForm,
  type FeedbackVariant,
  feedbackFormHasScreenshot,
  feedbackFormOpen,
  isFeedbackCategory,
  openFeedbackForm,
  sendFeedbackForm,
} from "../../chat/feedback/feedback-store";
import { errName, reportCaught } from "../../kit";
import { confirmAnswer, saysNo } from "../words/answers";
import type { Handlers, ToolAnswer } from "./tool-list";
import { becomes, pass } from "./wait-until";
import type { VoiceWorld } from "./world";

/**
 * Narrows `Handlers` to these five rows of the table, so a handler that is missing or misspelt
 * here fails the type check.
 */
type SupportTools =
  "open_support_form" | "fill_support_form" | "send_support_form" | "cancel_support_form" | "note_missing_feature";

/**
 * From the `kind` the model gives to the variant of the form. A kind that isn't listed, or an
 * empty one, becomes "contact" in `open_support_form`.
 */
const VARIANTS = new Map<string, FeedbackVariant>([
  ["bug", "bug"],
  ["problem", "down"],
  ["praise", "up"],
]);
/** "Before you send it, add the date" and "What happens when I send it?" speak of sending, and ask for something else. */
const asksToSend = (text: string): boolean =>
  /\b(?:send|submit)\b/i.test(text) && !saysNo(text) && !SPEAKS_OF_SENDING.test(text);
/**
 * One of these words anywhere, or a question mark at the end, is enough to hold the form back:
 * "Send it tomorrow" doesn't send. Too strict a match costs little, because `send_support_form`
 * then has the assistant ask again.
 */
const SPEAKS_OF_SENDING =
  /\?\s*$|\b(?:before|until|till|when|if|unless|once|after|wait|first|did|why|what|who|how|later|tomorrow)\b/i;
const DRAWN_MS = 50;
/**
 * How long the opening may take before the user is told that the form can't open here.
 */
const OPENED_MS = 2000;

/**
 * The key type covers each result of `sendFeedbackForm`, so a new result won't compile until it
 * has an answer here.
 */
const SENT: Record<Awaited<ReturnType<typeof sendFeedbackForm>>, ToolAnswer> = {
  sent: { ok: true, sent: true, note: "Say in a few words that it's gone to the team." },
  empty: { ok: false, message: "The form is empty. Ask what to say." },
  closed: { ok: false, message: "The form isn't open." },
  failed: { ok: false, message: "It didn't send. Say so; the form is still open to try again." },
};

/** What can be put into the form of what was said. */
const fieldsOf = ({ details, category }: { details: string; category: string }) => ({
  ...(details && { details }),
  ...(isFeedbackCategory(category) && { category }),
});

/**
 * The handlers share two times. Opening sets both, filling moves only `shownAt`, and sending
 * compares the last utterance with them. Say the form opened at 1000 and was filled at 5000: a
 * "yes" from 4000 meant the older text and doesn't count, but "send it" from 4000 does, since it
 * is later than the opening.
 */
export function createSupportTools(world: VoiceWorld): Handlers<SupportTools> {
  /** A yes from before the form stood there as it is was meant for something else. */
  let shownAt = 0;
  /** "Send a bug report" asks for a form, which nobody has read yet. */
  let openedAt = 0;
  return {
    async open_support_form({ kind, ...given }) {
      // Must be read before the form is opened; afterwards it would be true in either case.
      const wasOpen = feedbackFormOpen();
      const isOpening = await openFeedbackForm({ variant: VARIANTS.get(kind) ?? "contact", ...fieldsOf(given) });
      if (!isOpening || !(await becomes(feedbackFormOpen, OPENED_MS))) {
        return { ok: false, message: "The form can't open on this screen." };
      }
      shownAt = Date.now();
      // Opening again while the form is there keeps the first time, so a request to send it that
      // was made since then still holds.
      if (!wasOpen) openedAt = shownAt;
      return {
        ok: true,
        screenshotAttached: feedbackFormHasScreenshot(),
        note: "The form is open. Ask what they need, unless they've said. Put it in with fill_support_form, read it back in one short sentence, and ask if you should send it.",
      };
    },

    async fill_support_form(given, { screenshot }) {
      // Taken from the raw input, because `given` holds only texts and a boolean arrives there as
      // empty. Anything but true or false leaves the screenshot as it is.
      const picture = typeof screenshot === "boolean" ? { screenshot } : {};
      if (!changeFeedbackForm({ ...fieldsOf(given), ...picture })) {
        return { ok: false, message: "The form isn't open." };
      }
      shownAt = Date.now();
      await pass(DRAWN_MS); // until the form has taken it up
      return {
        ok: true,
        screenshotAttached: feedbackFormHasScreenshot(),
        note: "It's on screen. If you've already read it back, say nothing more; otherwise read it back once and ask if you should send it.",
      };
    },

    async send_support_form() {
      // Only the newest utterance counts. When nothing has been said, the time 0 is later than
      // neither `shownAt` nor `openedAt`, so nothing is sent.
      const { text, at } = world.said().at(-1) ?? { text: "", at: 0 };
      const hasAgreed = at > shownAt && confirmAnswer(text, "send") === "yes";
      const maySend = hasAgreed || (at > openedAt && asksToSend(text));
      return maySend ? SENT[await sendFeedbackForm()] : { ok: false, message: "Not sent. Ask if you should send it." };
    },

    cancel_support_form() {
      closeFeedbackForm();
      return { ok: true, note: "Say in a few words that it's closed and nothing was sent." };
    },

    async note_missing_feature({ feature }) {
      if (!feature) return { ok: false, note: "Say what they wanted in a few words." };
      // The version is an extra: if it can't be read, the wish is recorded without it.
      const appVersion = await api.app.getVersion().catch(() => undefined);
      const wish = { description: feature, source: "voice" as const, ...(appVersion && { appVersion }) };
      try {
        // Awaited, so that the answer "passed it on" is given only after the backend has taken the
        // wish.
        await world.server.mutation(backend.featureRequests.record, wish);
      } catch (error) {
        reportCaught("voice-feature-request", errName(error));
        return {
          ok: false,
          note: "It couldn't be recorded. Tell the user you can't do that yet; don't say it's passed on.",
        };
      }
      return {
        ok: true,
        note: "Recorded for the team. Tell the user you can't do that yet and you've passed it on.",
      };
    },
  };
}

import { afterEach, expect, test, vi } from "vitest";
import {
  type FeedbackFormHandle,
  registerFeedbackForm,
  registerFeedbackOpener,
} from "../../chat/feedback/feedback-store";
import { createSupportTools } from "./support-form";
import type { VoiceWorld } from "./world";

afterEach(() => vi.unstubAllGlobals());

test("nobody is told that a wish was passed on when it was not", async () => {
  vi.spyOn(console, "warn").mockReturnValue();
  // The version can't be read here, and the wish must still be recorded, only without
  // `appVersion`.
  vi.stubGlobal("api", { app: { getVersion: () => Promise.reject(new Error("closed")) } });
  const mutation = vi.fn().mockResolvedValueOnce(null).mockRejectedValueOnce(new Error("offline"));
  const { note_missing_feature: note } = createSupportTools({ server: { mutation } } as unknown as VoiceWorld);
  expect(await note({ feature: "Dark mode" }, {})).toMatchObject({ ok: true });
  expect(mutation.mock.lastCall?.[1]).toEqual({ description: "Dark mode", source: "voice" });
  expect(await note({ feature: "Dark mode" }, {})).toMatchObject({ ok: false });
});

test("a form is sent only on words that were said while it stood there", async () => {
  const send = vi.fn(async () => "sent" as const);
  const form = { variant: "bug", hasScreenshot: () => true, update() {}, send, close() {} } as FeedbackFormHandle;
  registerFeedbackOpener(() => registerFeedbackForm(form));
  // Said three seconds before the form opens: "Send" in it asks for the form and mustn't send it.
  const said = [{ text: "Send a bug report: the calendar is empty.", at: Date.now() - 3000 }];
  const tools = createSupportTools({ said: () => said } as unknown as VoiceWorld);
  await tools.open_support_form({ kind: "bug", details: "The calendar is empty.", category: "" }, {});
  expect(await tools.send_support_form({}, {})).toMatchObject({ ok: false });
  // Later than the opening, so its "send it" still counts after the filling that follows.
  said.push({ text: "Add the date and send it.", at: Date.now() + 1 });
  await tools.fill_support_form({ details: "Since Monday.", category: "", screenshot: "" }, {});
  expect(await tools.send_support_form({}, {})).toMatchObject({ sent: true });
  registerFeedbackForm(undefined);
  registerFeedbackOpener(undefined);
});

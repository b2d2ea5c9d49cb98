/** The outbox of a local start: mail that the product would have sent is kept here and shown, and never leaves. */
import { join } from "node:path";
import type { Clock } from "../clock";
import { readJsonFile, writeJsonFile } from "../files";
import { html, type Markup } from "./html";

export type Letter = { to: string; subject: string; text: string };
type Kept = Letter & { sentAt: number };

/**
 * The folder is fixed on opening, and the outbox holds no letters in memory: the file is the only
 * state.
 */
export function openOutbox(folder: string, clock: Clock) {
  const file = join(folder, "mail.json");
  // Reads the file on each call, so a letter shows as soon as it is kept; a read that yields
  // nothing counts as an empty outbox.
  const list = () => readJsonFile<Kept[]>(file) ?? [];
  return {
    /** Newest last. */
    list,
    keep: (letter: Letter) => writeJsonFile(file, [...list(), { ...letter, sentAt: clock.now() }]),
  };
}

/**
 * The capturing group makes split keep the links, at odd places: “See LINK now” becomes “See ”,
 * LINK, “ now”, with the link at place 1. toReversed copies, so the caller's list stays newest
 * last.
 */
export const outboxPage = (letters: readonly Kept[]): Markup => html`
<section class="text">
  <h1>Outbox</h1>
  <p class="muted">What Tolvo would have mailed. A local start keeps it here instead.</p>
  ${letters.length === 0 && html`<p>Nothing yet.</p>`}
  ${letters.toReversed().map(
    ({ to, subject, text, sentAt }) => html`<article class="card">
      <p class="caps">${new Date(sentAt).toLocaleString("en-US", { dateStyle: "medium", timeStyle: "short" })} · to ${to}</p>
      <h2>${subject}</h2>
      <p class="letter">${text.split(/(https?:\/\/\S+)/).map((part, place) => (place % 2 ? html`<a href="${part}">${part}</a>` : part))}</p>
    </article>`,
  )}
</section>`;

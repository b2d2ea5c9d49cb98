/*
 * Receives release notes from the desktop process, keeps those entries that have the expected
 * shape, and shows them in a dialog at a quiet moment. News arrives by two ways, an event and a
 * question for what is pending, and both pass through the same parser into one state. The
 * subscription comes before the question, so an event between the two is not lost. Closing runs
 * the dialog's exit first and then clears the state.
 */
import { useEffect, useState } from "react";
import type { WhatsNew, WhatsNewEntry } from "../../../bridge/records";
import { BaseModal, PrimaryButton, useModalExit } from "../../kit";
import { useQuietMoment } from "../../platform/typing-pause";

const TAGS = ["New", "Improved", "Fixed"];

/** Shows, once after an update, what is new in this version. */
export function WhatsNewHost() {
  const [news, setNews] = useState<WhatsNew>();
  useEffect(() => {
    // An event replaces the news on show, unless it parses to nothing. The pending answer below
    // fills an empty state only, so it can't overwrite an event that came first.
    const stop = api.whatsNew.onShow((payload) => setNews((shown) => parsePayload(payload) ?? shown));
    // The event may have come before this listened.
    api.whatsNew.pending().then(
      (payload) => setNews((shown) => shown ?? parsePayload(payload)),
      () => {},
    );
    return stop;
  }, []);
  const isMoment = useQuietMoment(news !== undefined);
  return news && isMoment ? <WhatsNewModal payload={news} onClose={() => setNews(undefined)} /> : null;
}

export function WhatsNewModal({ payload, onClose }: { payload: WhatsNew; onClose: () => void }) {
  const { isExiting, beginExit } = useModalExit(onClose);
  return (
    <BaseModal
      zIndex={130}
      title={`What's new in Tolvo ${payload.version}`}
      isExiting={isExiting}
      onRequestClose={beginExit}
      maxWidth="max-w-lg"
      bodyClassName="page-scroll grid max-h-[70dvh] gap-5 px-(--page-edge) pt-4 pb-5"
      footer={<PrimaryButton onClick={beginExit}>Got it</PrimaryButton>}
    >
      {payload.entries.map((entry) => (
        <Entry key={entry.id} entry={entry} />
      ))}
    </BaseModal>
  );
}

function Entry({ entry: { tag, area, title, body } }: { entry: WhatsNewEntry }) {
  const look = tag === "New" ? "border-ink bg-ink text-on-action" : "border-line-strong text-soft";
  return (
    <article className="grid gap-1">
      <p className="flex items-center gap-2 text-small text-muted">
        <span
          className={`rounded-mark border px-1.5 font-mono text-stamp font-medium tracking-[0.04em] uppercase ${look}`}
        >
          {tag}
        </span>
        {area}
      </p>
      <h3 className="font-semibold">{title}</h3>
      <p className="text-soft text-pretty">{body}</p>
    </article>
  );
}

/** Takes from a payload what can be shown. */
export function parsePayload(payload: unknown): WhatsNew | undefined {
  // A null payload becomes an empty object, since destructuring null would throw.
  const { version, entries } = (payload ?? {}) as { version?: unknown; entries?: unknown };
  if (typeof version !== "string" || !Array.isArray(entries)) return undefined;
  // Rejected entries become empty arrays, which `flatMap` drops: three entries with one bad tag
  // leave two.
  const shown = entries.flatMap((entry) => parseEntry(entry ?? {}) ?? []);
  return shown.length > 0 ? { version, entries: shown } : undefined;
}

function parseEntry({ id, date, tag, title, body, area, version }: Record<string, unknown>): WhatsNewEntry | undefined {
  const texts = [id, date, tag, title, body];
  // Tags match exactly, so "new" is rejected where "New" passes.
  if (!texts.every((text) => typeof text === "string") || !TAGS.includes(tag as string)) return undefined;
  return {
    ...({ id, date, tag, title, body } as WhatsNewEntry),
    ...(typeof area === "string" && { area }),
    ...(typeof version === "string" && { version }),
  };
}

/** The day in four figures: active matters, deadlines this week, open tasks and drafts. */
import { useSay } from "../../platform/firm";

type Figures = Record<"activeMatters" | "deadlinesThisWeek" | "overdue" | "openTasks" | "workProduct", number>;

/** Owners and admins open all of a firm's matters, others those that they are on. */
export function StatBar({ figures, seesAll }: { figures?: Figures; seesAll: boolean }) {
  const say = useSay();
  const overdue = figures?.overdue ?? 0;
  const tiles = [
    {
      id: "matters",
      label: "Active matters",
      figure: figures?.activeMatters,
      caption: seesAll ? say("across your firm") : "open to you",
    },
    {
      id: "deadlines",
      label: "Deadlines this week",
      figure: figures?.deadlinesThisWeek,
      // Without an answer nobody knows that, and somebody may rely on it.
      caption: figures && (overdue > 0 ? `${overdue} overdue` : "none overdue"),
      look: overdue > 0 ? "text-danger" : undefined,
    },
    { id: "tasks", label: "Open tasks", figure: figures?.openTasks, caption: "assigned to you" },
    {
      id: "wp",
      label: "Drafts",
      figure: figures?.workProduct,
      caption: "drafted by Tolvo",
      look: figures?.workProduct ? "text-accent-ink" : undefined,
    },
  ];
  return (
    <dl className="grid grid-cols-2 gap-y-3 border-t border-line pt-3 @xl:grid-cols-[repeat(4,auto)] @4xl:grid-cols-4">
      {tiles.map(({ id, label, figure, caption, look = "" }) => (
        <div
          key={id}
          className="border-line pr-4 not-first:border-l not-first:pl-4 @max-xl:odd:border-l-0 @max-xl:odd:pl-0"
        >
          <dt className="truncate text-ui font-medium text-soft">{label}</dt>
          <dd>
            <span className={`block text-figure leading-9 font-medium ${look}`}>{figure ?? "—"}</span>
            <span className="block truncate text-small text-muted">{caption ?? "\u00a0"}</span>
          </dd>
        </div>
      ))}
    </dl>
  );
}

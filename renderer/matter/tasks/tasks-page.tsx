/*
 * Shows what the task query yields for a matter and keeps no list of its own. Each row gets a way
 * to close its task only if the user may write; the row then reports "done" or "dismissed", and
 * the page passes that on with the task to the shared closing hook. What a row says about
 * lateness, kind and state is worked out anew at each render.
 */
import { useQuery } from "convex/react";
import type { FunctionReturnType } from "convex/server";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { TaskQuickAdd } from "../../files/review/task-quick-add";
import {
  Bones,
  ListRow,
  ofFirstPress,
  Paper,
  PlainButton,
  PrimaryButton,
  RowActions,
  Rows,
  Stamp,
  startOfLocalDay,
} from "../../kit";
import { useSay } from "../../platform/firm";
import { type Closed, useCloseTask } from "../../platform/matter/closed-task";
import type { SectionPageProps } from "../../platform/matter/matter-view";
import { useMayWrite } from "../../platform/matter/use-may-write";
import { dayOf } from "../../platform/own-days";
import { MatterPage } from "../matter-page";

type MatterTask = FunctionReturnType<typeof backend.tasks.listByMatter>[number];

const KIND_LABEL: Partial<Record<string, string>> = {
  statute_of_limitations: "SOL",
  filing_deadline: "Filing deadline",
  hearing: "Hearing",
  deposition: "Deposition",
  client_meeting: "Client meeting",
  other: "Event",
};
/**
 * Built once for all rows, because constructing a formatter costs far more than using it. The
 * undefined locale means the reader's own.
 */
const DUE = new Intl.DateTimeFormat(undefined, { month: "short", day: "numeric", year: "numeric" });

/** The matter's open tasks, to add, to mark as done or to dismiss. */
export function TasksPage({ matterId }: Pick<SectionPageProps, "matterId">) {
  // Undefined while loading, which shows the placeholder bones; an empty array shows the hint
  // instead. In both cases the mark stays away, so "0 open" is never seen.
  const tasks = useQuery(backend.tasks.listByMatter, { matterId });
  const closeTask = useCloseTask();
  const { mayWrite } = useMayWrite(matterId);
  const [isAdding, setIsAdding] = useState(false);
  // Takes the task first and the status later, so each row holds a callback that needs only the
  // status. The id is added because the row from the query carries it as _id.
  const close = (task: MatterTask) => (status: Closed) => void closeTask({ ...task, id: task._id }, status);
  return (
    <MatterPage
      eyebrow="To-do"
      title="Tasks"
      mark={tasks && tasks.length > 0 && `${tasks.length} open`}
      actions={
        mayWrite && (
          <PrimaryButton plus onClick={() => setIsAdding(true)}>
            New task
          </PrimaryButton>
        )
      }
    >
      <Paper>
        {!tasks ? (
          <Bones widths={[52, 38, 60]} className="gap-8! px-4 py-6" />
        ) : tasks.length > 0 ? (
          <Rows label="Tasks">
            {tasks.map((task) => (
              <TaskRow key={task._id} task={task} onClose={mayWrite ? close(task) : undefined} />
            ))}
          </Rows>
        ) : (
          <p className="px-6 py-9 text-center text-muted">
            No open tasks. Capture one here, or add them from a finding in Review.
          </p>
        )}
      </Paper>
      {isAdding && <TaskQuickAdd matterId={matterId} onClose={() => setIsAdding(false)} />}
    </MatterPage>
  );
}

/**
 * Without onClose the row is read-only: neither the round button nor Dismiss is drawn.
 */
function TaskRow({ task, onClose }: { task: MatterTask; onClose?: (status: Closed) => void }) {
  const say = useSay();
  const { title, description, kind, dueAt, isTask, ruleReference, status } = task;
  // The time only stands for the day, which is over at its end.
  const dueDay = dueAt === undefined ? undefined : dayOf({ startAt: dueAt, isTask });
  // Strictly before the start of today, so a due day that falls on today is not late yet. Nothing
  // here wakes the row at midnight; it turns late at its next render.
  const isLate = dueDay !== undefined && dueDay < startOfLocalDay(Date.now());
  // Entries that don't apply stay in the list as false or undefined and are filtered out when
  // drawn.
  const facts = [ruleReference, status === "in_progress" && "in progress", task.isUnconfirmed && "unconfirmed"];
  const hasFacts = kind !== "todo" || dueDay !== undefined || facts.some(Boolean);
  return (
    <ListRow lines={2} edge={isLate ? "late" : "none"}>
      {onClose && (
        <button
          type="button"
          aria-label={`Mark done: ${title}`}
          data-tip="Mark done"
          onClick={ofFirstPress(() => onClose("done"))}
          className="relative size-4 flex-none rounded-mark! border border-line-field bg-surface after:absolute after:-inset-1.5 hover:border-action hover:bg-action-soft"
        />
      )}
      <div className="min-w-0 flex-1">
        <p dir="auto" title={title} className="truncate text-left">
          {title}
        </p>
        {hasFacts && (
          <p className="flex flex-wrap items-center gap-x-2.5 text-small text-muted">
            {kind !== "todo" && <Stamp tone="bad">{say(KIND_LABEL[kind] ?? kind)}</Stamp>}
            <span>
              {dueDay !== undefined && (
                <span className={isLate ? "font-medium text-danger" : ""}>Due {DUE.format(dueDay)}</span>
              )}
              {facts.filter(Boolean).map((fact) => ` · ${fact}`)}
            </span>
          </p>
        )}
        {description && (
          <p dir="auto" className="text-left text-small wrap-anywhere whitespace-pre-line text-soft">
            {description}
          </p>
        )}
      </div>
      {onClose && (
        <RowActions>
          <PlainButton size="sm" onClick={ofFirstPress(() => onClose("dismissed"))}>
            Dismiss
          </PlainButton>
        </RowActions>
      )}
    </ListRow>
  );
}

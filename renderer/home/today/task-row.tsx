/** A group of tasks on Today, each with the box that marks it as done. */
import { TriangleAlert } from "lucide-react";
import type { Id } from "../../../backend/_generated/dataModel";
import { CheckBox, ListRow, Rows, startOfLocalDay } from "../../kit";
import { usePlatform } from "../../platform/platform";
import { DUE_LABEL, type TaskGroup } from "./task-groups";
import type { useTaskMarks } from "./use-task-marks";

/**
 * A null dueAt leaves the due day out of the row. Without a matterId the title is plain text, and
 * the line below calls the task personal.
 */
export type HomeTask = {
  id: Id<"tasks">;
  title: string;
  status: string;
  priority: string;
  dueAt: number | null;
  matterId?: string;
  matterName?: string;
};

/** One task with its box; a matter's task leads to the matter. */
function TaskRow(props: { task: HomeTask; group: TaskGroup; done: boolean; onToggle: () => void }) {
  const { task, group, done } = props;
  const { navigate } = usePlatform();
  const { matterId, title } = task;
  // Ticking the box clears the warning sign and the late edge at once, before the backend's list
  // has dropped the task.
  const isUrgent = task.priority === "high" && !done;
  const look = `min-w-0 truncate text-left font-medium ${done ? "text-muted line-through" : ""}`;
  return (
    <ListRow lines={2} edge={isUrgent ? "late" : "none"}>
      <span
        className="relative z-1 grid size-6 flex-none place-items-center"
        data-tip="Mark done"
        // The second press of a double click would fall on the task that has moved up.
        onClickCapture={(press) => {
          // The handler sits in the capture phase, so it runs before the checkbox hears of the
          // click. Detail counts quick clicks in one spot: 1 passes, 2 and above stop here. A
          // press of the space bar has detail 0 and passes too.
          if (press.detail < 2) return;
          press.preventDefault();
          press.stopPropagation();
        }}
      >
        <CheckBox label="Mark done" checked={done} onChange={props.onToggle} />
      </span>
      <div className="min-w-0 flex-1">
        <div className="flex min-w-0 items-center gap-1.5">
          {isUrgent && <TriangleAlert role="img" aria-label="Urgent" className="icon icon-sm flex-none text-danger" />}
          {matterId ? (
            <button
              type="button"
              dir="auto"
              title={title}
              onClick={() => navigate(`/matters/${matterId}?section=tasks`)}
              className={`opens ${look}`}
            >
              {title}
            </button>
          ) : (
            <span dir="auto" title={title} className={look}>
              {title}
            </span>
          )}
        </div>
        <p dir="auto" title={task.matterName} className="truncate text-left text-small text-muted">
          {task.dueAt !== null && <DueDay dueAt={task.dueAt} done={done} />}
          {matterId ? task.matterName : "Personal — no matter"}
        </p>
      </div>
      <span className={`flex-none text-small ${group === "today" && !done ? "font-medium text-danger" : "text-muted"}`}>
        {DUE_LABEL[group]}
      </span>
    </ListRow>
  );
}

/**
 * The year is left out here; DueDay adds it for a date in another year.
 */
const DAY = { weekday: "short", month: "short", day: "numeric" } as const;

/** "This wk" is no day to plan by. */
function DueDay({ dueAt, done }: { dueAt: number; done: boolean }) {
  const today = startOfLocalDay(Date.now());
  const isOtherYear = new Date(dueAt).getFullYear() !== new Date(today).getFullYear();
  // Spreading false adds nothing, so a date in the current year reads "Fri, Mar 6" and one in
  // another year "Fri, Mar 6, 2026".
  const day = new Date(dueAt).toLocaleDateString("en-US", { ...DAY, ...(isOtherYear && { year: "numeric" }) });
  // Midnights are compared, not times: a task due today at 9:00 is not late at 17:00, but it is
  // once the next local day begins.
  const isLate = !done && startOfLocalDay(dueAt) < today;
  return <span className={isLate ? "font-medium text-danger" : "text-soft"}>Due {day} · </span>;
}

type TaskRowsProps = {
  label: string;
  tasks: readonly HomeTask[];
  group: TaskGroup;
  marks: ReturnType<typeof useTaskMarks>;
};

/**
 * The ticks live in the marks that the caller hands in; the rows keep no state. toggle catches a
 * refused change itself, so its promise can be dropped with void.
 */
export const TaskRows = ({ label, tasks, group, marks }: TaskRowsProps) => (
  <Rows label={label}>
    {tasks.map((task) => (
      <TaskRow
        key={task.id}
        task={task}
        group={group}
        done={marks.isDone(task.id)}
        onToggle={() => void marks.toggle(task.id)}
      />
    ))}
  </Rows>
);

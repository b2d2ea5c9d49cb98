/** Today's card of open tasks by when they are due, where a new one can be written down. */
import { useMutation } from "convex/react";
import { Plus } from "lucide-react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { BandCard, FieldNote, GroupLabel, reportError } from "../../kit";
import { CardLink, CardNote } from "./card-parts";
import { groupTasks, TGROUPS } from "./task-groups";
import { type HomeTask, TaskRows } from "./task-row";
import { taskProblem, useTaskMarks } from "./use-task-marks";

/**
 * Sorts the open tasks into groups and draws only those that have rows. All groups share one
 * `marks`, so a problem with any mark shows once, at the top of the card. The field for a new task
 * waits until the tasks have loaded.
 */
export function TaskBoard({ tasks }: { tasks?: readonly HomeTask[] }) {
  const marks = useTaskMarks(tasks);
  // Grouped against the present time on each render, so a task moves to another group at the first
  // render after its day has changed.
  const groups = groupTasks(tasks ?? []);
  return (
    <BandCard title="Tasks" caption={tasks && `${tasks.length} open`} foot={<CardLink to="/tasks">All tasks</CardLink>}>
      {marks.problem && <FieldNote error={marks.problem} className="border-t border-line px-4 py-2" />}
      {!tasks?.length && <GroupLabel label="Open" />}
      {TGROUPS.map(({ id, name }) => {
        const rows = groups[id];
        return (
          rows.length > 0 && (
            <section key={id}>
              <GroupLabel label={name} count={rows.length} />
              <TaskRows label={name} tasks={rows} group={id} marks={marks} />
            </section>
          )
        );
      })}
      {tasks ? <QuickAdd /> : <CardNote>Loading…</CardNote>}
      {tasks?.length === 0 && <CardNote>No open tasks. Add one above or assign from a matter.</CardNote>}
    </BandCard>
  );
}

/** Writes down a task that belongs to no matter and has no date. */
function QuickAdd() {
  const create = useMutation(backend.tasks.create);
  const [title, setTitle] = useState("");
  const [problem, setProblem] = useState<string>();
  // Called on Enter, except while an input method is still composing, where Enter only confirms
  // the characters.
  const add = async () => {
    const typed = title.trim();
    if (!typed) return;
    // Cleared before the task is saved, so the next one can be typed without waiting; `typed`
    // keeps the text for the case of failure.
    setTitle("");
    setProblem(undefined);
    try {
      await create({ title: typed });
    } catch (error) {
      reportError("tasks-create", error, undefined, { message: true });
      // The text comes back only if the field is still empty. If "Call the clerk" fails after
      // "File the brief" was typed, the newer text stays, and the fallback message still quotes
      // the one that was lost.
      setTitle((now) => now || typed);
      setProblem(taskProblem(error, `“${typed}” wasn’t added. Check your connection and try again.`));
    }
  };
  return (
    <>
      <label className="flex min-h-11 items-center gap-3 border-t border-line px-4 focus-within:bg-hover">
        <span className="grid size-6 flex-none place-items-center">
          <Plus aria-hidden="true" className="icon icon-sm text-muted" />
        </span>
        <input
          aria-label="Add a task"
          placeholder="Add a task…"
          value={title}
          onChange={({ target }) => setTitle(target.value)}
          onKeyDown={({ key, nativeEvent }) => key === "Enter" && !nativeEvent.isComposing && void add()}
          className="h-9 min-w-0 flex-1 bg-transparent outline-none"
        />
        <span aria-hidden="true" className="text-small text-muted">
          ↵
        </span>
      </label>
      {problem && <FieldNote error={problem} className="px-4 pb-2" />}
    </>
  );
}

/** The list of a person's open tasks on all matters, by when they are due. */
import { useQuery } from "convex/react";
import { SquareCheckBig } from "lucide-react";
import { useMemo } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { FieldNote, GroupHead, ListPage, Page, Paper } from "../../kit";
import { groupTasks, TGROUPS } from "../today/task-groups";
import { TaskRows } from "../today/task-row";
import { useLocalDay } from "../today/use-local-day";
import { useTaskMarks } from "../today/use-task-marks";
import { useHomeList } from "./use-home-list";

/**
 * Shared by both returns below, so the head stays the same when the last task goes or the first
 * arrives.
 */
const HEAD = { title: "Tasks", glyph: <SquareCheckBig aria-hidden="true" className="icon text-soft" /> };

export function TasksScreen() {
  const tasks = useQuery(backend.home.tasksAll, useHomeList("Tasks"));
  // Stays undefined while the query loads, which the count below tells from an empty list. The
  // memo hands useTaskMarks the same array until the query has a new answer.
  const open = useMemo(() => tasks?.filter(({ status }) => status !== "done"), [tasks]);
  const marks = useTaskMarks(open);
  // The value isn't needed, only the redraw when the day changes: groupTasks runs on each drawing
  // and sorts the tasks anew.
  useLocalDay();
  if (!open?.length) {
    return (
      <ListPage
        {...HEAD}
        count={open ? "0 open" : "Loading…"}
        isLoading={!open}
        empty={{ title: "No open tasks.", sub: "Tasks you create or are assigned across your matters land here." }}
      />
    );
  }
  // TGROUPS sets the order of the sections, and groups without tasks are left out with their
  // heads.
  const groups = groupTasks(open);
  return (
    <Page {...HEAD} mark={`${open.length} open`}>
      {marks.problem && <FieldNote error={marks.problem} />}
      {TGROUPS.filter(({ id }) => groups[id].length > 0).map(({ id, name }) => (
        <section key={id} className="mb-2 grid grid-cols-[minmax(0,1fr)] gap-2">
          <GroupHead
            label={id === "today" ? <span className="text-danger">{name}</span> : name}
            count={groups[id].length}
          />
          <Paper>
            <TaskRows label={name} tasks={groups[id]} group={id} marks={marks} />
          </Paper>
        </section>
      ))}
    </Page>
  );
}

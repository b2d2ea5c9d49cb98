import { useMutation } from "convex/react";
import { useEffect, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { isUserFacingBackendError, reportError } from "../../kit";
import { tellClosed } from "../../platform/matter/closed-task";

/** Ticks a task at once and tells the backend, whose lists then drop it; a refusal takes the tick back and says why. */
export function useTaskMarks(listed: readonly { id: Id<"tasks">; title: string }[] | undefined) {
  const setStatus = useMutation(backend.tasks.setStatus);
  const [marks, setMarks] = useState<ReadonlyMap<Id<"tasks">, boolean>>(new Map());
  const [problem, setProblem] = useState<string>();
  // Once a task has left the list its tick has done its work: somebody may open the task again.
  useEffect(() => {
    const ids = new Set(listed?.map(({ id }) => id));
    setMarks((now) => {
      const rest = [...now].filter(([id]) => ids.has(id));
      return rest.length === now.size ? now : new Map(rest);
    });
  }, [listed]);
  const isDone = (id: Id<"tasks">) => marks.get(id) ?? false;
  const toggle = async (id: Id<"tasks">) => {
    const done = !isDone(id);
    const title = listed?.find((task) => task.id === id)?.title ?? "";
    setMarks((now) => new Map(now).set(id, done));
    setProblem(undefined);
    try {
      await setStatus({ id, status: done ? "done" : "open" });
      if (done) tellClosed(title, "done", () => setStatus({ id, status: "open" }));
    } catch (error) {
      reportError("tasks-status", error, undefined, { message: true });
      setProblem(taskProblem(error, "The task wasn’t changed. Check your connection and try again."));
      setMarks((now) => {
        const rest = new Map(now);
        rest.delete(id);
        return rest;
      });
    }
  };
  return { isDone, toggle, problem };
}

/** A refusal has a sentence of its own; what a broken connection says is no sentence for anybody. */
export const taskProblem = (error: unknown, fallback: string): string =>
  isUserFacingBackendError(error) ? error.data.message : fallback;

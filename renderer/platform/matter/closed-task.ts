/** Marks a task or deadline as done or dismissed, says so, and offers for a moment to take it back. */
import { useMutation } from "convex/react";
import type { FunctionArgs } from "convex/server";
import { api as backend } from "../../../backend/_generated/api";
import { notify, tellFailure } from "../../kit";

type Change = FunctionArgs<typeof backend.tasks.setStatus>;
export type Closed = "done" | "dismissed";

export const tellClosed = (title: string, status: Closed, reopen: () => unknown): void =>
  notify(status === "done" ? `Done: “${title}”` : `Dismissed “${title}”`, { undo: reopen });

export function useCloseTask() {
  const setStatus = useMutation(backend.tasks.setStatus);
  return async (
    task: { id: Change["id"]; title: string; status?: Change["status"] },
    status: Closed,
  ): Promise<void> => {
    const { id, title, status: before = "open" } = task;
    try {
      await setStatus({ id, status });
      tellClosed(title, status, () => setStatus({ id, status: before }));
    } catch (error) {
      tellFailure("tasks", { action: "setStatus" })(error);
    }
  };
}

import { useState } from "react";
import { guardAction } from "../../kit";

/** Runs one call at a time and keeps the sentence of its failure. */
export function useRun(documentId: string) {
  const [running, setRunning] = useState<string>();
  const [error, setError] = useState<string>();
  const run = async (area: string, call: () => unknown): Promise<boolean> => {
    setRunning(area);
    setError(undefined);
    const isDone = await guardAction(call, { area, ids: { documentId }, onError: setError });
    setRunning(undefined);
    return isDone;
  };
  return { run, running, error, setError };
}

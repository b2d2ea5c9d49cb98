/** Asks for a report's figures once for each firm and period, instead of following every change. */
import { useEffect, useState } from "react";
import { errKind, reportCaught, useLatest } from "../../kit";

/**
 * What a call answers for the newest key. A new key clears the answer; answers to earlier keys are dropped. Without a
 * key nothing is asked.
 */
export function useFetched<Answer>(
  key: string | undefined,
  ask: () => Promise<Answer>,
  report: { area: string; ids: Record<string, string> },
): { answer: Answer | undefined; hasFailed: boolean } {
  const latest = useLatest({ ask, report });
  const [held, setHeld] = useState<{ key?: string; answer?: Answer; hasFailed?: boolean }>({});
  useEffect(() => {
    if (key === undefined) return;
    let isCurrent = true;
    latest.current.ask().then(
      (answer) => isCurrent && setHeld({ key, answer }),
      (error) => {
        if (!isCurrent) return;
        reportCaught(latest.current.report.area, errKind(error), latest.current.report.ids);
        setHeld({ key, hasFailed: true });
      },
    );
    return () => {
      isCurrent = false;
    };
  }, [key, latest]);
  const isHeld = held.key === key;
  return { answer: isHeld ? held.answer : undefined, hasFailed: isHeld && held.hasFailed === true };
}

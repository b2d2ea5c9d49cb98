/** Why there is no conversation. It goes with the next start, when the user turns to something else, or closes it. */
import { useCallback, useEffect, useMemo, useState } from "react";
import { useLocation } from "react-router";
import type { useVoiceControl } from "../control/use-voice-control";
import { useWakeWordMissing } from "../wake-missing";
import { setWakeWordEnabled } from "../wake-switch";
import { troubleText } from "./panel-words";

type Conversation = ReturnType<typeof useVoiceControl>["conversation"];

const PASS_ERROR_MS = 4000;
const WAKE_PROBLEM_MS = 6000;
/** No page has this address. */
const CLOSED = "closed";
const WAKE_STOPPED = '"Hey Tolvo" stopped working. Hold the shortcut to talk.';
const WAKE_MISSING = '"Hey Tolvo" isn\'t installed on this computer. Hold the shortcut to talk.';

/**
 * One text at most is told: a pass error comes first, then a failed session on the page where it
 * failed, then the wake phrase. The result keeps its identity while text and `close` stay the
 * same.
 */
export function useProblem({ passError, clearPassError, state, error }: Conversation, isHot: boolean) {
  const [hasWakeFailed, setHasWakeFailed] = useState(false);
  const wakeProblem = useWakeWordMissing() ? WAKE_MISSING : WAKE_STOPPED;
  useEffect(
    () =>
      api.voice.wake.onUnavailable(() => {
        // The switch goes off too, so the buttons stop saying that it listens.
        setWakeWordEnabled(false);
        setHasWakeFailed(true);
      }),
    [],
  );
  // Whoever talks with the key instead wants to see what is said.
  if (isHot && hasWakeFailed) setHasWakeFailed(false);
  useEffect(() => {
    if (!hasWakeFailed) return;
    // The third argument is what the timer passes on, so this sets false.
    const timer = setTimeout(setHasWakeFailed, WAKE_PROBLEM_MS, false);
    return () => clearTimeout(timer);
  }, [hasWakeFailed]);
  useEffect(() => {
    if (!passError) return;
    const timer = setTimeout(clearPassError, PASS_ERROR_MS);
    return () => clearTimeout(timer);
  }, [passError, clearPassError]);

  const { pathname } = useLocation();
  const [failedAt, setFailedAt] = useState<string>();
  if (state !== "error" && failedAt !== undefined) setFailedAt(undefined);
  // Remembers the page of the failure. If it failed at "/a", moving to "/b" makes the two differ
  // and the text goes.
  if (state === "error" && failedAt === undefined) setFailedAt(pathname);
  const close = useCallback(() => {
    clearPassError();
    setHasWakeFailed(false);
    // Undefined would not do here: while the state is still error, the next render would record
    // the page again and the problem would come back. This value stays until the state leaves
    // error.
    setFailedAt(CLOSED);
  }, [clearPassError]);
  // The fallback covers the render in which the page has not been recorded yet.
  const hasFailed = state === "error" && (failedAt ?? pathname) === pathname;
  const text = passError?.message ?? (hasFailed ? troubleText(error) : hasWakeFailed ? wakeProblem : undefined);
  return useMemo(() => (text === undefined ? undefined : { text, close }), [text, close]);
}

/** Gives the voice assistant its tools, with the user's firm, the screen they are on and their last words. */
import { useConvex } from "convex/react";
import { type RefObject, useEffect, useMemo, useState } from "react";
import { useLocation } from "react-router";
import { useLatest } from "../../kit";
import { leavesAtOnce } from "../../platform/leave-guard";
import { usePlatform } from "../../platform/platform";
import { useUser } from "../../platform/session/user";
import type { VoiceTool } from "../session/tools";
import { createTrails } from "./recent-places";
import { readScreen } from "./screen-address";
import { createVoiceTools } from "./voice-tools";
import type { SaidWords } from "./world";

/**
 * The tools as the running application gives them to a conversation. `deliver` holds the way into it while there is
 * one, `said` the user's last three utterances, the oldest first.
 */
export function useVoiceTools(
  deliver: RefObject<((note: string) => void) | undefined>,
  said: RefObject<readonly SaidWords[]>,
): VoiceTool[] {
  const server = useConvex();
  const location = useLocation();
  const organizationId = useUser().activeOrg?._id;
  const latest = useLatest({ location, organizationId, platform: usePlatform() });
  const [trails] = useState(createTrails);
  useEffect(() => trails.visit(readScreen(location), organizationId), [trails, location, organizationId]);
  return useMemo(
    () =>
      createVoiceTools({
        server,
        trails,
        organizationId: () => latest.current.organizationId,
        screen: () => readScreen(latest.current.location),
        go: (address) => leavesAtOnce(() => latest.current.platform.navigate(address)),
        said: () => said.current,
        deliver: (note) => deliver.current?.(note),
      }),
    [server, trails, latest, said, deliver],
  );
}

import { useMemo } from "react";
import { useLocation } from "react-router";
import type { Id } from "../../backend/_generated/dataModel";
import { FeedbackFab } from "../chat/feedback/feedback-fab";
import type { FeedbackHost } from "../chat/feedback/feedback-modal";
import { base64ToBytes, blobToBase64 } from "../platform/bytes";
import { useAppVersion } from "../platform/desktop-platform";
import { matterOfPath } from "./ask/ask-rules";

/** Gives the feedback button this window's eyes: pictures of itself, and nothing else on the screen. */
export function FeedbackLauncher() {
  const appVersion = useAppVersion();
  const { pathname } = useLocation();
  const host = useMemo<FeedbackHost>(
    () => ({
      platform: "desktop",
      appVersion,
      eagerCapture: true,
      async capture({ onGranted }) {
        if (onGranted) {
          onGranted();
          await nextFrames(); // The form has to be off the window before it is pictured.
        }
        return new Blob([base64ToBytes(await api.app.captureScreenshot())], { type: "image/png" });
      },
      putToUrl: async (url, headers, image) => (await api.file.put(url, headers, await blobToBase64(image))).ok,
    }),
    [appVersion],
  );
  return <FeedbackFab host={host} route={pathname} matterId={matterOfPath(pathname) as Id<"projects"> | undefined} />;
}

const nextFrames = () =>
  new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(() => setTimeout(resolve, 50))));

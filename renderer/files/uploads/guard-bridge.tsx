import { useEffect } from "react";
import { useCloseGuardCount } from "./use-uploads";

/** Tells the desktop process how much would be lost if the window closed; it asks the user then. */
export function UploadGuardBridge() {
  const count = useCloseGuardCount();
  useEffect(() => api.uploads.setActiveCount(count), [count]);
  useEffect(() => () => api.uploads.setActiveCount(0), []);
  return null;
}

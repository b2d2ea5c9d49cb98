/** Whether this computer lacks what recognizes “Hey Tolvo”; false until that is known. */
import { useEffect, useState } from "react";
import { reportOnly } from "../kit";

export function useWakeWordMissing(): boolean {
  const [isMissing, setIsMissing] = useState(false);
  useEffect(() => {
    api.voice.wake.isInstalled().then((isInstalled) => setIsMissing(!isInstalled), reportOnly("wake-word-installed"));
  }, []);
  return isMissing;
}

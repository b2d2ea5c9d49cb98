import { type RefObject, useEffect, useRef } from "react";

/**
 * Whether a component is still on the screen: what ends late must not lead somebody away from where they are by then.
 */
export function useShown(): RefObject<boolean> {
  const isShown = useRef(true);
  useEffect(() => {
    isShown.current = true;
    return () => {
      isShown.current = false;
    };
  }, []);
  return isShown;
}

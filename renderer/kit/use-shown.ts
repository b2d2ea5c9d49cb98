import { type RefObject, useEffect, useRef } from "react";

/** False once the component has gone: what ends late must not lead somebody away from where they are by then. */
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

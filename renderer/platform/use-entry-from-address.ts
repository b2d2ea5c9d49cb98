import { useEffect, useState } from "react";
import { useLatest } from "../kit";
import { usePlatform } from "./platform";

/** The entry that the user came for; the address names it once. */
export function useEntryFromAddress(): string | undefined {
  const { searchParams, setSearchParam } = usePlatform();
  const asked = searchParams.get("entry");
  const [entry] = useState(asked ?? undefined);
  const clear = useLatest(() => setSearchParam("entry", null, { replace: true }));
  useEffect(() => {
    if (asked) clear.current();
  }, [asked, clear]);
  return entry;
}

/** Lets what the backend refuses speak of a legal department where the user works in one. */
import { useEffect } from "react";
import { sayRightsAs } from "../kit";
import { useSay } from "../platform/firm";

export function OwnWords() {
  const say = useSay();
  useEffect(() => sayRightsAs(say), [say]);
  return null;
}

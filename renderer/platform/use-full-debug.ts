import { useQuery } from "convex/react";
import { api as backend } from "../../backend/_generated/api";
import { isStaff } from "../../shared/matters/roles";
import { usePlatform } from "./platform";

/** Who sees the text that was extracted from a document: those who run the service, when the address asks for it. */
export function useFullDebug(): boolean {
  const isAsked = usePlatform().searchParams.get("fulldebug") === "true";
  const user = useQuery(backend.users.me, isAsked ? {} : "skip");
  return isStaff(user);
}

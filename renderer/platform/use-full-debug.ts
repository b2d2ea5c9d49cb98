import { useQuery } from "convex/react";
import { api as backend } from "../../backend/_generated/api";
import { usePlatform } from "./platform";

/** Those who run the service see, when they ask for it in the address, how things came about. */
export function useFullDebug(): boolean {
  const isAsked = usePlatform().searchParams.get("fulldebug") === "true";
  const user = useQuery(backend.users.me, isAsked ? {} : "skip");
  return user?.role === "staff" || user?.role === "admin";
}

import { useSyncExternalStore } from "react";
import type { ClientPolicyStatus } from "../../../bridge/records";
import { reportError } from "../../kit";

let status: ClientPolicyStatus = { state: "ok", currentVersion: null, action: "downloading", downloadedVersion: null };
const subscribers = new Set<() => void>();
let isListening = false;

/** Whether this version may still be used, as the published policy stands now. */
export const useClientPolicy = (): ClientPolicyStatus => useSyncExternalStore(subscribe, () => status);

function subscribe(subscriber: () => void): () => void {
  subscribers.add(subscriber);
  if (!isListening) listen();
  return () => subscribers.delete(subscriber);
}

function listen(): void {
  isListening = true;
  let isPushed = false;
  const take = (next: ClientPolicyStatus) => {
    status = next;
    for (const tell of subscribers) tell();
  };
  api.updater.onPolicy((next) => {
    isPushed = true;
    take(next);
  });
  api.updater.policy().then(
    (next) => {
      // What was pushed meanwhile is newer than this answer.
      if (!isPushed) take(next);
    },
    (error) => reportError("client-policy", error),
  );
}

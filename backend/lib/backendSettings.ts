import type { StorageAccess, StorageKeys } from "../../shared/presign";
import type { ServiceAddresses } from "../../shared/service-addresses";

/** What the server functions know of the services around them; whoever runs them sets it as `tolvoServices`. */
export type BackendSettings = ServiceAddresses & {
  storageKeys: StorageKeys;
  /** Lets the backend ask the gateway without a person's token. */
  gatewayKey: string;
};

export function services(): BackendSettings {
  const settings = (globalThis as { tolvoServices?: BackendSettings }).tolvoServices;
  if (!settings) throw new Error("The backend was started without the addresses of its services (tolvoServices).");
  return settings;
}

export function storageAccess(): StorageAccess {
  const { storage, storageKeys } = services();
  return { origin: storage, keys: storageKeys };
}

/** The local web site has no pages for a new person's first set-up, so nobody may be made to wait for it. */
export function hasWebSetup(): boolean {
  return new URL(services().web).hostname !== "localhost";
}

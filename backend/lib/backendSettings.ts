/** Where the services around the server functions are, and the keys to them. */
import type { StorageAccess, StorageKeys } from "../../shared/presign";
import type { ServiceAddresses } from "../../shared/service-addresses";

export type BackendSettings = ServiceAddresses & {
  storageKeys: StorageKeys;
  /** Lets the backend ask the gateway without a person's token. */
  gatewayKey: string;
  /** What reads and converts stored files, where the storage itself doesn't. */
  reader?: string;
};

declare const process: { env: Record<string, string | undefined> };

/** On one machine whoever runs the functions sets them as a global; a deployment has them in its environment. */
export function services(): BackendSettings {
  return (globalThis as { tolvoServices?: BackendSettings }).tolvoServices ?? fromEnvironment();
}

function fromEnvironment(): BackendSettings {
  const { env } = process;
  return {
    backend: env.CONVEX_CLOUD_URL ?? "",
    gateway: required("TOLVO_GATEWAY_URL", env.TOLVO_GATEWAY_URL),
    gatewayKey: required("TOLVO_GATEWAY_KEY", env.TOLVO_GATEWAY_KEY),
    web: required("TOLVO_WEB_URL", env.TOLVO_WEB_URL),
    reader: required("TOLVO_READER_URL", env.TOLVO_READER_URL),
    storage: required("TOLVO_STORAGE_URL", env.TOLVO_STORAGE_URL),
    storageKeys: {
      accessKeyId: required("TOLVO_STORAGE_KEY_ID", env.TOLVO_STORAGE_KEY_ID),
      secretAccessKey: required("TOLVO_STORAGE_SECRET", env.TOLVO_STORAGE_SECRET),
      region: required("TOLVO_STORAGE_REGION", env.TOLVO_STORAGE_REGION),
    },
  };
}

function required(name: string, value: string | undefined): string {
  if (!value) throw new Error(`The environment of this deployment lacks ${name}.`);
  return value;
}

export function storageAccess(): StorageAccess {
  const { storage, storageKeys } = services();
  return { origin: storage, keys: storageKeys };
}

/** The local web site has no pages for a new person's first set-up, so nobody may be made to wait for it. */
export function hasWebSetup(): boolean {
  return new URL(services().web).hostname !== "localhost";
}

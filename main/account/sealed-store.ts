/**
 * The hardware-backed token store: it seals under a key that the device gives out only after a fingerprint or the
 * device's password. This build has none, and says so; the sign-in is then sealed by the operating system's user
 * account instead. A store that fits this interface needs no other change.
 */

export type SealedStore = {
  /** "secure-enclave" and "windows-hello" ask the user; any other kind does not protect. */
  kind: string;
  put: (id: string, bytes: Uint8Array) => Promise<void>;
  /** Brings up the system's prompt. Its failures are told apart by the error's name. */
  get: (id: string, request: { reason: string; userGesture: true }) => Promise<Uint8Array>;
  delete: (id: string) => Promise<void>;
};

/** Where a store keeps its sealed blobs. */
export type BlobStorage = {
  read: (name: string) => Promise<Uint8Array | undefined>;
  write: (name: string, bytes: Uint8Array) => Promise<void>;
  delete: (name: string) => Promise<void>;
};

/** Seals for the account of the operating system's user. */
export type AccountSeal = {
  canSeal: () => boolean;
  seal: (text: string) => Uint8Array;
  unseal: (bytes: Uint8Array) => string;
};

export type OpenSealedStore = (options: {
  service: string;
  storage: BlobStorage;
  accountSeal: AccountSeal;
}) => Promise<SealedStore>;

export const openSealedStore: OpenSealedStore = async () => {
  throw new Error("This build has no hardware-backed token store");
};

/** The part of the shell's secure storage that is used here. */
type SafeStorage = {
  isEncryptionAvailable: () => boolean;
  getSelectedStorageBackend?: () => string;
  encryptString: (text: string) => Buffer;
  decryptString: (bytes: Buffer) => string;
};

export function createAccountSeal(safeStorage: SafeStorage): AccountSeal {
  return {
    // Without a keyring, Linux "seals" with a key that everybody knows.
    canSeal: () => safeStorage.isEncryptionAvailable() && safeStorage.getSelectedStorageBackend?.() !== "basic_text",
    seal: (text) => safeStorage.encryptString(text),
    unseal: (bytes) => safeStorage.decryptString(Buffer.from(bytes)),
  };
}

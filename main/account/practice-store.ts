import { dialog } from "electron";
import type { OpenSealedStore } from "./sealed-store";

/**
 * Plays a device with a fingerprint reader: a dialog stands for the finger. It protects nothing, and is only for
 * development builds, whose sign-in opens no more than the services of this machine.
 */
export const openPracticeStore: OpenSealedStore = async ({ storage }) => ({
  kind: process.platform === "win32" ? "windows-hello" : "secure-enclave",
  put: (id, bytes) => storage.write(blobName(id), bytes),
  delete: (id) => storage.delete(blobName(id)),
  async get(id, { reason }) {
    const buttons = ["Touch the reader", "Cancel"];
    const { response } = await dialog.showMessageBox({ message: reason, buttons, defaultId: 0, cancelId: 1 });
    if (response !== 0) throw named("UserCancelledError");
    const bytes = await storage.read(blobName(id));
    if (!bytes) throw named("KeyNotFoundError");
    return bytes;
  },
});

const blobName = (id: string) => `token-${id}.bin`;
const named = (name: string) => Object.assign(new Error("The practice store stays locked."), { name });

import { type Account, type AccountDependencies, createAccount } from "./account";
import { createAccountSeal, openSealedStore } from "./sealed-store";

/** An account on a real web site, where the person is chosen without a browser. Nothing is kept on the disk. */
export function createTestAccount(
  webUrl: string,
  email: string,
  sendSession: AccountDependencies["sendSession"] = () => {},
): Account {
  return createAccount({
    folder: "/nowhere",
    slug: "test",
    webUrl,
    isPackaged: false,
    openSealedStore,
    accountSeal: createAccountSeal({
      isEncryptionAvailable: () => false,
      encryptString: () => Buffer.alloc(0),
      decryptString: () => "",
    }),
    isWindowFocused: () => true,
    openInBrowser: async (address) => void (await fetch(`${address}&as=${email}`)),
    bringForward: () => {},
    sendSession,
    reportCaught: () => {},
    reportError: () => {},
    now: Date.now,
  });
}

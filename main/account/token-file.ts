/** The file that keeps the token pair where this device has no protected store; the system's account store seals it. */
import { existsSync, readFileSync, rmSync } from "node:fs";
import type { ReportError } from "../../shared/reports";
import type { AccountSeal } from "./sealed-store";
import { parseStoredTokens, type StoredTokens } from "./sign-in-rules";
import type { createTokenFiles } from "./token-files";

type Files = Pick<ReturnType<typeof createTokenFiles>, "tokenFile" | "oldTokenFile" | "writePrivate" | "erase">;

export function createTokenFile(files: Files, accountSeal: AccountSeal, reportError: ReportError) {
  const erase = () => {
    files.erase(files.tokenFile, "auth-signout");
    files.erase(files.oldTokenFile, "auth-signout");
  };

  return {
    erase,

    read(): StoredTokens | undefined {
      const path = [files.tokenFile, files.oldTokenFile].find(existsSync);
      if (!path) return undefined;
      const bytes = readFileSync(path);
      try {
        // Earlier versions wrote the record in the clear.
        const text = bytes.toString("utf8", 0, 1) === "{" ? bytes.toString("utf8") : accountSeal.unseal(bytes);
        return parseStoredTokens(JSON.parse(text));
      } catch (error) {
        reportError("auth-state-read", error);
        rmSync(path, { force: true });
        return undefined;
      }
    },

    write(tokens: StoredTokens) {
      // Without a seal the pair stays in memory, and a spent one must not stay on the disk.
      if (!accountSeal.canSeal()) return erase();
      try {
        files.writePrivate(files.tokenFile, accountSeal.seal(JSON.stringify(tokens)), "auth-token-perms");
      } catch (error) {
        // A full disk costs the next start its sign-in, but not this one.
        reportError("auth-token-write", error, undefined, { message: true });
        erase();
      }
    },
  };
}

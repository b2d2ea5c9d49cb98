/** A release feed on this machine, and the Windows updater on it with a played PowerShell. */
import { createHash } from "node:crypto";
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { createServer, type IncomingMessage, type RequestOptions, request } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { type DownloadOptions, HttpExecutor } from "builder-util-runtime";
import { NsisUpdater } from "electron-updater";
import type { RunProgram } from "./ask-for-signature";

/**
 * Names only part of the default signer below, which also has a country. The comparison is by the
 * fields named here.
 */
export const PUBLISHER = "CN=Tolvo Inc., O=Tolvo Inc.";

/** An installer whose first line says who signed it, and its last what was signed. */
export function installer({ signer = "CN=Tolvo Inc., O=Tolvo Inc., C=US", content = "setup" } = {}): string {
  // The digest covers the signer and the content together, so changing either line afterwards
  // makes the last line wrong. Neither may contain a line break, or the reader below would split
  // it in the wrong place.
  return [signer, content, digest(signer + content, "sha256")].join("\n");
}

/** Reports the signature of such an installer the way Windows does. */
export const playedPowershell: RunProgram = (_program, _args, { env }, done) => {
  const Path = env.TOLVO_UPDATE_SIGNATURE_FILE ?? "";
  const [signer = "", content = "", signed] = readFileSync(Path, "utf8").split("\n");
  // The digest is computed again from the first two lines. With "setup" replaced by "virus" it no
  // longer equals the third line, and the status is 3 instead of 0.
  const Status = signed === digest(signer + content, "sha256") ? 0 : 3;
  const report = { Status, Path, SignerCertificate: { Subject: signer, Thumbprint: "0A1B2C3D4E" } };
  // The answer comes after this function has returned, as it would from a real process, and as
  // base64 of JSON, the form that the verifier decodes.
  setImmediate(done, null, Buffer.from(JSON.stringify(report)).toString("base64"), "");
  return { stdin: null };
};

export type Feed = Awaited<ReturnType<typeof startFeed>>;

export async function startFeed() {
  const files = new Map<string, string>();
  let status = 200;
  const server = createServer((request, response) => {
    const file = files.get(new URL(request.url ?? "/", "http://feed").pathname.slice(1));
    // A missing file gives 404 only while the feed is healthy; any other status set by a test wins
    // over it.
    response.writeHead(status === 200 && file === undefined ? 404 : status).end(file);
  });
  // Port 0 lets the system pick a free one, so two feeds can run side by side.
  await new Promise<void>((done) => server.listen(0, "localhost", done));
  return {
    address: `http://localhost:${(server.address() as AddressInfo).port}/`,
    /** Offers a version; `announced` is what its checksum was made of when the file was changed later. */
    offer(version: string, file = installer(), announced = file): void {
      const name = `Setup-${version}.exe`;
      files.set(name, file);
      const sha512 = digest(announced, "sha512");
      // JSON is also valid YAML, so the library can read this as its release file. Each offer
      // replaces the one before, while the older installers stay available.
      files.set("latest.yml", JSON.stringify({ version, files: [{ url: name, sha512 }], path: name, sha512 }));
    },
    answerWith(code: number): void {
      status = code;
    },
    stop: () => new Promise((done) => server.close(done)),
  };
}

export type WindowsUpdater = NsisUpdater & { installed: { isSilent: boolean; isForceRunAfter: boolean }[] };

/** The library's own updater, which writes down an install instead of running one. */
export function windowsUpdater(feed: string, version: string) {
  const folder = mkdtempSync(join(tmpdir(), "tolvo-updater-"));
  const appUpdateConfigPath = join(folder, "app-update.yml");
  // This file gives the library its first feed, so no call to set one is needed before a check.
  writeFileSync(appUpdateConfigPath, JSON.stringify({ provider: "generic", url: feed, updaterCacheDirName: "cache" }));
  const updater = new NsisUpdater(null, {
    version,
    name: "Tolvo Law",
    isPackaged: true,
    appUpdateConfigPath,
    userDataPath: folder,
    baseCachePath: folder,
    whenReady: async () => {},
    relaunch: () => {},
    quit: () => {},
    onQuit: () => {},
  });
  const installed: WindowsUpdater["installed"] = [];
  // The executor must be replaced before the response guard is put on, because the guard wraps the
  // one it finds at that moment.
  Object.assign(updater, {
    httpExecutor: new NodeExecutor(),
    _testOnlyOptions: { platform: "win32", isUseDifferentialDownload: false },
    installed,
    quitAndInstall: (isSilent: boolean, isForceRunAfter: boolean) => installed.push({ isSilent, isForceRunAfter }),
  });
  updater.logger = null;
  // Waits for the library's running download, whether it succeeds or fails, then one more turn of
  // the event loop so that handlers of its outcome have run.
  const downloadEnded = async (): Promise<void> => {
    await (updater as unknown as { downloadPromise: Promise<unknown> | null }).downloadPromise?.catch(() => {});
    await new Promise(setImmediate);
  };
  return {
    updater: updater as WindowsUpdater,
    downloadEnded,
    remove: async (): Promise<void> => {
      // A download still running would write into the folder while it is being deleted.
      await downloadEnded();
      rmSync(folder, { recursive: true, force: true });
    },
  };
}

class NodeExecutor extends HttpExecutor<ReturnType<typeof request>> {
  createRequest(options: RequestOptions, answer: (response: IncomingMessage) => void) {
    // Without a shared agent no idle connection is kept open, which would hold up the closing of
    // the feed's server.
    return request({ ...options, agent: false }, answer);
  }

  async download(url: URL, destination: string, options: DownloadOptions): Promise<string> {
    const { protocol, hostname, port, pathname: path } = url;
    const requestOptions = { protocol, hostname, port, path, headers: options.headers ?? {} };
    await new Promise<void>((done, fail) => {
      const callback = (error: Error | null) => (error ? fail(error) : done());
      const download = { destination, options, onCancel: () => {}, callback, responseHandler: null };
      // The inherited method follows the callback style and checks the checksum passed in the
      // options; a mismatch arrives as an error and rejects the promise.
      this.doDownload(requestOptions, download, 0);
    });
    return destination;
  }
}

/**
 * Base64 is the form in which the library expects the checksum in the release file.
 */
const digest = (text: string, kind: "sha256" | "sha512") => createHash(kind).update(text).digest("base64");

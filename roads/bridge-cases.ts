/** What every member of the bridge does when a page calls it, as a screen would and as none should. */
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect } from "vitest";
import type { Api } from "../bridge/channels";
import { direct, scriptModel, takeAsked } from "./application";

/** `wrongly` takes whatever a faulty page may send, and gives the answer or the words of the refusal. */
type Ask<Args extends unknown[], Answer> = ((...args: Args) => Promise<Awaited<Answer>>) & {
  /**
   * Takes arguments the types would forbid. A refusal comes back as text, so a case can compare it
   * like an answer.
   */
  wrongly: (...args: unknown[]) => Promise<unknown>;
};
/** Starts to listen, and gives what has been heard since. */
type Hear<Payload> = () => Promise<() => Promise<Payload[]>>;
/**
 * The branch for listeners has to stand first, because such a member is also a function and would
 * fit the second branch. Objects such as `voice.wake` go one level deeper through `Cases`, and
 * what remains is a plain value, handed to the case directly. Of a listener's arguments only the
 * first is heard.
 */
type Case<Member> = Member extends (listener: (...payload: infer Payload) => infer _Reply) => () => void
  ? (hear: Hear<Payload[0]>) => Promise<void>
  : Member extends (...args: infer Args) => infer Answer
    ? (ask: Ask<Args, Answer>) => Promise<void>
    : Member extends object
      ? Cases<Member>
      : (value: string | boolean) => void;
/** A member without a case does not compile. */
type Cases<Members> = { [Name in keyof Members]: Case<Members[Name]> };

/**
 * What a test has to prepare before the cases can run: a window, a matter and an organization that
 * exist, and a stored paper with its true size, since downloads are measured against it.
 */
export type World = {
  page: Page;
  matterId: string;
  organizationId: string;
  /**
   * Plays the user's own disk. Cases write papers here and give its paths as the answers to native
   * dialogs.
   */
  folder: string;
  /** A paper of the matter, and where the storage gives it out. */
  paper: { filename: string; sizeBytes: number };
  download: string;
  /**
   * Asked again for each upload, so no case depends on a ticket that another has used.
   */
  ticketFor: (name: string) => Promise<{ uploadUrl: string; requiredHeaders: Record<string, string> }>;
};

const GENERATED = "Generated Documents";
/**
 * The refusal for matter paths that lead out of the workspace, whether by ".." or as an absolute
 * path.
 */
const OUTSIDE = /Path escapes matter workspace/;

/**
 * The cases share one window, one disk and one session, and have to run in the order they stand.
 * `onFileEvent` and `writeFile` leave the documents that later workspace cases list, measure and
 * delete; `writePersonalSourceFile` does the same for the personal ones. `forgetSaved` reads what
 * `noteSaved` put down, and `app.quit` closes the page, so nothing can follow it.
 */
export const bridgeCases = ({
  page,
  matterId,
  organizationId,
  folder,
  paper,
  download,
  ticketFor,
}: World): Cases<Api> => {
  // Both helpers address the shell of this page and not that of the main window, where `direct`
  // would go without a page.
  const answer = (dialog: string, ...replies: unknown[]) => direct({ answer: dialog, replies }, page);
  // Taking also empties the list, so a case sees only what was asked since the last call.
  const asked = async () => (await takeAsked(page)).map(({ kind }) => kind);
  const sent = { ok: true, status: 200 };
  // Makes each upload twice: to the address of a fresh ticket, which must succeed, and with the
  // same headers to a foreign host, which must be refused by name. `call` therefore has to return
  // a refusal as text, as `wrongly` does.
  const put = async (call: (url: string, headers: Record<string, string>) => Promise<unknown>, result: object) => {
    const { uploadUrl, requiredHeaders } = await ticketFor("Put.txt");
    expect(await call(uploadUrl, requiredHeaders)).toEqual(result);
    expect(await call("https://elsewhere.example/x", requiredHeaders)).toBe("PUT host not allowed: elsewhere.example");
  };
  /** Nothing sends it in this run. */
  const quiet = async (hear: Hear<unknown>) => expect(await (await hear())()).toEqual([]);

  return {
    clipboard: { readFiles: async (ask) => expect(await ask()).toEqual({ files: [] }) },
    crash: {
      report: async (ask) => {
        // A report gives null whether or not it has details, so a page that reports an error does
        // not run into a second one.
        expect(await ask("[caught:road] nothing", { area: "road" }, false)).toBeNull();
        expect(await ask.wrongly("[caught:road] nothing", null)).toBeNull();
      },
    },
    updater: {
      onDownloaded: quiet,
      onWithdrawn: quiet,
      onInstallStalled: quiet,
      onAutoInstalling: quiet,
      onStalled: quiet,
      onRestartCheck: quiet,
      onPolicy: quiet,
      // Nothing answers this channel here. It is called through `wrongly` because the words of
      // that refusal are the expected result.
      quitAndInstall: async (ask) =>
        expect(await ask.wrongly({})).toMatch(/has no answer to "updater:quit-and-install"/),
      checkNow: async (ask) => expect(await ask()).toEqual({ status: "dev", message: expect.any(String) }),
      // At rest everything is zero. `uploads.setActiveCount` and `closeGuard.setUnsaved` are
      // checked further down through this same member.
      mainBusy: async (ask) => expect(await ask()).toEqual({ turns: 0, uploads: 0, unsaved: false }),
      // Listening begins before the menu is clicked, or the event could be missed. It reaches the
      // page by way of the desktop process, hence the polling.
      onOpenCheck: async (hear) => {
        const heard = await hear();
        await direct({ clickMenu: ["help", "Check for Updates…"] }, page);
        await expect.poll(heard).toHaveLength(1);
      },
      getChannel: async (ask) => expect(await ask()).toMatchObject({ beta: false, currentVersion: expect.any(String) }),
      // Anything but an object with `beta` counts as no beta. The faulty call thus also takes back
      // the choice made just before it.
      setChannel: async (ask) => {
        expect(await ask({ beta: true })).toEqual({ ok: true, beta: true, found: null, ready: false });
        expect(await ask.wrongly("beta")).toMatchObject({ beta: false });
      },
      installStatus: async (ask) => expect(await ask()).toMatchObject({ failedVersion: null }),
      policy: async (ask) => expect(await ask()).toMatchObject({ state: "ok" }),
    },
    whatsNew: { onShow: quiet, pending: async (ask) => expect(await ask()).toBeNull() },
    nav: { onOpenPath: quiet },
    file: {
      // The bytes are counted against the paper's size. One letter more in the address makes the
      // storage answer 403, which arrives as text.
      fetch: async (ask) => {
        expect(await ask(download)).toHaveLength(paper.sizeBytes);
        expect(await ask.wrongly(`${download}x`)).toBe("HTTP 403 Forbidden");
        expect(await ask.wrongly()).toBe("Invalid URL");
      },
      // The dialog's answer has no ending, and the paper's own ".pdf" is added. Only one answer
      // was laid out, so the second call finds none and counts as cancelled.
      saveAs: async (ask) => {
        await answer("showSaveDialog", join(folder, "Saved"));
        expect(await ask(download, paper.filename)).toEqual({ savedPath: join(folder, "Saved.pdf") });
        expect(readFileSync(join(folder, "Saved.pdf"))).toHaveLength(paper.sizeBytes);
        expect(await ask(download, paper.filename)).toEqual({ canceled: true });
        expect(await ask.wrongly("file:///etc/passwd", "x")).toBe("Only https URLs are allowed");
      },
      openTemp: async (ask) => {
        // The opened path is matched by its ending alone, as the place of the temporary file is
        // not fixed.
        expect(await ask(download, paper.filename)).toEqual({ openedPath: expect.stringMatching(/\.pdf$/) });
        expect(await ask.wrongly("https://127.1/", "x")).toBe("Blocked host");
      },
      printNative: async (ask) => {
        expect(await ask(download, paper.filename)).toEqual({ printedVia: "viewer" });
        expect(await ask.wrongly("https://elsewhere.example/", "x")).toBe("Host not allowed: elsewhere.example");
      },
      // The content crosses the bridge as base64, in contrast to `intake.put`, which is given a
      // path and reads the file itself.
      put: (ask) => put((url, headers) => ask.wrongly(url, headers, btoa("a paper")), sent),
    },
    intake: {
      // Called inside the page, since a `File` cannot be handed over from the test. One made by a
      // script has no place on the disk, and its path is empty.
      pathForFile: async () => {
        expect(await page.evaluate(() => globalThis.api.intake.pathForFile(new File([], "a")))).toBe("");
      },
      // Besides the files the answer names the folder they came from. The second call has no
      // answer laid out and gives null, as a cancelled dialog does. `Picked.txt` stays for `hash`
      // and `put`.
      pick: async (ask) => {
        writeFileSync(join(folder, "Picked.txt"), "a paper");
        await answer("showOpenDialog", [join(folder, "Picked.txt")]);
        expect(await ask("files", matterId)).toMatchObject({ files: [{ name: "Picked.txt" }], dir: folder });
        expect(await ask("folder", matterId)).toBeNull();
      },
      cancelPick: async (ask) => expect(await ask()).toBeUndefined(),
      withdraw: async (ask) => expect(await ask("http://localhost/nothing-waits")).toBeUndefined(),
      // A value of the wrong type is passed over in silence.
      rememberDir: async (ask) => {
        expect(await ask(join(folder, "Picked.txt"), matterId)).toBeUndefined();
        expect(await ask.wrongly(5)).toBeUndefined();
      },
      // Paths are left out and not refused: of the two only `Picked.txt`, which came through
      // `pick`, has a hash. A string in place of the list gives an empty result.
      hash: async (ask) => {
        expect(Object.keys(await ask([join(folder, "Picked.txt"), "/etc/passwd"]))).toEqual([
          join(folder, "Picked.txt"),
        ]);
        expect(await ask.wrongly("/etc/passwd")).toEqual({});
      },
      put: async (ask) => {
        const absPath = join(folder, "Picked.txt");
        // The result has an `etag` here, which is null because none comes back from the storage of
        // this run.
        await put((url, headers) => ask.wrongly({ absPath, url, headers }), { ...sent, etag: null });
        // Without a path and an address the answer keeps its usual form, with status 0 for a
        // request that got no response.
        expect(await ask.wrongly({})).toEqual({ ok: false, status: 0, etag: null });
      },
    },
    caseImport: {
      // Builds the small tree that the other cases of `caseImport` read. The second, cancelled
      // choice does not drop the first: `scanRoot` still finds "Doe".
      chooseRoot: async (ask) => {
        mkdirSync(join(folder, "Cases/Doe"), { recursive: true });
        writeFileSync(join(folder, "Cases/Doe/Note.txt"), "a paper");
        await answer("showOpenDialog", [join(folder, "Cases")]);
        expect(await ask()).toBe(join(folder, "Cases"));
        expect(await ask()).toBeNull();
      },
      scanRoot: async (ask) => expect(await ask()).toMatchObject({ folders: [{ name: "Doe", fileCount: 1 }] }),
      scanFolder: async (ask) => {
        expect(await ask(join(folder, "Cases/Doe"))).toMatchObject({ files: [{ relativePath: "Note.txt" }] });
        // A folder outside the chosen root and a missing argument both give null, so a caller
        // cannot tell them apart.
        expect([await ask("/etc"), await ask.wrongly()]).toEqual([null, null]);
      },
      hashFiles: async (ask) => {
        // The path that climbs out of the folder is dropped, while the good one beside it is still
        // hashed.
        expect(Object.keys(await ask(join(folder, "Cases/Doe"), ["Note.txt", "../../x"]))).toEqual(["Note.txt"]);
        expect(await ask.wrongly("/etc", ["passwd"])).toEqual({});
      },
      uploadFile: async (ask) => {
        const part = { fileSize: "a paper".length };
        await put((url, headers) => ask.wrongly(join(folder, "Cases/Doe"), "Note.txt", url, headers, part), sent);
        // The ticket is valid, so status 0 can only be due to the folder, which lies outside the
        // chosen root.
        const { uploadUrl } = await ticketFor("Put.txt");
        expect(await ask("/etc", "passwd", uploadUrl, {}, part)).toEqual({ ok: false, status: 0 });
      },
    },
    workspace: {
      resolve: async (ask) => {
        const { root } = await ask(matterId);
        expect(root.endsWith(matterId)).toBe(true);
        expect(await ask.wrongly(5)).toBe("Invalid matterId: 5");
      },
      // The watch has to be on before the file is written, or there would be no "add" to hear.
      // `Seen.md` is kept for the cases below.
      onFileEvent: async (hear) => {
        const heard = await hear();
        await page.evaluate(async (id) => {
          await globalThis.api.workspace.watch(id);
          await globalThis.api.workspace.writeFile(id, "Generated Documents/Seen.md", "# Seen");
        }, matterId);
        await expect.poll(heard).toMatchObject([{ event: "add", fileName: "Seen.md" }]);
      },
      writeFile: async (ask) => {
        expect(await ask(matterId, `${GENERATED}/Note.md`, "# Note")).toBe(`${GENERATED}/Note.md`);
        expect(await ask.wrongly(matterId, "../Note.md", "")).toMatch(OUTSIDE);
        // The refusal comes before any folder is made: the listing in the next case has no "New
        // folder".
        expect(await ask.wrongly(matterId, `${GENERATED}/New folder/Other.md`, 5)).toBe(
          "Only text or bytes can be written",
        );
        expect(await ask.wrongly(matterId, undefined, "")).toBe("Invalid path: undefined");
      },
      // A folder that does not exist is an empty list, but one outside the workspace is a refusal.
      list: async (ask) => {
        expect((await ask(matterId, GENERATED)).map(({ name }) => name)).toEqual(["Note.md", "Seen.md"]);
        expect(await ask(matterId, "nowhere")).toEqual([]);
        expect(await ask.wrongly(matterId, "..")).toMatch(OUTSIDE);
      },
      readFileBase64: async (ask) => {
        expect(await ask(matterId, `${GENERATED}/Note.md`)).toBe(btoa("# Note"));
        expect(await ask.wrongly(matterId, "/etc/passwd")).toMatch(OUTSIDE);
      },
      stat: async (ask) => {
        // "# Note" has 6 bytes. A missing file is an error here, unlike in `exists`.
        expect(await ask(matterId, `${GENERATED}/Note.md`)).toMatchObject({ size: 6, isFile: true });
        expect(await ask.wrongly(matterId, "nowhere")).toMatch(/^ENOENT/);
      },
      // A path outside the workspace gives plain false, as if nothing were there, and no refusal.
      exists: async (ask) => {
        const paths = [`${GENERATED}/Note.md`, "nowhere", "../../.."];
        expect(await Promise.all(paths.map((path) => ask(matterId, path)))).toEqual([true, false, false]);
      },
      listGenerated: async (ask) => {
        const names = (await ask(matterId)).map(({ fileName }) => fileName);
        // Sorted first, so the order in which the documents are found does not count.
        expect(names.sort()).toEqual(["Note.md", "Seen.md"]);
        expect(await ask.wrongly()).toMatch(/^Invalid matterId/);
      },
      // Each refusal has one cause: first the place is wrong and the address good, then the place
      // is good and the host foreign.
      pullCloudFile: async (ask) => {
        const path = `${GENERATED}/Pulled.pdf`;
        expect(await ask(matterId, path, download, 1)).toMatchObject({ bytes: paper.sizeBytes });
        expect(await ask.wrongly(matterId, "sources/a.pdf", download, 1)).toMatch(/^Only a generated document/);
        expect(await ask.wrongly(matterId, path, "https://elsewhere.example/", 1)).toMatch(/^Host not allowed/);
      },
      courtFormatCheck: async (ask) => {
        expect(await ask(matterId, `${GENERATED}/Note.md`)).toBeNull();
        expect(await ask.wrongly(matterId, "../../x.docx")).toMatch(OUTSIDE);
      },
      conformCourtFormat: async (ask) => {
        // A Markdown note is no court filing, which is reported as a reason in the answer and not
        // as an error.
        expect(await ask(matterId, `${GENERATED}/Note.md`)).toMatchObject({ ok: false, reason: "not-a-filing" });
        expect(await ask.wrongly(matterId, "../../x.docx")).toMatch(OUTSIDE);
      },
      // Deleting a file that is already gone succeeds, so a repeated call does no harm. A folder
      // is refused, and so is a file that does not match the state given as the third argument;
      // `Seen.md` therefore survives for the next cases.
      deleteFile: async (ask) => {
        expect(await ask(matterId, `${GENERATED}/Note.md`)).toBeUndefined();
        expect(await ask(matterId, `${GENERATED}/Note.md`)).toBeUndefined();
        expect(await ask.wrongly(matterId, GENERATED)).toMatch(/directory/);
        expect(await ask.wrongly(matterId, `${GENERATED}/Seen.md`, "old")).toBe("The file has changed meanwhile");
      },
      noteSaved: async (ask) => {
        // This note becomes the `base` that `readVersion` reports and `forgetSaved` gives back.
        expect(await ask(matterId, `${GENERATED}/Seen.md`, { hash: "old", cloudUpdatedAt: 1 })).toBeUndefined();
        expect(await ask.wrongly(matterId, "sources/a.pdf", {})).toMatch(/^Not a generated document/);
      },
      savedCopy: async (ask) => {
        expect(await ask(matterId, `${GENERATED}/Seen.md`)).toBeUndefined();
        expect(await ask.wrongly(matterId, "../../x.docx")).toMatch(OUTSIDE);
      },
      // Only mirrored files can be removed this way. One that is not there gives false, whereas a
      // generated document is refused.
      removeCopy: async (ask) => {
        expect(await ask(matterId, "sources/nothing.pdf", false)).toBe(false);
        expect(await ask.wrongly(matterId, `${GENERATED}/Note.md`, false)).toMatch(/^Not a mirrored file/);
      },
      noteSending: async (ask) => {
        // The document need not be on the disk: no case writes `Sent.md`.
        expect(await ask(matterId, `${GENERATED}/Sent.md`, { hash: "new", storageKey: "key" })).toBeUndefined();
        expect(await ask.wrongly(matterId, "sources/a.pdf", {})).toMatch(/^Not a generated document/);
      },
      // The size and hash belong to the file as it is now, "# Seen" with 6 bytes, and `base` to
      // the last noted save. Comparing the two hashes shows whether the document has changed
      // since.
      readVersion: async (ask) => {
        const base = { hash: "old", cloudUpdatedAt: 1 };
        const version = { sizeBytes: 6, hash: expect.stringMatching(/^[0-9a-f]{64}$/), base };
        expect(await ask(matterId, `${GENERATED}/Seen.md`)).toEqual(version);
        expect(await ask.wrongly(matterId, "/etc/passwd")).toMatch(OUTSIDE);
      },
      // The hash given is not that of the file, so the version to be sent is no longer the one on
      // the disk, and the call is refused.
      sendVersion: async (ask) => {
        const hash = "0".repeat(64);
        expect(await ask.wrongly(matterId, `${GENERATED}/Seen.md`, hash, "https://x.example", {})).toMatch(/changed/);
        expect(await ask.wrongly(matterId, "sources/a.pdf", hash, "https://x.example", {})).toMatch(/^Not a generated/);
      },
      // Each call gives back the note as it was before. The second one shows what the first left
      // behind: the hash is emptied and the time is kept. A document that was never noted has
      // nothing to forget.
      forgetSaved: async (ask) => {
        expect(await ask(matterId, `${GENERATED}/Seen.md`)).toEqual({ hash: "old", cloudUpdatedAt: 1 });
        expect(await ask(matterId, `${GENERATED}/Seen.md`)).toEqual({ hash: "", cloudUpdatedAt: 1 });
        expect(await ask(matterId, `${GENERATED}/Never seen.md`)).toBeUndefined();
      },
      exportArchive: async (ask) => {
        // No save dialog was answered, so the export ends as cancelled. The call below it also
        // returns an object, not a refusal in words.
        expect(await ask(matterId, "Lease")).toEqual({ ok: false, canceled: true });
        expect(await ask.wrongly("nobody's", "Lease")).toMatchObject({ ok: false });
      },
      watch: async (ask) => {
        expect(await ask(matterId)).toBeUndefined();
        expect(await ask.wrongly()).toMatch(/^Invalid matterId/);
      },
      unwatch: async (ask) => expect(await ask(matterId)).toBeUndefined(),
      mirrorStats: async (ask) => expect(await ask()).toMatchObject({ budgetBytes: expect.any(Number) }),
      listLocalMatterIds: async (ask) => expect(await ask()).toContain(matterId),
      // Stands after the cases that read the matter's generated documents, because it gives up the
      // local copy. A folder name that climbs upwards gives false.
      reclaimMatter: async (ask) => {
        expect(await ask.wrongly("..")).toBe(false);
        expect(await ask(matterId)).toBe(true);
      },
      onTurnSettled: quiet,
      // Personal files belong to an organization and not to a matter. The path that comes back is
      // the one the following cases use, until `movePersonalToMatter` takes the file away.
      writePersonalSourceFile: async (ask) => {
        expect(await ask(organizationId, "Note.heic", btoa("a paper"))).toBe("sources/Note.heic");
        expect(await ask.wrongly("", "Note.txt", "")).toBe('Invalid organizationId: ""');
      },
      listPersonalGenerated: async (ask) => {
        expect(await ask(organizationId)).toEqual([]);
        expect(await ask.wrongly()).toMatch(/^Invalid organizationId/);
      },
      readPersonalFileBase64: async (ask) => {
        expect(await ask(organizationId, "sources/Note.heic")).toBe(btoa("a paper"));
        expect(await ask.wrongly(organizationId, "/etc/passwd")).toBe("Personal file path must be relative");
      },
      measurePersonalFile: async (ask) => {
        // "a paper" has 7 bytes.
        const measured = { hash: expect.stringMatching(/^[0-9a-f]{64}$/), sizeBytes: 7 };
        expect(await ask(organizationId, "sources/Note.heic")).toEqual(measured);
        expect(await ask.wrongly(organizationId, "/etc/passwd")).toBe("Personal file path must be relative");
      },
      sendPersonalFile: async (ask) => {
        const address = ["0".repeat(64), "https://x.example", {}] as const;
        // Here too the hash must be that of the file on the disk, or the file counts as changed.
        expect(await ask.wrongly(organizationId, "sources/Note.heic", ...address)).toMatch(/changed/);
        expect(await ask.wrongly(organizationId, "/etc/passwd", ...address)).toMatch(/^Personal file path/);
      },
      statPersonalSourceFile: async (ask) => {
        expect(await ask(organizationId, "sources/Note.heic")).toEqual({ size: 7 });
        expect(await ask.wrongly(organizationId)).toBe("Invalid personal file path");
      },
      renderPersonalHeicPreview: async (ask) => {
        // Only macOS has the converter.
        expect(await ask.wrongly(organizationId, "sources/Note.heic")).toBe("spawn sips ENOENT");
      },
      openPersonalSourcePath: async (ask) => {
        // Empties the list of what earlier cases asked of the operating system, so that the one
        // "openPath" below belongs to this call.
        await asked();
        await ask(organizationId, "sources/Note.heic");
        expect(await asked()).toEqual(["openPath"]);
        // The folder itself is refused; only a file inside it can be opened.
        expect(await ask.wrongly(organizationId, "sources")).toMatch(/^Only Desk attachments/);
      },
      savePersonalFileAs: async (ask) => {
        await answer("showSaveDialog", join(folder, "Photo"));
        // As with `file.saveAs`, the ending comes from the source and not from the dialog.
        expect(await ask(organizationId, "sources/Note.heic")).toEqual({ savedPath: join(folder, "Photo.heic") });
        // The path begins with "sources" and still leads out, so looking at its beginning would
        // not be enough.
        expect(await ask.wrongly(organizationId, "sources/../../x")).toBe("Invalid personal file path");
      },
      printPersonalFile: async (ask) => {
        expect(await ask(organizationId, "sources/Note.heic")).toEqual({ printedVia: "viewer" });
        expect(await ask.wrongly(organizationId, "sources/a.docx")).toMatch(/^Word documents print/);
      },
      printPersonalHtmlAsPdf: async (ask) => {
        expect(await ask("<p>Agreed.</p>", "Note.docx")).toEqual({ printedVia: "viewer" });
        expect(await ask.wrongly("")).toBe("Nothing to print");
      },
      savePersonalHtmlAsPdf: async (ask) => {
        // No answer waits for the save dialog, which counts as cancelled.
        expect(await ask("<p>Agreed.</p>", "Note.docx")).toEqual({ canceled: true });
        expect(await ask.wrongly(5)).toBe("Nothing to print");
      },
      // `names` maps an old path to the one the file gets in the matter, while the answer lists
      // the old paths. It is the last of the personal cases, since `Note.heic` is gone from there
      // afterwards.
      movePersonalToMatter: async (ask) => {
        const names = { "sources/Note.heic": "sources/Photo.heic" };
        expect(await ask(organizationId, matterId, ["sources/Note.heic"], names)).toEqual({
          moved: ["sources/Note.heic"],
        });
        expect(await ask.wrongly(organizationId, matterId, "sources")).toBe("Invalid list of paths");
        expect(await ask.wrongly(organizationId, "", [])).toBe('Invalid matterId: ""');
      },
    },
    agent: {
      start: async (ask) => {
        // The reply has to be laid out before the turn starts. `start` itself gives nothing back:
        // the text reaches the page through `onEvent`.
        await scriptModel({ steps: [{ text: "In May." }] });
        expect(await ask({ conversationId: "walk", matterId, message: "When?" })).toBeUndefined();
        expect(await ask.wrongly({ conversationId: "walk" })).toMatch(/^agent:start requires/);
      },
      onEvent: async (hear) => {
        const heard = await hear();
        await scriptModel({ steps: [{ text: "In June." }] });
        const turn = { conversationId: "walk", matterId, message: "When?" };
        await page.evaluate((params) => globalThis.api.agent.start(params), turn);
        // Read once, without polling: the turn has to be over when `start` resolves, with "done"
        // as its last event.
        expect((await heard()).at(-1)).toMatchObject({ conversationId: "walk", update: { type: "done" } });
      },
      // What a window does with them is walked in `reloads.test.ts`.
      keptTurns: async (ask) => expect(await ask()).toEqual([]),
      replyStored: async (ask) =>
        expect([await ask("walked-turn", null), await ask.wrongly(5)]).toEqual([undefined, undefined]),
      // Both turns of "walk" have ended by now, so none is found. For the same reason `cancel` has
      // nothing to stop, and `interject` answers false.
      hasTurn: async (ask) => expect([await ask("walk"), await ask.wrongly()]).toEqual([false, false]),
      cancel: async (ask) => expect([await ask("walk"), await ask.wrongly()]).toEqual([undefined, undefined]),
      interject: async (ask) => expect([await ask("walk", "Wait"), await ask.wrongly()]).toEqual([false, false]),
      proceedWithImports: async (ask) =>
        expect([await ask("walk"), await ask.wrongly()]).toEqual([undefined, undefined]),
      importOverrideActive: async (ask) => expect([await ask("other"), await ask.wrongly()]).toEqual([false, false]),
      onPermissionRequest: quiet,
      onPermissionOver: quiet,
      pendingPermissions: async (ask) => expect(await ask()).toEqual([]),
      // No request "r" is waiting. A late or repeated answer is ignored without an error, and
      // `respondQuestion` does likewise.
      respondPermission: async (ask) =>
        expect([await ask("r", true), await ask.wrongly()]).toEqual([undefined, undefined]),
      listWebSites: async (ask) => expect([await ask(matterId), await ask.wrongly()]).toEqual([[], []]),
      removeWebSite: async (ask) => {
        expect([await ask(matterId, "court.example"), await ask.wrongly()]).toEqual([undefined, undefined]);
      },
      onQuestionRequest: quiet,
      respondQuestion: async (ask) =>
        expect([await ask("r", null), await ask.wrongly()]).toEqual([undefined, undefined]),
      pendingQuestions: async (ask) => expect([await ask(matterId, "walk"), await ask.wrongly()]).toEqual([[], []]),
    },
    voice: {
      getSessionPass: async (ask) => expect(await ask()).toMatchObject({ ticket: expect.any(String) }),
      speak: async (ask) => {
        expect(await ask("Notice is timely.")).toMatchObject({ audio: expect.any(Uint8Array) });
        // A faulty text gives an object with a code, so the page can handle it like any other
        // failed speech.
        expect(await ask.wrongly(5)).toMatchObject({ code: "bad_request" });
      },
      log: async (ask) => expect([await ask("{}"), await ask.wrongly(5)]).toEqual([undefined, undefined]),
      wake: {
        // No wake model is installed in this run, and the next cases count on that.
        isInstalled: async (ask) => expect(await ask()).toBe(false),
        onWake: quiet,
        // Without the model, `start` resolves as usual and the failure is told by this event
        // alone. Listening therefore has to begin first.
        onUnavailable: async (hear) => {
          const heard = await hear();
          await page.evaluate(() => globalThis.api.voice.wake.start());
          await expect.poll(heard).toHaveLength(1);
        },
        start: async (ask) => expect(await ask()).toBeUndefined(),
        audio: async (ask) =>
          expect([await ask(new Uint8Array(2)), await ask.wrongly(5)]).toEqual([undefined, undefined]),
        stop: async (ask) => expect(await ask()).toBeUndefined(),
      },
    },
    citecheck: {
      verify: async (ask) => {
        // A text that cites nothing is a good answer with an empty list; only something other than
        // text is an error.
        expect(await ask("Notice is timely.")).toEqual({ results: [] });
        expect(await ask.wrongly(5)).toEqual({ error: "Nothing to check." });
      },
    },
    uploads: {
      // The call's own answer tells nothing, so the count is read back through `updater.mainBusy`.
      // What is no number counts as 0, which also leaves no upload behind to hold up closing.
      setActiveCount: async (ask) => {
        const counted = () => page.evaluate(async () => (await globalThis.api.updater.mainBusy()).uploads);
        await ask(2);
        expect(await counted()).toBe(2);
        await ask.wrongly("many");
        expect(await counted()).toBe(0);
      },
    },
    closeGuard: {
      // Read back in the same way. Only true counts as unsaved: the word "much" sets it to false
      // again.
      setUnsaved: async (ask) => {
        const told = () => page.evaluate(async () => (await globalThis.api.updater.mainBusy()).unsaved);
        await ask(true);
        expect(await told()).toBe(true);
        await ask.wrongly("much");
        expect(await told()).toBe(false);
      },
      // With an upload under way, quitting asks first and the page lives on. The question stays
      // open for `shown` and `answer`.
      onAsk: async (hear) => {
        const heard = await hear();
        await page.evaluate(async () => {
          globalThis.api.uploads.setActiveCount(1);
          await globalThis.api.app.quit();
        });
        await expect.poll(heard).toMatchObject([{ title: "Close Tolvo?" }]);
      },
      shown: async (ask) => expect([await ask(1), await ask.wrongly()]).toEqual([undefined, undefined]),
      // An answer without arguments changes nothing. With false the window stays open, and the
      // count goes back to 0, or `app.quit` would meet the same question again and never close the
      // page.
      answer: async (ask) => {
        await ask.wrongly();
        await ask(1, false);
        await page.evaluate(() => globalThis.api.uploads.setActiveCount(0));
      },
    },
    auth: {
      getSession: async (ask) => expect(await ask()).toMatchObject({ state: "unlocked" }),
      unlock: async (ask) => {
        // This machine has no protected store, so nothing is ever locked.
        expect(await ask({ gestureId: "click" })).toEqual({ ok: false, refused: "not-protected" });
      },
      noteActivity: async (ask) => expect(await ask()).toBeUndefined(),
      refresh: async (ask) => expect(await ask()).toMatchObject({ outcome: "ok" }),
      // Several events may arrive, and only the last one tells the present state.
      onSession: async (hear) => {
        const heard = await hear();
        await page.evaluate(() => globalThis.api.auth.refresh());
        await expect.poll(async () => (await heard()).at(-1)).toMatchObject({ state: "unlocked" });
      },
      // The three members that change the session are judged by `getSession` and not by what they
      // return. Signing in between them matters, as `forgetDevice` could otherwise not be told
      // from the sign-out before it.
      signOut: async (ask) => {
        await ask();
        expect(await page.evaluate(() => globalThis.api.auth.getSession())).toMatchObject({ state: "signed-out" });
      },
      signIn: async (ask) => {
        await ask();
        expect(await page.evaluate(() => globalThis.api.auth.getSession())).toMatchObject({ state: "unlocked" });
      },
      // Leaves the window signed out, so the cases of `app` must not need an account.
      forgetDevice: async (ask) => {
        await ask();
        expect(await page.evaluate(() => globalThis.api.auth.getSession())).toMatchObject({ state: "signed-out" });
      },
    },
    app: {
      // The first four members are plain values, not calls, and each case receives the value
      // itself.
      platform: (value) => expect(value).toBe("linux"),
      remoteSession: (value) => expect(value).toBe(false),
      osVersion: (value) => expect(value).toMatch(/\d/),
      // The test runs on the same machine as the application, so both must name the same
      // processor.
      arch: (value) => expect(value).toBe(process.arch),
      setZoomFactor: async (ask) => expect(await ask(1.25)).toBeUndefined(),
      // Reads back the factor that the case above has set.
      getZoomFactor: async (ask) => expect(await ask()).toBe(1.25),
      getVersion: async (ask) => expect(await ask()).toMatch(/^\d+\.\d+\.\d+$/),
      captureScreenshot: async (ask) => expect(await ask()).toMatch(/^iVBORw0KGgo/),
      quit: async (ask) => {
        // The wait begins before the call, since the page may close before a later wait could
        // notice it.
        const closed = page.waitForEvent("close");
        // The page may be gone before the answer arrives.
        await ask().catch(() => undefined);
        await closed;
      },
    },
  };
};

/** Lets the window bring outside files into a matter, by paste, by import of case folders, and by the system's dialog. */
import { stat } from "node:fs/promises";
import { dirname, join, resolve } from "node:path";
import { app, dialog } from "electron";
import { channels, innerChannels } from "../../../bridge/channels";
import { createConnections } from "../../../shared/limiter";
import { errorCode } from "../../../shared/reports";
import { MAX_HASH_BYTES, UPLOAD_CONNECTIONS } from "../../../shared/upload-rules";
import { uploadFile, uploadFileRange } from "../../files/allowed-transfers";
import type { TransferOptions } from "../../files/transfer-attempts";
import { handle, handleFrom, send } from "../../shell/channels";
import { reportCaught } from "../../shell/report";
import { hashFile } from "../file-hash";
import { resolveInRoot } from "../safe-paths";
import { clipboardPaths } from "./clipboard-paths";
import { readDisk } from "./disk-work";
import { createLastFolders, pickFiles } from "./native-pick";
import { createPickedFiles } from "./picked-files";
import { closePickerHost, withPickerHost } from "./picker-host";
import { createCaseImport } from "./read-chosen-case-folder";
import { readPasted } from "./read-pasted";
import { ChangedFileError, createSteadyUploads } from "./refuse-changed-upload";

/**
 * Further paths in one request get no hash and no error, so the window has to ask in rounds of
 * this size.
 */
const HASH_BATCH = 100;
/** Nobody sees a file move more often than this: telling of every piece would only keep the window busy. */
const PROGRESS_MS = 100;

export function registerClipboardFilesHandler(): void {
  handle(channels.clipboard.readFiles, async () => readPasted(await clipboardPaths()));
}

/**
 * All handlers here share one case import, so the root picked through chooseRoot decides what the
 * others may read. Until one is picked, scans give null, hashes come back empty and uploads are
 * refused.
 */
export function registerCaseImportHandlers(): void {
  const cases = createCaseImport(reportCaught);
  const steadily = createSteadyUploads();
  const { caseImport } = channels;

  handleFrom(caseImport.chooseRoot, async (window) => {
    const { canceled, filePaths } = await dialog.showOpenDialog(window, {
      title: "Pick the folder that holds your case folders",
      properties: ["openDirectory"],
    });
    const [root] = filePaths;
    // A cancelled dialog leaves the earlier choice in force.
    if (canceled || !root) return null;
    cases.chooseRoot(root);
    return root;
  });
  handle(caseImport.scanRoot, cases.scanRoot);
  handle(caseImport.scanFolder, cases.scanFolder);
  handle(caseImport.hashFiles, cases.hashFiles);
  handle(caseImport.uploadFile, async (path, relativePath, url, headers, part) => {
    // Checked again for each upload, which also keeps the choice alive while a long import runs.
    const folder = await cases.acceptFolder(path);
    if (!folder) return { ok: false, status: 0 };
    const file = resolveInRoot(folder, relativePath);
    const { start = 0, end, fileSize } = part ?? {};
    // The size of the file has to be given: without it, or with a fraction, the upload is refused.
    // A missing end passes as 0 here, because it stands for the whole file in the next line.
    if (![start, end ?? 0, fileSize].every(Number.isSafeInteger)) return { ok: false, status: 0 };
    if (end === undefined) return steadily(file, { start, fileSize }, () => uploadFile(url, headers, file));
    return steadily(file, { start, fileSize }, () => uploadFileRange(url, headers, file, start, end));
  });
}

/**
 * One list of picked files joins these handlers: pick fills it, and hashing and uploading look
 * their files up in it. A file therefore has to be picked before either.
 */
export function registerNativeIntakeHandlers(): void {
  const picked = createPickedFiles();
  const connections = createConnections(UPLOAD_CONNECTIONS);
  const steadily = createSteadyUploads();
  const lastFolders = createLastFolders(join(app.getPath("userData"), "intake-last-dir.json"), reportCaught);
  const { intake } = channels;

  handleFrom(intake.pick, async (window, kind, matter) => {
    const matterId = typeof matter === "string" ? matter : "";
    const isFolder = kind === "folder";
    const defaultPath = await lastFolders.find(matterId);
    const answer = await withPickerHost(window, (host) =>
      dialog.showOpenDialog(host, {
        title: isFolder ? "Choose a folder to add to this matter" : "Choose files to add to this matter",
        properties: isFolder ? ["openDirectory"] : ["openFile", "multiSelections"],
        ...(defaultPath && { defaultPath }),
      }),
    );
    const [first] = answer?.filePaths ?? [];
    if (!answer || answer.canceled || !first) return null;
    // A folder may hold very many files, so it is read through readDisk, which uses a thread where
    // there is one; single files are looked up here.
    const found = isFolder
      ? await readDisk(reportCaught, "listPicked", resolve(first))
      : await pickFiles(answer.filePaths);
    // Remembers the parent, also for a folder, so that the next dialog opens where its neighbours
    // can be seen.
    await lastFolders.remember(dirname(resolve(first)), matterId);
    // The size as found at picking is kept with the file, and intakePut later takes it as the size
    // the upload must have.
    for (const { absPath, size } of found.files) picked.add(absPath, matterId, size);
    return { ...found, dir: (await lastFolders.find(matterId)) ?? "" };
  });
  handle(intake.cancelPick, closePickerHost);
  handle(intake.rememberDir, (path, matterId) => lastFolders.rememberParentOf(path, matterId));

  handle(intake.hash, async (paths) => {
    const hashes: Record<string, string> = {};
    for (const path of Array.isArray(paths) ? paths.slice(0, HASH_BATCH) : []) {
      if (typeof path !== "string") continue;
      // The lookup among the picked files is inside the try too, so a path that fails there is
      // reported and the rest are still hashed.
      try {
        const file = picked.requirePicked(path);
        // A larger file gets no entry, so a missing hash does not mean that the file is
        // unreadable.
        if ((await stat(file)).size <= MAX_HASH_BYTES) hashes[path] = await hashFile(file);
      } catch (error) {
        reportCaught("intake-hash", errorCode(error));
      }
    }
    return hashes;
  });

  /** Uploads that wait for a connection, by their addresses. */
  const waiting = new Map<string, AbortController>();
  // Does nothing once the upload has begun or ended, because its entry is gone by then.
  handle(intake.withdraw, (url) => waiting.get(url)?.abort());
  handleFrom(innerChannels.intakePut, async (window, { absPath, url, headers, token, start, end, batch }) => {
    if (typeof absPath !== "string" || typeof url !== "string") return { ok: false, status: 0, etag: null };
    const file = picked.requirePickedFor(absPath, url);
    const fileSize = picked.sizeOf(file);
    const isRange = typeof start === "number" && typeof end === "number";
    // The end is part of the range: bytes 0 to 1023 make 1024.
    const total = isRange ? end - start + 1 : fileSize;
    let toldAt = performance.now();
    const onProgress = (sent: number) => {
      // The last piece is told however soon it follows, or the window would stay just short of the
      // end.
      if (sent < total && performance.now() - toldAt < PROGRESS_MS) return;
      toldAt = performance.now();
      send(window, innerChannels.intakeProgress, { token, sent });
    };
    const withdrawal = new AbortController();
    // Entered before the upload is queued, so that it can be withdrawn from the first moment of
    // its wait.
    waiting.set(url, withdrawal);
    const options: TransferOptions = {
      ...(typeof token === "string" && { onProgress }),
      signal: withdrawal.signal,
      connect: (begin) =>
        connections(typeof batch === "string" ? batch : url, () => {
          // What has begun is sent to its end.
          waiting.delete(url);
          return begin();
        }),
    };
    try {
      if (isRange) {
        // The await keeps a changed file within reach of the catch below, and keeps the finally
        // from running before the upload has ended.
        return await steadily(file, { start, fileSize }, () =>
          uploadFileRange(url, headers, file, start, end, options),
        );
      }
      const sent = await steadily(file, { start: 0, fileSize }, () => uploadFile(url, headers, file, options));
      // An upload of the whole file gives no etag here, so null is filled in and both kinds of
      // answer have the same shape.
      return { ...sent, etag: null };
    } catch (error) {
      // A file that changed since it was picked is an answer that the window can tell apart; other
      // errors are passed on.
      if (error instanceof ChangedFileError) return { ok: false, status: 0, etag: null, isChanged: true };
      throw error;
    } finally {
      // Covers uploads that were withdrawn or failed before they got a connection, whose entries
      // would otherwise stay.
      waiting.delete(url);
    }
  });
}

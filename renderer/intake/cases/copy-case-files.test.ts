import { getFunctionName } from "convex/server";
import { expect, test } from "vitest";
import type { Id } from "../../../backend/_generated/dataModel";
import { type BackendCalls, type CaseFiles, runInitialIngest } from "./copy-case-files";

test("a large file goes up in parts, the last one shorter", async () => {
  const sent: unknown[] = [];
  const call = async (reference: never, args: Record<string, unknown>) => {
    const name = getFunctionName(reference).split(":")[1];
    sent.push([name, args.parts ?? args.partNumber ?? args.filename ?? args.storageKey]);
    if (name === "listLite") return { page: [], isDone: true, continueCursor: "" };
    return { storageKey: "key", uploadId: "id", uploadUrl: "https://storage.example", requiredHeaders: {} };
  };
  const cases: CaseFiles = {
    scanFolder: async () => ({
      files: [{ relativePath: "Video/Crash.mp4", size: 25, mtimeMs: 0 }],
      unreadable: [],
      links: ["Old case.lnk"],
      truncated: false,
    }),
    hashFiles: async () => ({ "Video/Crash.mp4": "hash" }),
    uploadFile: async (...[, , , , part]) => {
      sent.push(part);
      return { ok: true, status: 200, etag: `etag ${part?.start}` };
    },
  };
  const outcome = await runInitialIngest({
    cases,
    client: { query: call, mutation: call, action: call } as unknown as BackendCalls,
    matterId: "matter" as Id<"projects">,
    folderPath: "/cases/Doe",
    parts: { thresholdBytes: 20, sizeBytes: 10 },
  });
  expect(outcome).toMatchObject({ uploaded: 1, skipped: 1, failed: 0 });
  expect(sent.slice(-9)).toEqual([
    ["startMultipartUpload", "Crash.mp4"],
    ["signUploadPart", 1],
    { start: 0, end: 9, fileSize: 25 },
    ["signUploadPart", 2],
    { start: 10, end: 19, fileSize: 25 },
    ["signUploadPart", 3],
    { start: 20, end: 24, fileSize: 25 },
    ["completeMultipartUpload", [0, 10, 20].map((start, at) => ({ partNumber: at + 1, etag: `etag ${start}` }))],
    ["create", "Crash.mp4"],
  ]);
});

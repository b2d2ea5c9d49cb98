/*
 * Plays a call recording through the local services, with a small HTTP server standing in for
 * speech recognition, and checks the transcript and the PDF made from it. One recording is
 * uploaded and settled, then its PDF is generated repeatedly between two confirmations of the
 * speaker's name. The order matters: each check depends on the paper and the versions that the
 * steps before it left behind.
 */
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { afterAll, expect, test } from "vitest";
import { api } from "../../backend/_generated/api";
import { newData, openMatter } from "./testing/uploads";

/** Plays the speech service: every piece says the same. */
const speech = createServer((request, response) => {
  // The body is not looked at but has to be drained, since "end" comes only after the body was
  // consumed and the answer is sent from there.
  request.resume();
  const segments = [
    { start: 0, end: 2, text: " This is Officer Marsh. Is this your van?" },
    { start: 2.4, end: 4, text: " Yes, it is." },
  ];
  request.on("end", () => response.end(JSON.stringify({ text: "", segments })));
}).listen(0);
afterAll(() => speech.close());

/** A second of silence, as every computer can write it. */
function silence(): Uint8Array<ArrayBuffer> {
  // One channel of one byte per sample makes 8000 serve as sample rate, byte rate and data length
  // alike. The RIFF size leaves out the first 8 bytes: 44 + 8000 - 8 = 36 + 8000.
  const rate = 8000;
  const file = new DataView(new ArrayBuffer(44 + rate));
  const words = (place: number, text: string) => {
    for (const [index, letter] of [...text].entries()) file.setUint8(place + index, letter.charCodeAt(0));
  };
  words(0, "RIFF");
  file.setUint32(4, 36 + rate, true);
  words(8, "WAVEfmt ");
  for (const [place, value] of [
    [16, 16],
    [24, rate],
    [28, rate],
    [40, rate],
  ] as const)
    file.setUint32(place, value, true);
  for (const [place, value] of [
    [20, 1],
    [22, 1],
    [32, 1],
    [34, 8],
  ] as const)
    file.setUint16(place, value, true);
  words(36, "data");
  // Samples of 8 bits are unsigned, so silence is the middle value 128 and not 0.
  return new Uint8Array(file.buffer).fill(128, 44);
}

test("a recording is written down, and its papers follow the speakers' names", async () => {
  process.env.TOLVO_SPEECH_URL = `http://localhost:${(speech.address() as AddressInfo).port}`;
  const { services, client, upload, settled, find, textOf } = await openMatter(newData());
  await upload("Call.wav", silence());
  const { _id: documentId, status } = await settled("Call.wav");
  expect(status).toBe("ready");
  expect(await textOf(documentId)).toEqual([
    "[00:00:00] This is Officer Marsh. Is this your van?\n[00:00:02] Yes, it is.",
  ]);

  const paper = await client.action(api.avArtifactsNode.generateTranscriptPdf, { documentId });
  expect(await client.action(api.avArtifactsNode.generateTranscriptPdf, { documentId })).toBe(paper);
  await client.mutation(api.avSpeakers.confirm, { documentId, names: [{ key: "spk_0", name: "Marsh", role: "" }] });
  expect(await client.action(api.avArtifactsNode.generateTranscriptPdf, { documentId })).toBe(paper);
  const versions = await client.query(api.documents.listVersions, { documentId: paper });
  // The confirmed name became version 2 of the same document, and the list starts with the newest.
  expect(versions.map(({ versionNumber }) => versionNumber)).toEqual([2, 1]);
  expect((await find("Call.wav")).transcriptPdfDocId).toBe(paper);

  // Somebody has put another text there, which the next names must not replace.
  const corrected = versions.at(-1);
  // The last entry is version 1. Restoring it adds a third version whose text is no longer the one
  // generated last.
  if (corrected) await client.mutation(api.documents.restoreVersion, { versionId: corrected._id });
  await client.mutation(api.avSpeakers.confirm, { documentId, names: [{ key: "spk_0", name: "Marsh, J.", role: "" }] });
  const anew = await client.action(api.avArtifactsNode.generateTranscriptPdf, { documentId });
  expect(anew).not.toBe(paper);
  // Two generated versions and the restored one: the second confirmation added nothing here and
  // its names went into the new document.
  expect(await client.query(api.documents.listVersions, { documentId: paper })).toHaveLength(3);
  expect(await client.action(api.avArtifactsNode.generateTranscriptPdf, { documentId })).toBe(anew);
  await services.stop();
});

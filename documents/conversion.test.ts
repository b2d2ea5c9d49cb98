/** PDF copies of office files, as an office program makes them for the window. */
import { execFileSync } from "node:child_process";
import { mkdtempSync, readFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { buffer } from "node:stream/consumers";
import { expect, test } from "vitest";
import { openObjects } from "../local/services/storage/objects";
import { convertFile } from "../local/services/texts/convert";

test("a Word file becomes a PDF, and nothing that it links to is asked for", async () => {
  const asked: string[] = [];
  const server = createServer(({ url = "" }, response) => {
    asked.push(url);
    response.end();
  });
  await new Promise<void>((done) => server.listen(0, "localhost", done));
  const picture = `http://localhost:${(server.address() as AddressInfo).port}/track.png`;
  const folder = mkdtempSync(join(tmpdir(), "tolvo-convert-"));
  const make = `
import io, zipfile, docx
from PIL import Image
image = io.BytesIO(); Image.new("RGB", (200, 100)).save(image, "PNG")
paper = docx.Document(); paper.add_paragraph("Terms of the lease"); paper.add_picture(image)
plain = io.BytesIO(); paper.save(plain)
with zipfile.ZipFile(plain) as source, zipfile.ZipFile("${folder}/linked.docx", "w") as target:
    for name in source.namelist():
        part = source.read(name).replace(b"r:embed=", b"r:link=")
        target.writestr(name, part.replace(b'Target="media/image1.png"', b'Target="${picture}" TargetMode="External"'))`;
  execFileSync("/usr/bin/python3", ["-c", make]);

  const objects = openObjects(join(folder, "objects"));
  await objects.put("a/linked.docx", [readFileSync(join(folder, "linked.docx"))], "");
  expect(await convertFile(objects, "a/linked.docx", "a/copy.pdf")).toEqual({ status: "ready" });
  const copy = await buffer(objects.read("a/copy.pdf"));
  expect(execFileSync("pdftotext", ["-", "-"], { input: copy, encoding: "utf8" })).toContain("Terms of the lease");
  expect(asked).toEqual([]);
  server.close();
});

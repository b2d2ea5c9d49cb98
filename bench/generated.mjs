/** A paper that is written here until the firm has it, against the wait that is set for it. */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { api } from "../backend/_generated/api.js";
import { openApplication } from "./lib/application.mjs";
import { compare, timed } from "./lib/compare.mjs";

/** A file must stand still for this long before anybody is told of it. */
const STEADY_MS = 500;

const { page, backend, matterId, stop } = await openApplication({ TOLVO_SCRIPTED: "1" });
try {
  await page.evaluate(`location.hash = "#/matters/${matterId}"`);
  await page.getByRole("button", { name: "New chat" }).waitFor();
  /** @type {{ generated: string }} */
  const { generated } = await page.evaluate(`api.workspace.resolve("${matterId}")`);

  let count = 0;
  const changeToRecord = async () => {
    const name = `Paper ${++count}.md`;
    return timed(async () => {
      writeFileSync(join(generated, name), `Paper ${count}`);
      for (;;) {
        const found = await backend.query(api.documents.listGenerated, { matterId });
        if (found.some(({ filename }) => filename === name)) return;
      }
    });
  };
  await changeToRecord();
  await compare("a written paper until the firm has it", changeToRecord, "the wait that is set", async () => STEADY_MS);
} finally {
  await stop();
}

import { existsSync } from "node:fs";
import { mkdir, mkdtemp, rename, rm } from "node:fs/promises";
import { dirname, join } from "node:path";
import { projectFolder } from "../../files";
import { outputOf } from "../programs/problems";
import { runScript } from "../programs/run-program";

const FOLDER = join(projectFolder, "out/office-fonts");
const WEB_FONTS = join(projectFolder, "node_modules/@fontsource");

let making: Promise<void> | undefined;

/** The settings with which an office program finds the typefaces of papers and workbooks. They are made once. */
export async function courtFonts(): Promise<{ XDG_DATA_HOME: string }> {
  if (!existsSync(FOLDER)) {
    making ??= make().finally(() => (making = undefined));
    await making;
  }
  return { XDG_DATA_HOME: FOLDER };
}

/** Elsewhere first: a run that is cut off must not leave a folder that looks finished. */
async function make(): Promise<void> {
  await mkdir(dirname(FOLDER), { recursive: true });
  const fresh = await mkdtemp(`${FOLDER}-`);
  try {
    outputOf(await runScript("conversion/court-fonts.py", [join(fresh, "fonts"), WEB_FONTS]));
    await rename(fresh, FOLDER);
  } catch (error) {
    await rm(fresh, { recursive: true, force: true });
    // Another process may have made them meanwhile.
    if (!existsSync(FOLDER)) throw error;
  }
}

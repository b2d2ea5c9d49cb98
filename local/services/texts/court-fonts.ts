import { existsSync } from "node:fs";
import { join } from "node:path";
import { projectFolder } from "../files";
import { outputOf } from "./problems";
import { runScript } from "./programs";

const FOLDER = join(projectFolder, "out/court-fonts");
const GELASIO = join(projectFolder, "node_modules/@fontsource/gelasio/files");

let made: Promise<void> | undefined;

/** The settings with which an office program finds the typefaces of court papers. They are made once. */
export async function courtFonts(): Promise<NodeJS.ProcessEnv> {
  if (!existsSync(FOLDER)) {
    made ??= runScript("court-fonts.py", [join(FOLDER, "fonts"), GELASIO]).then((outcome) => void outputOf(outcome));
    await made;
  }
  return { XDG_DATA_HOME: FOLDER };
}

/** The settings with which an office program starts, quickly and without loading what a file asks for. */
import { mkdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { pathToFileURL } from "node:url";

const SCRIPTING = "org.openoffice.Office.Common/Security/Scripting";
const NETWORK = "org.openoffice.Inet/Settings";
const PRODUCT = "org.openoffice.Setup/Product";
const PDF = "org.openoffice.Office.Common/Filter/PDF/Export";
/**
 * Nothing that a file from outside links to is loaded, and none of its macros runs. Old Word files load their pictures
 * all the same, so the way to the network leads to a port where nobody answers.
 */
const SETTINGS = `<?xml version="1.0" encoding="UTF-8"?>
<oor:items xmlns:oor="http://openoffice.org/2001/registry">
${[
  [SCRIPTING, "BlockUntrustedRefererLinks", true],
  [SCRIPTING, "DisableMacrosExecution", true],
  // Whoever starts a newer version than their last one has it test its drawing at first, for seconds.
  [PRODUCT, "ooSetupLastVersion", "99.9"],
  // A copy is also what a lawyer files as PDF/A.
  [PDF, "SelectPdfVersion", 2],
  [NETWORK, "ooInetProxyType", 2],
  [NETWORK, "ooInetNoProxy", ""],
  ...["HTTP", "HTTPS", "FTP"].flatMap((kind) => [
    [NETWORK, `ooInet${kind}ProxyName`, "127.0.0.1"],
    [NETWORK, `ooInet${kind}ProxyPort`, 9],
  ]),
]
  .map(
    ([path, name, value]) =>
      `<item oor:path="/${path}"><prop oor:name="${name}" oor:op="fuse"><value>${value}</value></prop></item>`,
  )
  .join("\n")}
</oor:items>`;

/** Gives the program's option that names them. */
export async function makeOfficeProfile(folder: string): Promise<string> {
  await mkdir(join(folder, "user"), { recursive: true });
  await writeFile(join(folder, "user", "registrymodifications.xcu"), SETTINGS);
  return `-env:UserInstallation=${pathToFileURL(folder)}`;
}

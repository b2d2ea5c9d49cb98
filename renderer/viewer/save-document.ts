/** The one way in which screens save a document from its signed address. The desktop process fetches and writes it. */
import type { WorkspacePlatform } from "../platform/platform";

/** The operating system refused the place; the sentence is for the user. */
export class SaveBlockedError extends Error {
  override name = "SaveBlockedError";
  constructor() {
    super(
      "Couldn't save there. The file may be open in another program, or the folder may not allow saving. Close the file or choose another folder, then try again.",
    );
  }
}

export async function saveDocumentBytes(
  platform: Pick<WorkspacePlatform, "saveFileAs">,
  url: string,
  filename: string,
): Promise<{ canceled: boolean }> {
  try {
    const saved = await platform.saveFileAs(url, filename);
    return { canceled: "canceled" in saved };
  } catch (error) {
    if (error instanceof Error && error.message.includes("SAVE_TARGET_BLOCKED")) throw new SaveBlockedError();
    throw error;
  }
}

/** The firm's own record of what was reviewed: a line for each review, in the matter's folder and nowhere else. */
import { TOLVO_DIR } from "../../../shared/workspace-paths";
import { writeFileInRoot } from "../../workspace/safe-paths";

export async function appendAudit(root: string, fileName: string, line: string): Promise<void> {
  await writeFileInRoot(root, `${TOLVO_DIR}/${fileName}`, `${line}\n`, { append: true });
}

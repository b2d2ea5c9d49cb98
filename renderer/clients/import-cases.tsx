import { intakePages } from "../intake/routes";
import { SecondaryButton } from "../kit";
import { usePlatform } from "../platform/platform";

const IMPORT_PAGE = "/import";
export const canImportCases = intakePages.some(({ path }) => path === IMPORT_PAGE);

/** The button “Import cases from a folder”, for a firm that comes with its caseload on a disk. */
export function ImportCasesButton() {
  const { navigate } = usePlatform();
  if (!canImportCases) return null;
  return <SecondaryButton onClick={() => navigate(IMPORT_PAGE)}>Import cases from a folder</SecondaryButton>;
}

import { QuietBoundary } from "../../kit";
import { UpdateCheckModal } from "./update-check-modal";
import { UpdateReadyModal } from "./update-ready-modal";
import { UpdateRequiredOverlay } from "./update-required-overlay";

/** The dialogs about updates. Mounted above the sign-in, because an update must be possible whoever is signed in. */
export const UpdateScreens = () => (
  <>
    <QuietBoundary section="update-check">
      <UpdateCheckModal />
    </QuietBoundary>
    <QuietBoundary section="update-ready">
      <UpdateReadyModal />
    </QuietBoundary>
    <QuietBoundary section="update-required">
      <UpdateRequiredOverlay />
    </QuietBoundary>
  </>
);

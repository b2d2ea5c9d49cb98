import { SectionErrorBoundary } from "../../kit";
import { UpdateCheckModal } from "./update-check-modal";
import { UpdateReadyModal } from "./update-ready-modal";
import { UpdateRequiredOverlay } from "./update-required-overlay";

/** Mounted above the sign-in, because an update must be possible whoever is signed in. */
export const UpdateScreens = () => (
  <>
    <SectionErrorBoundary quiet section="update-check">
      <UpdateCheckModal />
    </SectionErrorBoundary>
    <SectionErrorBoundary quiet section="update-ready">
      <UpdateReadyModal />
    </SectionErrorBoundary>
    <UpdateRequiredOverlay />
  </>
);

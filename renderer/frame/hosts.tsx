import type { ReactNode } from "react";
import { TurnHost } from "../chat/turn/turn-host";
import { WorkPlaceHost } from "../chat/turn/work-place-host";
import { UploadGuardBridge } from "../files/uploads/guard-bridge";
import { LocalMirrorReclaimSweep } from "../matter/sync/reclaim-sweep";
import { DesktopPlatformProvider } from "../platform/desktop-platform";
import { SupportOpenLog } from "../platform/support-open-log";
import { AskHost } from "./ask/ask-host";
import { CloseGuardHost } from "./close-guard-host";
import { FeedbackLauncher } from "./feedback-launcher";
import { LegalAcceptGate } from "./gates/legal-accept-gate";
import { BetaSync } from "./updates/beta-sync";
import { WhatsNewHost } from "./updates/whats-new";

/** What listens or may speak up wherever the user is. */
export const GlobalHosts = ({ children }: { children: ReactNode }) => (
  <>
    <LocalMirrorReclaimSweep />
    <BetaSync />
    <DesktopPlatformProvider>
      <LegalAcceptGate />
      <WhatsNewHost />
      <WorkPlaceHost />
      <TurnHost />
      <SupportOpenLog />
      <AskHost />
      <CloseGuardHost />
      <UploadGuardBridge />
      {children}
    </DesktopPlatformProvider>
    {/* In the corner, and so the last that Tab reaches. */}
    <FeedbackLauncher />
  </>
);

/*
 * Mounts the application's window-wide listeners and dialogs around the page content. Each is
 * wrapped in a QuietBoundary of its own, named for the section it reports under. The hosts in the
 * table and the children sit inside DesktopPlatformProvider and can use what it provides; the
 * mirror sweep, the beta sync and the feedback launcher sit outside it and must do without. The
 * children have no boundary here, so their errors pass further up.
 */
import type { ReactNode } from "react";
import { TurnHost } from "../chat/turn/turn-host";
import { WorkPlaceHost } from "../chat/turn/work-place-host";
import { LockedPdfHost } from "../files/locked-pdfs/locked-pdf-host";
import { UploadGuardBridge } from "../files/uploads/guard-bridge";
import { QuietBoundary } from "../kit";
import { LocalMirrorReclaimSweep } from "../matter/sync/daily-sweep";
import { FinishedPapersHost } from "../matter/sync/use-send-papers";
import { DesktopPlatformProvider } from "../platform/desktop-platform";
import { SupportOpenLog } from "../platform/support-open-log";
import { SignerDetailsHost } from "../settings/signer/signer-details-host";
import { VoiceConfirmHost } from "../voice/confirmation/voice-confirm-host";
import { HeaderAsk } from "../voice/panel/header-ask";
import { TalkToTolvoButton } from "../voice/panel/talk-buttons";
import { VoiceHost } from "../voice/voice-host";
import { AskHost } from "./ask/ask-host";
import { CloseGuardHost } from "./close-guard-host";
import { FeedbackLauncher } from "./feedback-launcher";
import { EndedAccess } from "./gates/ended-access";
import { LegalAcceptGate } from "./gates/legal-accept-gate";
import { BetaSync } from "./updates/beta-sync";
import { WhatsNewHost } from "./updates/whats-new-dialog";

/**
 * Each entry is rendered without props, so a host has to get everything from hooks and context.
 * The name is both the React key and the boundary's section: renaming one mounts its host anew and
 * changes the section it is reported under. The entries are mounted in the order written here.
 */
const HOSTS = {
  "legal-accept": LegalAcceptGate,
  "ended-access": EndedAccess,
  "whats-new": WhatsNewHost,
  "work-place": WorkPlaceHost,
  turns: TurnHost,
  "finished-papers": FinishedPapersHost,
  "support-open-log": SupportOpenLog,
  "signer-details": SignerDetailsHost,
  "locked-pdf": LockedPdfHost,
  ask: AskHost,
  "voice-confirm": VoiceConfirmHost,
  "voice-conversation": VoiceHost,
  "close-guard": CloseGuardHost,
  "upload-guard": UploadGuardBridge,
};

/**
 * Built once outside the component, so the provider receives the same object at every render.
 */
const HEADER = { HeaderAsk, TalkToTolvo: TalkToTolvoButton };

/** What listens or may speak up wherever the user is. One that fails takes neither the window nor another with it. */
export const GlobalHosts = ({ children }: { children: ReactNode }) => (
  <>
    <QuietBoundary section="mirror-reclaim">
      <LocalMirrorReclaimSweep />
    </QuietBoundary>
    <QuietBoundary section="beta-sync">
      <BetaSync />
    </QuietBoundary>
    <DesktopPlatformProvider header={HEADER}>
      {Object.entries(HOSTS).map(([name, Host]) => (
        <QuietBoundary key={name} section={name}>
          <Host />
        </QuietBoundary>
      ))}
      {children}
    </DesktopPlatformProvider>
    {/* In the corner, and so the last that Tab reaches. */}
    <QuietBoundary section="feedback">
      <FeedbackLauncher />
    </QuietBoundary>
  </>
);

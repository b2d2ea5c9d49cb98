/** The gallery's notices of the window itself: permission requests, new terms, news and updates. */
import { useState } from "react";
import { TermsModal } from "../frame/gates/legal-accept-gate";
import { PermissionModal } from "../frame/shell/permission-gate";
import { InstallingOverlay, RelaunchCard } from "../frame/updates/relaunch-card";
import { UpdateNotes } from "../frame/updates/update-notes";
import type { UpdateState } from "../frame/updates/use-update-state";
import { WhatsNewModal } from "../frame/updates/whats-new-dialog";
import { SecondaryButton } from "../kit";
import { Specimen } from "./specimen";
import { WholeWindowList } from "./whole-window";

/**
 * Shows the window's dialogs, overlays and sidebar notes from fixed data, without a server or a
 * real update. One state value in FramePieces says which overlay is open: the buttons set it, and
 * the overlay's own callbacks or a timer clear it. The update notes need no button, since each
 * entry of STATES is drawn side by side. QUIET is the base that those entries spread and then
 * change.
 */
const QUIET: UpdateState = {
  readyVersion: undefined,
  bannerVersion: "1.4.0",
  isInstalling: false,
  stalledVersion: undefined,
  failedVersion: undefined,
  stall: null,
  policy: { state: "ok", currentVersion: "1.3.0", action: "relaunch", downloadedVersion: null },
  // Resolves at once and does nothing, so a press on an install button in the gallery installs
  // nothing.
  install: async () => {},
};
/**
 * The JSON text of each entry is its React key, so no two may read the same; JSON leaves out
 * functions and undefined fields, and a difference there would not count. The last entry spreads
 * QUIET.policy as well, because a spread is shallow and currentVersion would otherwise be lost.
 * Date.UTC counts months from 0, so its 2 is March.
 */
const STATES: UpdateState[] = [
  { ...QUIET, readyVersion: "1.4.0" },
  { ...QUIET, readyVersion: "1.4.0", failedVersion: "1.4.0" },
  { ...QUIET, failedVersion: "1.4.0" },
  { ...QUIET, stalledVersion: "1.4.0" },
  { ...QUIET, stall: { reason: "download", currentVersion: "1.3.0", failures: 3 } },
  { ...QUIET, policy: { ...QUIET.policy, state: "soft", minVersion: "1.4.0", blockAt: Date.UTC(2027, 2, 5, 12) } },
];

const REQUEST = { requestId: "none", matterId: "none", reason: null, site: null };
/**
 * Each key is at once the button's label, the value put in shown and the way back to the request.
 * A key must therefore not be "terms", "news" or "installing", or two overlays would answer to it.
 * REQUEST is spread first so that a request can replace its null reason and site.
 */
const REQUESTS = {
  "Run a command": {
    ...REQUEST,
    tool: "run",
    input: { command: "python3", args: ["-c", "import shutil; shutil.rmtree('Old drafts')"] },
  },
  "Read a web page": {
    ...REQUEST,
    tool: "readWebPage",
    site: "court.example",
    reason: "The local rules may have changed.",
    input: { url: "https://court.example/rules" },
  },
};

const TERMS = [
  { id: "terms", version: "2027-02", path: "/terms", title: "Terms of Service" },
  { id: "data", version: "2027-02", path: "/data", title: "Data Processing Addendum" },
];

const NEWS = {
  version: "1.4.0",
  entries: [
    {
      id: "a",
      date: "2027-01-02",
      tag: "New",
      area: "Drafts",
      title: "Letters in your house style",
      body: "Tolvo learns from the letters you keep.",
    },
    { id: "b", date: "2027-01-02", tag: "Fixed", title: "Long names", body: "They no longer push the date away." },
  ],
};

export function FramePieces() {
  // Undefined means that nothing is open. A single value keeps two overlays from being open
  // together.
  const [shown, setShown] = useState<keyof typeof REQUESTS | "terms" | "news" | "installing">();
  const close = () => setShown(undefined);
  return (
    <>
      <WholeWindowList />
      <Specimen name="AgentPermissionGate" use="The assistant asks; silence means no.">
        {(Object.keys(REQUESTS) as (keyof typeof REQUESTS)[]).map((name) => (
          <SecondaryButton key={name} size="sm" onClick={() => setShown(name)}>
            {name}
          </SecondaryButton>
        ))}
      </Specimen>
      <Specimen name="LegalAcceptGate" use="New terms; without a period of grace there is no way around them.">
        <SecondaryButton size="sm" onClick={() => setShown("terms")}>
          New terms
        </SecondaryButton>
      </Specimen>
      <Specimen name="WhatsNewHost, InstallingOverlay" use="After an update, and during one.">
        <SecondaryButton size="sm" onClick={() => setShown("news")}>
          What’s new
        </SecondaryButton>
        <SecondaryButton
          size="sm"
          onClick={() => {
            setShown("installing");
            // InstallingOverlay is given no callback to close it, so this timer ends it after 3000
            // ms.
            setTimeout(close, 3000);
          }}
        >
          Installing, for 3 seconds
        </SecondaryButton>
      </Specimen>
      <Specimen name="UpdateNotes, RelaunchCard" use="At the foot of the sidebar.">
        {STATES.map((updates) => (
          <div key={JSON.stringify(updates)} className="grid w-56 gap-2 self-start">
            <UpdateNotes updates={updates} />
            <RelaunchCard updates={updates} isNarrow={false} />
          </div>
        ))}
      </Specimen>
      {shown && shown in REQUESTS && (
        <PermissionModal request={REQUESTS[shown as keyof typeof REQUESTS]} onSettle={close} />
      )}
      {shown === "terms" && (
        <TermsModal pending={TERMS} grace={{ until: "2027-03-05" }} onAccept={async () => close()} onLater={close} />
      )}
      {shown === "news" && <WhatsNewModal payload={NEWS} onClose={close} />}
      {shown === "installing" && <InstallingOverlay />}
    </>
  );
}

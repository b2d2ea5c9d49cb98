/** The small button in the window's corner through which users say what they think of the application. */
import { Bug, type LucideIcon, MessageSquareText, ThumbsDown, ThumbsUp, X } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import type { Id } from "../../../backend/_generated/dataModel";
import { errKind, reportCaught, SecondaryButton, useEscapeKey, useLatest } from "../../kit";
import { type FeedbackHost, FeedbackModal } from "./feedback-modal";
import { type FeedbackRequest, type FeedbackVariant, registerFeedbackOpener } from "./feedback-store";
import { TAB_PX, useFreeCorner } from "./free-corner";

/**
 * The kind "contact" has no entry here, so the menu never offers it; that form opens only when a
 * request through the registered opener names it.
 */
const OPTIONS: { variant: FeedbackVariant; label: string; Glyph: LucideIcon }[] = [
  { variant: "up", label: "Give praise", Glyph: ThumbsUp },
  { variant: "down", label: "Something's off", Glyph: ThumbsDown },
  { variant: "bug", label: "Report a bug", Glyph: Bug },
];

/** Until the menu has left the screen, which is about to be pictured. */
const MENU_GONE_MS = 120;

type FeedbackFabProps = { host: FeedbackHost; route: string; matterId?: Id<"projects"> };

/**
 * The menu and requests from elsewhere in the window both end in `pick`, which sets `opened`. The
 * form is on screen exactly while `opened` is set, and its `onClose` clears it again.
 */
export function FeedbackFab({ host, route, matterId }: FeedbackFabProps) {
  const [isMenuOpen, setIsMenuOpen] = useState(false);
  const [opened, setOpened] = useState<FeedbackRequest & { screenshot?: Blob; isAssisted: boolean }>();
  // The order matters: the menu closes first and the form opens last, so that neither of them is
  // in the picture. When no picture comes of it, `screenshot` is undefined and the form opens all
  // the same.
  const pick = async (request: FeedbackRequest, isAssisted = false) => {
    setIsMenuOpen(false);
    setOpened({ ...request, screenshot: await pictureWindow(host), isAssisted });
  };
  // The opener is registered once and reads `pick` through this, so a later request uses the host
  // of the latest render.
  const latestPick = useLatest(pick);
  useEffect(() => {
    // The promise of `pick` is handed back, so `openFeedbackForm` resolves only after the picture
    // has been taken and the form has been asked for.
    registerFeedbackOpener((request) => latestPick.current(request, true));
    return () => registerFeedbackOpener(undefined);
  }, [latestPick]);
  useEscapeKey(() => setIsMenuOpen(false), isMenuOpen);
  const button = useRef<HTMLButtonElement>(null);
  const [isHeld, setIsHeld] = useState(false);
  // While the button is pointed at, focused by keyboard or has its menu open, it is drawn whole
  // and `useFreeCorner` stops looking. Otherwise it could shrink or vanish under the pointer.
  const isWhole = isMenuOpen || isHeld;
  const room = useFreeCorner(button, isWhole);
  // `room` keeps its last finding meanwhile, and the style needs both values. A tab with
  // `tabRight` 15 is 12 pixels wide and 15 from the edge; pointed at, it becomes 36 wide and stays
  // 15 from the edge.
  const size = isWhole ? "whole" : room.size;
  const Glyph = isMenuOpen ? X : MessageSquareText;
  return (
    <>
      <button
        ref={button}
        type="button"
        aria-label="Share feedback"
        aria-expanded={isMenuOpen}
        data-tip="Share feedback or report a problem"
        onClick={() => setIsMenuOpen(!isMenuOpen)}
        onPointerEnter={() => setIsHeld(true)}
        onPointerLeave={() => setIsHeld(false)}
        onFocus={(event) => event.target.matches(":focus-visible") && setIsHeld(true)}
        onBlur={() => setIsHeld(false)}
        // Grown from a tab it keeps its right edge, so that it stays under the pointer.
        style={{ right: room.size === "whole" ? undefined : room.tabRight, width: size === "tab" ? TAB_PX : undefined }}
        className={`fixed right-4 bottom-4 print:hidden z-(--z-sticky) grid size-9 place-items-center overflow-clip rounded-control border border-line-strong bg-surface text-muted transition-[color,background-color,width,opacity] duration-(--fast) hover:border-action hover:bg-action hover:text-on-action ${
          size === "none" ? "pointer-events-none opacity-0" : size === "whole" ? "shadow-menu" : ""
        }`}
      >
        <Glyph aria-hidden="true" size={size === "tab" ? 8 : 17} strokeWidth={1.5} />
      </button>
      {isMenuOpen && (
        <>
          <button
            type="button"
            tabIndex={-1}
            aria-label="Close feedback menu"
            onClick={() => setIsMenuOpen(false)}
            className="fixed inset-0 z-(--z-menu) cursor-default"
          />
          <div className="fixed right-4 bottom-[60px] z-(--z-menu) flex animate-enter flex-col items-end gap-1.5">
            {OPTIONS.map(({ variant, label, Glyph: Option }) => (
              <SecondaryButton key={variant} size="sm" onClick={() => void pick({ variant })}>
                <Option aria-hidden="true" size={15} strokeWidth={1.5} className="opacity-70" />
                {label}
              </SecondaryButton>
            ))}
          </div>
        </>
      )}
      {opened && (
        <FeedbackModal
          // Another kind is another form; what was filled in belongs to the first.
          key={opened.variant}
          variant={opened.variant}
          host={host}
          route={route}
          matterId={matterId}
          screenshot={opened.screenshot}
          initialCategory={opened.category}
          initialDetails={opened.details}
          isAssisted={opened.isAssisted}
          onClose={() => setOpened(undefined)}
        />
      )}
    </>
  );
}

async function pictureWindow(host: FeedbackHost): Promise<Blob | undefined> {
  // Without `eagerCapture` nothing is taken in advance, and the form can still offer to take a
  // picture where the host has `capture`.
  if (!host.capture || !host.eagerCapture) return undefined;
  await new Promise((resolve) => setTimeout(resolve, MENU_GONE_MS));
  try {
    return await host.capture({});
  } catch (error) {
    console.warn("[feedback] screenshot capture failed:", error);
    // A failed picture is reported and goes no further, because it must not keep the form from
    // opening.
    reportCaught("feedback-capture", errKind(error));
    return undefined;
  }
}

/** What the window may learn of the application itself: its version, and a picture of its own contents. */
import { app, type BrowserWindow, screen } from "electron";
import { channels } from "../../bridge/channels";
import { effectiveAppVersion } from "../account/app-version";
import { handle, handleFrom } from "./channels";
import type { Area } from "./window-bounds";

const MAX_CAPTURE_WIDTH = 2000;

export function registerScreenshotHandlers(): void {
  handleFrom(channels.app.captureScreenshot, captureScreenshot);
  handle(channels.app.getVersion, () => effectiveAppVersion() ?? app.getVersion());
}

async function captureScreenshot(window: BrowserWindow): Promise<string> {
  const displays = screen.getAllDisplays().map(({ bounds }) => bounds);
  const picture = await window.webContents.capturePage(visibleRect(window.getContentBounds(), displays));
  const { width } = picture.getSize();
  const fitted = width > MAX_CAPTURE_WIDTH ? picture.resize({ width: MAX_CAPTURE_WIDTH }) : picture;
  return fitted.toPNG().toString("base64");
}

/** The part of the window that the displays show, from its own corner; nothing when that is all or none of it. */
function visibleRect(content: Area, displays: Area[]): Area | undefined {
  const left = Math.max(content.x, Math.min(...displays.map(({ x }) => x)));
  const top = Math.max(content.y, Math.min(...displays.map(({ y }) => y)));
  const right = Math.min(content.x + content.width, Math.max(...displays.map(({ x, width }) => x + width)));
  const bottom = Math.min(content.y + content.height, Math.max(...displays.map(({ y, height }) => y + height)));
  const width = right - left;
  const height = bottom - top;
  if (width <= 0 || height <= 0 || (width === content.width && height === content.height)) return undefined;
  return { x: left - content.x, y: top - content.y, width, height };
}

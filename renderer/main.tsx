/** Where the window's page begins. */
import { StrictMode } from "react";
import { createRoot } from "react-dom/client";
import { App } from "./frame/app";
import { startWindow } from "./frame/start";
import { lazyPart } from "./platform/pages";
import "./kit/theme.css";

declare const __DEVELOPMENT_BUILD__: boolean;

// Written out here, so that the bundler sees the branch and leaves the page out of a packaged build.
const Gallery = __DEVELOPMENT_BUILD__ ? lazyPart(() => import("./gallery"), "default") : undefined;

startWindow();

const root = document.getElementById("root");
if (!root) throw new Error("The page has no place for the application.");
createRoot(root).render(
  <StrictMode>
    <App Gallery={Gallery} />
  </StrictMode>,
);

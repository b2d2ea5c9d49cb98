import { Component, type ErrorInfo, type ReactNode } from "react";
import { PrimaryButton } from "../kit";
import { BrandLogo } from "./brand";
import { reportError } from "./session/report";

/** Takes the place of the whole window when a failure got past every section's own boundary. */
export class ErrorBoundary extends Component<{ children: ReactNode }, { hasFailed: boolean }> {
  override state = { hasFailed: false };

  static getDerivedStateFromError() {
    return { hasFailed: true };
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo) {
    console.error("App error:", error, componentStack);
    reportError("app-root", error, undefined, { message: true });
  }

  override render() {
    if (!this.state.hasFailed) return this.props.children;
    return (
      <main className="grid h-dvh place-content-center justify-items-center gap-4 bg-canvas p-6 text-center">
        <BrandLogo theme="light" className="mb-2" />
        <h1 className="text-title font-semibold">This window needs a reload</h1>
        <p className="max-w-[44ch] text-soft">
          Your work is safe. Everything is saved in the matter, not in this window.
        </p>
        <PrimaryButton onClick={() => window.location.reload()}>Reload</PrimaryButton>
      </main>
    );
  }
}

/** What the user sees when the whole window has failed, or one screen of it. */
import { Component, type ErrorInfo, type ReactNode } from "react";
import { useLocation } from "react-router";
import { PrimaryButton, SectionErrorBoundary } from "../kit";
import { BrandLogo } from "../platform/brand";
import { captureException } from "./crash-reports";

type Props = { children: ReactNode };
/** The reference names the crash report to whoever helps. */
type State = { hasFailed: boolean; reference?: string };

/** Takes the place of the whole window when a failure got past every section's own boundary. */
export class ErrorBoundary extends Component<Props, State> {
  override state: State = { hasFailed: false };

  static getDerivedStateFromError() {
    return { hasFailed: true };
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo) {
    console.error("App error:", error, componentStack);
    captureException(error).then(
      (id) => this.setState({ reference: id?.slice(0, 8).toUpperCase() }),
      (failure) => console.warn("[crash] not reported:", failure),
    );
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
        {this.state.reference && <p className="font-mono text-small text-muted">Reference {this.state.reference}</p>}
      </main>
    );
  }
}

/** When a screen fails, the way to every other one stays: a reload would only open the failed one again. */
export const ScreenBoundary = ({ children }: { children: ReactNode }) => (
  <SectionErrorBoundary key={useLocation().pathname} section="screen" className="m-6 flex-1 self-start">
    {children}
  </SectionErrorBoundary>
);

import { Component, type ReactNode } from "react";
import { LinkButton } from "./buttons";
import { errName } from "./errors";
import { Notice } from "./page";
import { reportCaught } from "./report";

type Props = {
  section: string;
  quiet?: boolean;
  /** Places the notice that stands where the section failed. */
  className?: string;
  fallback?: ReactNode;
  children?: ReactNode;
};

/** Keeps a failure inside one part of the page; a quiet one then shows nothing, or what stands in for it. */
export class SectionErrorBoundary extends Component<Props, { hasFailed: boolean }> {
  override state = { hasFailed: false };

  static getDerivedStateFromError() {
    return { hasFailed: true };
  }

  override componentDidCatch(error: unknown) {
    reportCaught("section-boundary", errName(error), { section: this.props.section });
  }

  override render() {
    if (!this.state.hasFailed) return this.props.children;
    if (this.props.quiet) return this.props.fallback;
    return (
      <Notice
        tone="bad"
        className={this.props.className}
        title="This section couldn’t load."
        action={<LinkButton onClick={() => this.setState({ hasFailed: false })}>Try again</LinkButton>}
      >
        The rest of the page is fine — your work is safe.
      </Notice>
    );
  }
}

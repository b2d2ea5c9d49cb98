/** Keeps a failure inside one part of the page; a quiet one then shows nothing, or what stands in for it. */
import { Component, type ReactNode } from "react";
import { LinkButton } from "./buttons";
import { errName } from "./errors";
import { Notice } from "./page";
import { reportCaught } from "./report";

type Props = {
  section: string;
  quiet?: boolean;
  /** For what nobody could open again: it is tried anew by itself, after longer and longer pauses. */
  returns?: boolean;
  /** Places the notice that stands where the section failed. */
  className?: string;
  fallback?: ReactNode;
  children?: ReactNode;
};

const FIRST_RETURN_MS = 5000;

export class SectionErrorBoundary extends Component<Props, { hasFailed: boolean }> {
  override state = { hasFailed: false };

  static getDerivedStateFromError() {
    return { hasFailed: true };
  }

  failures = 0;
  timer: ReturnType<typeof setTimeout> | undefined;

  override componentDidCatch(error: unknown) {
    reportCaught("section-boundary", errName(error), { section: this.props.section });
    if (!this.props.returns) return;
    clearTimeout(this.timer);
    this.timer = setTimeout(
      () => this.setState({ hasFailed: false }),
      FIRST_RETURN_MS * 2 ** Math.min(this.failures, 6),
    );
    this.failures += 1;
  }

  override componentWillUnmount() {
    clearTimeout(this.timer);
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

/** For what is always there, such as a host, a badge or the sidebar: its failure shows nothing and takes nothing along. */
export const QuietBoundary = (props: Pick<Props, "section" | "fallback" | "children">) => (
  <SectionErrorBoundary quiet returns {...props} />
);

import type { ReactNode } from "react";

/** Shows to others, switched off, what only admins of the matter may change. Until the right is known it is live. */
export function AdminGate(props: { on: boolean; loaded: boolean; hint?: string; children: ReactNode }) {
  const { hint = "Only matter admins can change these settings" } = props;
  if (props.on || !props.loaded) return props.children;
  return (
    <div>
      <fieldset disabled data-tip={hint} className="min-w-0 opacity-75">
        {props.children}
      </fieldset>
      <p className="mt-2 text-small text-muted">{hint}.</p>
    </div>
  );
}

/** The small squares with letters that stand for a client, or for the attorney who leads. */
import { initials } from "../kit";

/** A client's letters, dark for organisations. */
export const ClientSquare = (props: { name: string; isOrganization: boolean; className?: string }) => (
  <span
    aria-hidden="true"
    className={`grid flex-none place-items-center rounded-control font-semibold ${
      props.isOrganization ? "bg-action text-accent-line" : "bg-action-soft text-action"
    } ${props.className ?? "size-8 text-small"}`}
  >
    {initials(props.name)}
  </span>
);

/** The attorney who leads a matter or looks after a client, in the width of two letters. */
export const LeadSquare = ({ initials, name }: { initials: string; name?: string }) => (
  <span
    data-tip={name}
    className="relative z-1 grid size-6 place-items-center rounded-control bg-action text-[10px] font-semibold text-on-action"
  >
    {initials}
  </span>
);

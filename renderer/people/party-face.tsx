import { Avatar } from "../platform/avatar";
import { isOrganization } from "./party-roles";

/** The initials of a party: gold on navy for an organisation. */
export const PartyFace = (props: { name: string; entityType?: string; size?: "sm" | "md" | "lg" }) => (
  <Avatar
    name={props.name}
    size={props.size}
    className={isOrganization(props.entityType) ? "bg-action! text-accent-line!" : ""}
  />
);

import type { ReactNode } from "react";
import { ListRow, RowName } from "../kit";
import { Avatar } from "./avatar";

/** Somebody in a list: their face, their name with what they are, and their role at the right. */
export const PersonRow = (props: {
  name: string;
  picture?: string;
  pictureKey?: string;
  isOrganization?: boolean;
  /** Beside the name: "Driver", "you". */
  about?: ReactNode;
  /** Under the name. */
  facts?: ReactNode;
  onOpen?: () => void;
  /** Of a row that unfolds something below it. */
  isOpen?: boolean;
  /** The one the list is about, such as the client of a matter. */
  isMain?: boolean;
  /** `RowActions`, then the role as a `Stamp` or a `Select`. */
  children?: ReactNode;
}) => (
  <ListRow lines={props.facts || props.isMain ? 2 : 1} className={`flex ${props.isMain ? "min-h-17!" : ""}`}>
    <Avatar
      name={props.name}
      picture={props.picture}
      pictureKey={props.pictureKey}
      size={props.facts || props.isMain ? "md" : "sm"}
      className={props.isOrganization ? "bg-action! text-accent-line!" : ""}
    />
    <RowName
      name={props.name}
      onOpen={props.onOpen}
      isOpen={props.isOpen}
      // The name gives way by not even a hair, which would already cost it three letters.
      marks={props.about && <span className="min-w-0 shrink-[9999] truncate text-ui text-muted">{props.about}</span>}
      facts={props.facts}
      className={props.isMain ? "text-head" : ""}
    />
    {props.children}
  </ListRow>
);

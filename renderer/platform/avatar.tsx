/*
 * Draws a person as a picture or as initials, in a box of the same size either way. The address
 * comes from the hook once it is ready; until then, and after the image has failed to load it, the
 * initials take its place.
 */
import { useState } from "react";
import { initials as initialsOf } from "../kit/format";
import { useUserAvatarUrl } from "./avatar-url";

const SIZES = {
  xs: "size-6 text-[10px] font-medium",
  sm: "size-7 text-[11px] font-semibold",
  md: "size-9 text-[12px] font-semibold",
  lg: "size-12 text-[16px] font-semibold",
  xl: "size-16 text-[20px] font-semibold",
} as const;

/** A person's picture, or their initials while there is none. */
export function Avatar(props: {
  name: string;
  picture?: string;
  pictureKey?: string;
  /** Where they follow a rule of their own. */
  initials?: string;
  size?: keyof typeof SIZES;
  className?: string;
}) {
  const address = useUserAvatarUrl(props.picture, props.pictureKey);
  const [failed, setFailed] = useState<string>();
  const look = `flex-none rounded-control ${SIZES[props.size ?? "sm"]} ${props.className ?? ""}`;
  // The failure is remembered by its address, not as a flag, so a new picture gets its own try
  // without a reset.
  if (address && address !== failed) {
    return <img src={address} alt="" onError={() => setFailed(address)} className={`object-cover ${look}`} />;
  }
  return (
    <span aria-hidden="true" className={`inline-grid place-items-center bg-action-line text-action ${look}`}>
      {props.initials ?? initialsOf(props.name)}
    </span>
  );
}

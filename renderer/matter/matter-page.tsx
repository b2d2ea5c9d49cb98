import type { ComponentProps } from "react";
import { Page } from "../kit";

/** A page of the matter, under its tabs. */
export const MatterPage = (props: ComponentProps<typeof Page>) => (
  <div className="@container pt-5">
    <Page width="wide" {...props} />
  </div>
);

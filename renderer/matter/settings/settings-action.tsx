/** A line of the matter's settings that does something at the press of its button, and says what came of it. */
import type { ComponentProps, ReactNode } from "react";
import { SecondaryButton } from "../../kit";

/** The one step of a row; all of them are as wide as the widest. */
export const ActionButton = (props: Omit<ComponentProps<typeof SecondaryButton>, "className">) => (
  <SecondaryButton {...props} className="w-44" />
);

/** What can be done at the left, its button at the right, and below what came of it. */
export const SettingsAction = (props: {
  title?: string;
  about: ReactNode;
  action: ReactNode;
  done?: string;
  error?: string;
}) => (
  <div className="flex flex-wrap items-center gap-x-6 gap-y-3 px-5 py-4">
    <div className="min-w-0 flex-[1_1_16rem] text-ui text-soft">
      {props.title && <h3 className="text-body font-semibold text-ink">{props.title}</h3>}
      {props.about}
    </div>
    {props.action}
    {props.done && (
      <p role="status" className="basis-full text-right text-ui wrap-anywhere text-success">
        {props.done}
      </p>
    )}
    {props.error && (
      <p role="alert" className="basis-full text-right text-ui wrap-anywhere text-danger">
        {props.error}
      </p>
    )}
  </div>
);

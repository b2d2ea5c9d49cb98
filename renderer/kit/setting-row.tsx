import type { ReactNode } from "react";

/** A setting on a `Paper`, its control at the right. The control is named by the heading's `id`. */
export const SettingRow = (props: {
  id: string;
  title: ReactNode;
  icon?: ReactNode;
  about?: ReactNode;
  control: ReactNode;
  /** Below both, across the row. */
  footer?: ReactNode;
  /** The control stands beside the title, not beside the middle of a long text. */
  top?: boolean;
}) => (
  <div className="grid gap-3 border-t border-line p-4">
    <div className={`flex flex-wrap justify-between gap-x-6 gap-y-2 ${props.top ? "items-start" : "items-center"}`}>
      <div className="max-w-[35rem] min-w-0 flex-[1_1_20rem]">
        <h3 id={props.id} className="flex items-center gap-2 font-medium">
          {props.icon}
          {props.title}
        </h3>
        {props.about && <p className="text-ui text-pretty text-muted">{props.about}</p>}
      </div>
      <div className="flex flex-none flex-wrap items-center gap-3">{props.control}</div>
    </div>
    {props.footer}
  </div>
);

import type { ReactNode } from "react";
import { Paper, Subject } from "../kit";

/** A subject that is one readout or setting: its words, and what can be done about it. */
export const OneSetting = (props: { title: string; about?: string; action?: ReactNode; children: ReactNode }) => (
  <Subject title={props.title} about={props.about}>
    <Paper>
      <div className="flex flex-wrap items-center justify-between gap-x-6 gap-y-3 p-4">
        <div className="max-w-[40rem] min-w-0 flex-[1_1_18rem] text-pretty text-soft">{props.children}</div>
        {props.action}
      </div>
    </Paper>
  </Subject>
);

/** The address under which a matter opens. */
import { type AreaPage, lazyPart } from "../platform/pages";

export const matterPages: readonly AreaPage[] = [
  {
    path: "/matters/:matterId",
    Page: lazyPart(() => import("./matter-screen"), "MatterWorkspaceScreen"),
    ownsWindow: true,
  },
];

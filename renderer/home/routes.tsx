import type { AreaPage } from "../platform/pages";

export const homePages: readonly AreaPage[] = [];

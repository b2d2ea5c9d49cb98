import type { AreaPage } from "../platform/pages";

export const firmPages: readonly AreaPage[] = [];

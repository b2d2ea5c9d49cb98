import type { AreaPage } from "../platform/pages";

export const settingsPages: readonly AreaPage[] = [];

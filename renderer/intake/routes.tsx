import type { AreaPage } from "../platform/pages";

export const intakePages: readonly AreaPage[] = [];

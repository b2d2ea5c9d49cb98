import type { ErrorReportOptions } from "../../shared/error-detail";
import type { ReportCaught } from "../../shared/reports";

/** How the parts of the account tell the makers of a failure that they dealt with. */
export type Reporter = {
  caught: ReportCaught;
  error: (area: string, error: unknown, ids?: Record<string, string>, options?: ErrorReportOptions) => void;
};

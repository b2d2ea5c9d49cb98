export { type ReportIds, reportCaught, reportError } from "../frame/session/report";

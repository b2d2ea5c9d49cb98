/**
 * The shape of a log with two levels, each taking one finished line.
 */
export type UpdaterLog = { info: (line: string) => void; warn: (line: string) => void };

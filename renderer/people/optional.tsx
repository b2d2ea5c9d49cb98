/** After the label of a field that may stay empty. */
export const OPTIONAL = <span className="font-normal text-muted"> · optional</span>;

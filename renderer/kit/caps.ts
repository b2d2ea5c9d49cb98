/** The look of small capitals: names of columns, groups and facts. A status is a `Stamp`. */
export const CAPS = "font-mono text-stamp font-medium tracking-[0.04em] text-muted uppercase";

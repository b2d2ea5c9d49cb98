/** Of so many cases of a paper the opinions are read. */
export const MAX_CASES_READ = 30;

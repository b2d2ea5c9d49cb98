/** How many of a paper's cited cases have their opinions read, to check that they support what the paper says. */
export const MAX_CASES_READ = 30;

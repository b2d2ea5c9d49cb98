/** Stands below the text of a file that is too long to be shown to its end. */
export const RestNotShown = () => (
  <p className="mt-6 text-ui text-muted">The rest of this long file is not shown. Download it to read on.</p>
);

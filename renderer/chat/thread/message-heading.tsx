/** Lets a listener step from message to message. It is no part of a selection that is copied. */
export const MessageHeading = ({ children }: { children: string }) => (
  <h2 className="sr-only select-none">{children}</h2>
);

/** An unseen heading by which users of a screen reader step from message to message. It is never copied along. */
export const MessageHeading = ({ children }: { children: string }) => (
  <h2 className="sr-only select-none">{children}</h2>
);

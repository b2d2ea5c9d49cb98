/** What a chat is called, also before anybody has named it. */
export const chatName = ({ title }: { title?: string }): string => title || "Untitled chat";

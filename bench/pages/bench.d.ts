declare var bench: {
  stream: (options: { seconds: number; pieceMs?: number }) => Promise<number[]>;
  keyTimes: number[];
};

declare var paper: {
  open: (content: object, page?: object) => Promise<void>;
  /** As the pagination last told. */
  pages: number;
  /** How each page but the first begins. */
  firstWords: () => string[];
  /** Milliseconds until the page breaks rest again. */
  insertPage: (text: string) => Promise<number>;
  keyTimes: number[];
  editor?: import("@tiptap/core").Editor;
};

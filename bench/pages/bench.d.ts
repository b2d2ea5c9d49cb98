declare var bench: {
  stream: (options: { seconds: number; pieceMs?: number }) => Promise<number[]>;
  keyTimes: number[];
};

declare var paper: {
  open: (content: object, page?: object) => Promise<void>;
  /** As the pagination last told. */
  pages: number;
  /** How each page but the first begins. */
  firstWords: () => Promise<string[]>;
  /** Milliseconds until the page breaks rest again. */
  insertPage: (text: string) => Promise<number>;
  keyTimes: number[];
  editor?: import("@tiptap/core").Editor;
};

declare var viewer: {
  /** Milliseconds until something of the file can be read; `bare` is the library alone. */
  openPdf: (file: string, bare?: boolean) => Promise<number>;
  openWord: (file: string, bare?: boolean) => Promise<number>;
  /** Scrolls the open PDF to its end and answers the length of each frame, and the megabytes of its pictures. */
  scroll: () => Promise<{ frames: number[]; megabytes: number }>;
};

declare var bench: {
  stream: (options: { seconds: number; pieceMs?: number }) => Promise<number[]>;
  keyTimes: number[];
};

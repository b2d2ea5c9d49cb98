/** "1 file", "2 files", "1,200 files"; `many` where the word takes more than an "s". */
export const counted = (count: number, one: string, many = `${one}s`): string =>
  `${count.toLocaleString("en-US")} ${count === 1 ? one : many}`;

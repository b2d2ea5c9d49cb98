/** Long texts and scripts lie in files of their own; the build puts them into the program. */
declare module "*?raw" {
  const text: string;
  export default text;
}

/** Lets only one running copy work in a data folder. */
import Database from "libsql";

/** Keeps a folder for this process, and gives back how to let go of it. The lock ends with the process. */
export function lock(file: string): () => void {
  const database = new Database(file);
  try {
    database.exec("BEGIN EXCLUSIVE");
  } catch (error) {
    database.close();
    throw new Error(`Another running copy keeps its records here: ${file}`, { cause: error });
  }
  return () => {
    // Closing alone frees the file only once the garbage collector has been there.
    database.exec("ROLLBACK");
    database.close();
  };
}

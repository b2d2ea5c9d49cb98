/** Repeats a call that does a long piece of work in steps, until it says that nothing is left. */
export async function untilDone(step: () => Promise<{ isDone: boolean }>): Promise<void> {
  while (!(await step()).isDone);
}

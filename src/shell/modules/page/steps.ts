/** Runs one step of the start or of a page, now or later: one that fails is logged with its name and takes no other down. */
export async function runStep(name: string, run: () => unknown): Promise<void> {
  try {
    await run();
  } catch (error) {
    console.error(`[App] ${name} 失败:`, error);
  }
}

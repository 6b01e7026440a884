import { startApp } from '../../e2e/harness/app';

/** A user folder with the data of the stress-test script: 1000 diaries and transactions, 500 tasks, 200 notes. */
export async function stressFolder(): Promise<string> {
  const { page, userData, quit } = await startApp();
  await page.addScriptTag({ url: 'stress-test.js' });
  await page.evaluate('stressAll()');
  await quit();
  return userData;
}

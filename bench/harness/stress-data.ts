import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { startApp } from '../../e2e/harness/app';
import { agentHistory } from './agent-history';

const CONVERSATIONS = 100;

/**
 * A user folder with the data of the stress-test script, 1000 diaries and transactions, 500 tasks, 200 notes, and with
 * 100 long conversations of the Agent.
 */
export async function stressFolder(): Promise<string> {
  const { page, userData, quit } = await startApp();
  await page.addScriptTag({ url: 'stress-test.js' });
  await page.evaluate('stressAll()');
  await quit();
  const history = JSON.stringify(agentHistory());
  for (let at = 0; at < CONVERSATIONS; at++)
    writeFileSync(join(userData, `data/agentChatHistory_session_${at}.json`), history);
  return userData;
}

import type { Page } from 'playwright-core';

/** Writes to Lorwen, as the user does. */
export async function send(page: Page, ...texts: string[]): Promise<void> {
  for (const text of texts) {
    await page.fill('#ai-input', text);
    await page.press('#ai-input', 'Enter');
  }
}

export const sees = (page: Page, text: string): Promise<unknown> =>
  page.waitForSelector(`#ai-messages >> text=${text}`);

/** Waits until no reply is on its way. */
export const idle = (page: Page): Promise<unknown> => page.waitForSelector('#ai-send-btn:text-is("发送")');

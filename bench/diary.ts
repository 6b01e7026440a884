// Long diaries: what is four times as long takes little more than four times as long.
import { startApp } from '../e2e/harness/app';
import { byTurns, reportComparison } from './harness/report';

const ROUNDS = 5;
const LINES = 500;

const app = await startApp({ freeze: false });
const { page } = app;
await app.go('memo', 'diary');
await page.click('#diary-new-btn');

/** Pastes lines into the empty editor and gives the milliseconds until they are there. */
const paste = (count: number): Promise<number> =>
  page.evaluate((lines) => {
    document.getElementById('diary-text')!.replaceChildren();
    const clipboardData = new DataTransfer();
    clipboardData.setData('text/plain', '下了一整天的雨。\r\n'.repeat(lines));
    const start = performance.now();
    document.activeElement!.dispatchEvent(new ClipboardEvent('paste', { clipboardData, cancelable: true }));
    return performance.now() - start;
  }, count);

const pasting = await byTurns(
  ROUNDS,
  () => paste(4 * LINES),
  () => paste(LINES),
);
reportComparison({ name: '日记粘贴四倍长的文字', ...pasting, unit: 'ms', goal: 6 });

/** Exports a diary of so many lines and gives the milliseconds until its PDF is there. */
async function print(count: number): Promise<number> {
  const diary = { id: 'diary_1_1', date: '2025-06-03', timestamp: 1, content: '下了一整天的雨。\n'.repeat(count) };
  await page.evaluate((shown) => window.showDiaryPreview?.(shown), diary);
  const start = performance.now();
  await page.click('#diary-preview-pdf');
  await page.waitForSelector('#diary-preview-pdf:not(.busy)');
  return performance.now() - start;
}

const printing = await byTurns(
  ROUNDS,
  () => print(4 * LINES),
  () => print(LINES),
);
reportComparison({ name: '导出四倍长的日记', ...printing, unit: 'ms', goal: 6 });
await app.remove();

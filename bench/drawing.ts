// What drawing costs while the user does next to nothing: a letter typed into a dialog, and the moving music icon.
// Counted is the processor time of the whole browser.
import { startApp } from '../e2e/harness/app';
import { HOUR_MS, tsToLocalDate } from '../src/base/data/shared/dates';
import { byTurns, reportComparison } from './harness/report';

const ROUNDS = 3;
const LETTERS = 30;
const SETTLED_MS = 1500;
const WATCHED_MS = 3000;

const now = Date.now();

/**
 * One diary every 20 hours, so 300 of them reach back 250 days and some days have two.
 */
const diaries = Array.from({ length: 300 }, (_, index) => {
  const timestamp = now - index * 20 * HOUR_MS;
  const content = '今天也过得很好。'.repeat(20);
  return { id: `diary_${timestamp}_1`, date: tsToLocalDate(timestamp), content, timestamp };
});
const app = await startApp({ data: { diaries }, size: { width: 1400, height: 900 } });
const { page } = app;
/**
 * Only a session with the browser itself can ask for the times of all its processes; one with the
 * page can't.
 */
const browser = await page.context().browser()!.newBrowserCDPSession();

/** Milliseconds of processor time that passed meanwhile. */
async function costOf(act: () => Promise<unknown>): Promise<number> {
  const used = async (): Promise<number> => {
    const { processInfo } = await browser.send('SystemInfo.getProcessInfo');
    // `cpuTime` is in seconds and counts from the start of each process, so only the difference
    // between two sums says anything.
    return processInfo.reduce((sum, { cpuTime }) => sum + cpuTime * 1000, 0);
  };
  const before = await used();
  await act();
  return (await used()) - before;
}

/**
 * The pauses let each letter be drawn by itself. Waiting costs no processor time, but whatever
 * else moves meanwhile is counted.
 */
async function typeLetters(): Promise<void> {
  for (let letter = 0; letter < LETTERS; letter++) {
    await page.keyboard.type('a');
    await page.waitForTimeout(50);
  }
}

async function onPage(): Promise<number> {
  await page.focus('#diary-search');
  // Lets the work that focusing causes die down before the count begins.
  await page.waitForTimeout(SETTLED_MS);
  const cost = await costOf(typeLetters);
  // Empties the field after the count, so that each round starts from the same page.
  await page.fill('#diary-search', '');
  return cost / LETTERS;
}

async function inDialog(): Promise<number> {
  // `void` drops the result of `showPrompt`; if it were a promise, `evaluate` would wait for it,
  // with nobody there to answer the dialog.
  await page.evaluate(() => void window.showPrompt?.('名字'));
  await page.waitForTimeout(SETTLED_MS);
  const cost = await costOf(typeLetters);
  // Closes the dialog, so that the next round on the page can type into the search field.
  await page.keyboard.press('Escape');
  return cost / LETTERS;
}

await page.evaluate(() => window.Router?.navigateTo('memo', 'diary'));
// Music and its icon are stopped before the typing, or their movement would be counted with the
// letters.
await page.evaluate(() => window.BgmModule?.setAutoPlay(false));
await page.evaluate(() => window.Motion?.bgmIcon.pause());
const typed = await byTurns(ROUNDS, inDialog, onPage);
reportComparison({ name: '在对话框里打一个字，比在页面上', ...typed, unit: 'ms', goal: 1.5 });

/** Milliseconds of a second. */
async function costOfSecond(start: () => void, stop: () => void): Promise<number> {
  await page.evaluate(start);
  await page.waitForTimeout(SETTLED_MS);
  const cost = await costOf(() => page.waitForTimeout(WATCHED_MS));
  await page.evaluate(stop);
  // Scales to one second: 90 ms used in 3,000 ms watched give 30.
  return (cost * 1000) / WATCHED_MS;
}

/** The least that moves with each picture of the screen. */
const blink = (): Promise<number> =>
  costOfSecond(
    () => {
      const dot = document.getElementById('bgm-record-icon')!;
      const next = (): void => {
        dot.style.background = dot.style.background ? '' : 'red';
        // Each frame has a new number, so the latest is kept on `window`, where the function that
        // stops it can find it.
        Object.assign(window, { blinking: requestAnimationFrame(next) });
      };
      next();
    },
    () => cancelAnimationFrame((window as { blinking?: number }).blinking!),
  );
const playMusic = (): Promise<number> =>
  costOfSecond(
    () => window.Motion?.bgmIcon.play(),
    () => window.Motion?.bgmIcon.pause(),
  );

// A focused text field has a blinking caret, which would add drawing of its own to both sides.
await page.evaluate(() => (document.activeElement as HTMLElement | null)?.blur());
const moving = await byTurns(ROUNDS, playMusic, blink);
reportComparison({ name: '音乐图标转动一秒，比一个每帧都变的点', ...moving, unit: 'ms', goal: 0.5 });
await app.remove();

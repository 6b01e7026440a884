/*
 * Plays music in the running app and checks that the user's track and volume survive
 * interruptions. A throwaway user folder gets one track with an awkward name; sounds for focus and
 * rest then borrow the player, the panel changes volume and track, and files appear in the folder
 * and vanish from it. Each step starts from the state the one before has left, so the order
 * matters.
 */
import { copyFileSync, mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { expect, test } from 'vitest';
import { startApp } from '../../harness/app';

/**
 * `%` and `#` have a meaning in a URL and break the address if they aren't escaped; the ending is
 * in capitals.
 */
const OWN_TRACK = '50% #1&.MP3';

/** What the player holds: title, whether it plays, volume. */
function player(): [string, boolean, number] {
  // Runs inside the page, so it can use nothing from this module.
  const audio = document.querySelector('audio')!;
  const file = decodeURIComponent(audio.currentSrc.slice(audio.currentSrc.lastIndexOf('/') + 1));
  return [file, !audio.paused, audio.volume];
}

test('music plays from the user’s folder, lends itself to focus and rest, and comes back', async () => {
  const userData = mkdtempSync(join(tmpdir(), 'lorwen-'));
  mkdirSync(join(userData, 'bgm'));
  const addTrack = (name: string) =>
    copyFileSync(join(import.meta.dirname, '../../../assets/bgm/Lorwen.mp3'), join(userData, 'bgm', name));
  addTrack(OWN_TRACK);
  const { page, stored, errors } = await startApp({
    userData,
    data: { bgmSettings: { volume: 0.8, currentIndex: 17 } },
  });
  const reads = (...state: ReturnType<typeof player>) => expect.poll(() => page.evaluate(player)).toEqual(state);

  await reads(OWN_TRACK, true, 0.8);
  // The rain only fills silence: while the user's music plays, nothing changes.
  await page.evaluate(() => window.BgmModule?.restRain('begin'));
  await reads(OWN_TRACK, true, 0.8);

  // After an unknown name a known one still works, at half the user's volume: 0.8 / 2 = 0.4.
  await page.evaluate(() => window.BgmModule?.focusScape('begin', '没有这首'));
  await page.evaluate(() => window.BgmModule?.focusScape('begin', '听雨'));
  await reads('听雨.mp3', true, 0.4);
  await page.evaluate(() => window.BgmModule?.focusScape('end'));
  await reads(OWN_TRACK, true, 0.8);

  await page.press('#navbar-bgm-btn', 'Enter');
  await page.waitForSelector('.bgm-play:focus');
  await page.evaluate(() => window.BgmModule?.focusScape('begin', 'Lorwen'));
  // Set during the loan, the volume belongs to the user and outlasts it; the rain below then plays
  // at 0.25.
  await page.getByLabel('音量').last().fill('50');
  await page.evaluate(() => window.BgmModule?.focusScape('end'));
  await reads(OWN_TRACK, false, 0.5);

  await page.evaluate(() => window.BgmModule?.restRain('begin'));
  await reads('听雨.mp3', true, 0.25);
  await page.evaluate(() => window.BgmModule?.restRain('end'));
  await reads(OWN_TRACK, false, 0.5);

  await page.click('#bgm-panel .side-item:has-text("Fennick")');
  await reads('Fennick.mp3', true, 0.5);
  // Escape closes one thing at a time.
  await page.evaluate(() => void window.showConfirm?.('删除？'));
  await page.waitForSelector('#confirm-modal.show');
  await page.keyboard.press('Escape');
  await page.waitForSelector('#confirm-modal', { state: 'hidden' });
  expect(await page.isVisible('#bgm-panel')).toBe(true);
  await page.click('.main-content', { position: { x: 2, y: 2 } });
  expect(await page.isVisible('#bgm-panel')).toBe(false);
  // It sorts before the others and moves their places; the chosen track stays the same one.
  addTrack('00.mp3');
  await page.click('#navbar-bgm-btn');
  expect(await page.textContent('#bgm-panel .active .grow')).toBe('Fennick');
  // From place 2 the steps lead to 1, 0 and round to the last, 4.
  for (let times = 0; times < 3; times++) await page.click('#bgm-panel [title="上一首"]');
  await reads('听雨.mp3', true, 0.5);
  await expect.poll(() => stored('bgmSettings')).toEqual({ autoPlay: true, volume: 0.5, currentIndex: 4 });
  // Gone from the folder, it makes way for the next one.
  rmSync(join(userData, 'bgm/听雨.mp3'));
  // The first click closes the panel, the second opens it and reads the folder anew. The missing
  // track was the last, so the next is the first.
  for (let times = 0; times < 2; times++) await page.click('#navbar-bgm-btn');
  await reads('00.mp3', true, 0.5);
  expect(await page.textContent('#bgm-panel .active .grow')).toBe('00');
  expect(errors).toEqual([]);

  // Beside the music folder lie the diaries.
  const outside = pathToFileURL(join(userData, 'outside.mp3')).href;
  // A copy of a track that plays, so a refusal is due to its place alone.
  copyFileSync(join(userData, 'bgm', OWN_TRACK), join(userData, 'outside.mp3'));
  const answer = (address: string) =>
    page.evaluate(
      (src) =>
        new Promise((done) => {
          const audio = new Audio(src);
          audio.onerror = () => done('refused');
          audio.onloadedmetadata = () => done('played');
        }),
      address,
    );
  expect(await answer(outside)).toBe('refused');
});

/*
 * Exercises the settings pages of a running application: how edits are saved beside changes from
 * elsewhere, how the search leads to a setting, and how choices show up in storage. Input goes
 * through the page, and the results are read from the stored records, mostly by polling, because
 * saving finishes some time after the input. Other writers are played by the page's own Store or
 * by main.store, so that both sides touch the same record.
 */
import { expect, test } from 'vitest';
import { deferred } from '../../../testing/deferred';
import { startApp } from '../../harness/app';

test('settings are kept as they change, beside what others change in the same records', async () => {
  const { page, main, stored, errors, go } = await startApp({
    now: new Date('2026-03-01T09:00:00'),
    data: {
      userData: { signature: '慢慢来', birthday: '3-8', mbti: 'infp-t', city: '吉林' },
      learningRewardSettings: { restRain: true },
    },
  });
  // Compares only the fields that are named, so each call can check what changed and what had to
  // survive without listing the whole record.
  const keeps = (key: string, value: object) => expect.poll(() => stored(key)).toMatchObject(value);
  const open = (name: string) => page.click(`[data-settings-nav="${name}"]`);
  await go('settings', 'profile');
  expect(await page.inputValue('#settings-mbti')).toBe('infp-t');

  // Home and phone write the same records while the user types.
  const shown = await page.evaluate(() => {
    const [name, job] = ['name', 'job'].map(
      (part) => document.querySelector<HTMLInputElement>(`#settings-user-${part}`)!,
    );
    name!.focus();
    name!.value = ' 小满';
    name!.dispatchEvent(new InputEvent('input'));
    const user = window.Store?.load('userData');
    void window.Store?.save('userData', { ...user, mbti: 'INTJ', occupation: '老师' });
    void window.Store?.save('userName', '阿满');
    return [name!.value, job!.value];
  });
  // The field being typed in keeps its text, leading blank included, while the untouched one
  // beside it takes the foreign value within the same evaluate.
  expect(shown).toEqual([' 小满', '老师']);
  await open('general');
  // Leaving the section saves the name, trimmed, over the 阿满 that was written in the meantime.
  await expect.poll(() => stored('userName')).toBe('小满');

  await open('profile');
  await page.fill('#settings-birthday-month', '十二月');
  await page.fill('#settings-birth-year', '2099');
  // Clicking here also takes the focus out of the field filled just before, which ends the edit
  // there.
  await page.click('text=夜猫子');
  await page.getByText('2099年 好像不对，写成 1998 这样就好').waitFor();
  await page.fill('#settings-birth-year', '1998');
  await page.click('text=夜猫子');
  await page.fill('#settings-birthday-month', '13');
  await page.click('text=夜猫子');
  // The month in words became 12 and the day stayed 8, so 3-8 turned into 12-8; the later 13 is no
  // month and changed nothing. INTJ comes from the foreign write and must not fall back to the
  // infp-t that the page started with.
  await keeps('userData', {
    mbti: 'INTJ',
    birthday: '12-8',
    birthYear: 1998,
    chronotype: 'night',
    signature: '慢慢来',
  });

  await open('general');
  expect(await page.textContent('.size-option-btn.active')).toContain('1200×800');
  await page.selectOption('#settings-focus-scape', '听雨');
  await page.fill('#settings-sfx-volume', '80');
  // The field shows percent and the record holds a fraction: 80 is stored as 0.8, and the 0.2
  // written below shows as 20.
  await keeps('learningRewardSettings', { restRain: true, focusScape: '听雨', sfxVolume: 0.8 });

  // The phone may change them, too.
  main.store.update('learningRewardSettings', (settings) => ({ ...settings, sfxOn: false, sfxVolume: 0.2 }));
  await expect.poll(() => page.isChecked('#settings-sfx-on')).toBe(false);
  expect(await page.inputValue('#settings-sfx-volume')).toBe('20');

  // The main process moves the companion's window meanwhile, and says late that there is one.
  const floatWindow = deferred<never>();
  // The answer is held back until after the click, so the choice is made while the page still
  // doesn't know about the window.
  main.bridge.handle('float-get-settings', () => floatWindow.promise);
  main.store.write('floatSettings', { pos: null, alwaysOnTop: true });
  await page.reload();
  await open('general');
  // Written after the page has loaded. If the click saved a whole record remembered from then, the
  // position would go back to null.
  main.store.write('floatSettings', { pos: { x: 7, y: 7 }, alwaysOnTop: true });
  await page.click('#settings-float-layer >> text=可被覆盖');
  floatWindow.resolve({} as never);
  await keeps('floatSettings', { pos: { x: 7, y: 7 }, alwaysOnTop: false });
  expect(errors).toEqual([]);
});

test('the search lands on a setting, a city is chosen, and a failed copy is told as one', async () => {
  // The weather cache is there from the start, so that its disappearance can be seen once another
  // city is chosen.
  const { page, stored, errors } = await startApp({ data: { userData: { city: '吉林' }, weatherCache: {} } });
  const field = page.locator('#settings-search-input');
  await page.evaluate(() => {
    location.hash = '#settings/nowhere';
  });
  await field.fill('MBTI');
  expect(await page.locator('.ss-label').allTextContents()).toEqual(['MBTI']);
  await field.fill('没有这个');
  // A search without hits offers words to try, and clicking one searches for it.
  await page.click('.settings-search-try-chip:has-text("备份")');
  await field.press('ArrowDown');
  await field.press('Enter');
  await page.waitForFunction(() => document.querySelector('#settings-export')?.getAnimations().length);
  expect(await page.evaluate(() => [location.hash, document.activeElement?.id])).toEqual([
    '#settings/data',
    'settings-export',
  ]);
  expect(await page.isVisible('#settings-nav-list')).toBe(true);
  expect(await page.locator('.settings-section:visible').count()).toBe(1);

  await page.evaluate(() => window.showSettingsPage?.('about'));
  await page.evaluate(() => {
    // Both ways of copying are made to fail, so the page can't fall back from one to the other and
    // has to report it.
    navigator.clipboard.writeText = () => Promise.reject(new Error('refused'));
    document.execCommand = () => false;
  });
  await page.click('#about-feedback-copy');
  await page.waitForSelector('text=复制失败');
  expect(await page.textContent('#about-feedback-tmpl')).toContain('Lorwen v0.0.0-test');

  // Shown only together with the weather.
  await page.evaluate(() => {
    for (const part of document.querySelectorAll<HTMLElement>('[data-settings-nav="weather"], #settings-city-card'))
      part.hidden = false;
    window.showSettingsPage?.('weather');
  });
  expect(await page.inputValue('#settings-province')).toBe('吉林省');
  await page.selectOption('#settings-province', '河北省');
  // Choosing a province already stores a city, here 河北, which the choice of 石家庄 then replaces.
  await expect.poll(() => stored('userData')).toMatchObject({ city: '河北' });
  await page.selectOption('#settings-city', '石家庄');
  await expect.poll(() => stored('userData')).toMatchObject({ city: '石家庄' });
  expect(await page.evaluate(() => window.Store?.load('weatherCache'))).toBeUndefined();
  expect(errors).toEqual([]);
});

test('the search finds what is hidden until it is needed, and lands where it can be seen', async () => {
  const app = await startApp();
  const { page } = app;
  await app.go('settings', 'general');
  const isInView = (selector: string) =>
    page.locator(selector).evaluate((element) => {
      // A hidden element measures zero height and doesn't count. One that is partly cut off does,
      // if it reaches below the top 60 pixels and begins above the lowest 20.
      const { top, bottom, height } = element.getBoundingClientRect();
      return height > 0 && bottom > 60 && top < innerHeight - 20;
    });
  for (const [words, target] of [
    ['qweather', '#qweather-api-key'],
    ['高德地图', '#settings-mcp-presets'],
    ['敏感条目', '#security-advanced .card-title:has-text("敏感数据保护")'],
    ['识图', '.card-title:has-text("Vision 识图模型")'],
  ] as const) {
    await page.fill('#settings-search-input', words);
    await page.press('#settings-search-input', 'Enter');
    await expect.poll(() => isInView(target), { message: words }).toBe(true);
  }
  await app.go('calendar');
  // The same key depends on the page: in the calendar it opens the month picker, in the memo the
  // search.
  await page.keyboard.press('Control+f');
  await page.locator('.month-picker-popup').waitFor();
  await page.keyboard.press('Escape');
  await app.go('memo', 'task');
  await page.keyboard.press('Control+f');
  await page.locator('#search-modal.show').waitFor();
});

/*
 * Delays chosen scripts of the page and acts before they have arrived. In the first test each
 * opener is pressed and then cancelled with Escape, after which the scripts are let through and
 * nothing may open. The second checks that a button of the settings can't be focused until its
 * page's script is there. Everything goes through the shared app and page, which each test sets
 * before it calls the helpers.
 */
import type { Page } from 'playwright-core';
import { afterEach, beforeAll, expect, test } from 'vitest';
import { deferred } from '../../testing/deferred';
import { type ModelServer, startModelServer } from '../../testing/servers/chat-model';
import { WeatherServices } from '../../testing/servers/weather';
import { type App, startApp } from '../harness/app';

const NOW = new Date(2026, 2, 4, 10);

let model: ModelServer;
let app: App;
let page: Page;

beforeAll(async () => {
  model = await startModelServer({ text: ['嗯'] });
});

afterEach(() => {
  expect(app.errors).toEqual([]);
});

/**
 * The press is a key combination, or a selector if it begins with "#". The script is part of a
 * file name, the entry is a path below window, and the last one selects what should open.
 */
type Opener = readonly [press: string, script: string, entry: string, opened: string];
/** Scripts run in the order in which they were asked for: those of the chat come after the chat's own. */
const OPENERS: Readonly<Record<'welcome' | 'ai', readonly Opener[]>> = {
  welcome: [
    ['Control+k', 'search-dialog', 'openSearch', '#search-modal'],
    ['Control+Shift+N', 'notes-page', 'openQuickCapture', '#sticky-quick-modal'],
    ['#help-open-btn', 'help-dialog', 'openHelp', '#help-modal'],
    ['#weather-widget', 'weather', 'openWeatherDetail', '#weather-detail-modal'],
    ['#zodiac-entry', 'horoscope-dialog', 'Zodiac.openModal', '#zodiac-modal'],
    ['#mood-checkin-btn', 'calendar-page', 'CalendarInstance.openMoodSelectModal', '#mood-select-modal'],
  ],
  ai: [
    ['#ai-knowledge-btn', 'knowledge-page', 'KnowledgeAttach.openPicker', '#knowledge-picker-modal'],
    ['#ai-life-design-btn', 'life-design-mode', 'LifeDesign.onSidebarClick', '#ld-banner'],
    ['#ai-memory-toggle', 'memory-page', 'toggleMemoryPanel', '#ai-memory-panel'],
  ],
};

/** Loads the page anew, but for some scripts. Gives the function that lets them come. */
async function holdBack(...scripts: string[]): Promise<() => void> {
  const { promise: sent, resolve: send } = deferred();
  // All requests wait for the same promise, so one call of send frees every script. The route
  // stays on the page after that; if the same scripts are held back again, Playwright asks the
  // newest handler first, and continue() doesn't pass on to the older one.
  await page.route(new RegExp(`main-window-(${scripts.join('|')})-`), async (route) => {
    await sent;
    await route.continue();
  });
  await app.reload();
  return send;
}

/** The function that it gives also waits until the scripts are there. */
async function loadWithout(openers: readonly Opener[]): Promise<() => Promise<void>> {
  const send = await holdBack(...openers.map(([, script]) => script));
  // The functions can't be sent out of the page, so only a handle to an object that remembers them
  // is kept here.
  const waiting = await page.evaluateHandle(
    (entries) => {
      // Follows a path such as "Zodiac.openModal" from window, one name at a time. The owner, here
      // Zodiac, has to exist before the script comes, or the walk throws.
      const published = (): unknown[] =>
        entries.map((entry) =>
          entry.split('.').reduce<unknown>((owner, name) => (owner as Record<string, unknown>)[name], window),
        );
      const before = published();
      // A script counts as there once it has put another function in the place of the one found
      // before. All entries must have changed, not just one.
      return { areAllThere: () => published().every((call, at) => call !== before[at]) };
    },
    openers.map(([, , entry]) => entry),
  );
  return async () => {
    send();
    await page.waitForFunction(({ areAllThere }) => areAllThere(), waiting);
  };
}

const press = (what: string) => (what.startsWith('#') ? page.click(what) : page.keyboard.press(what));

async function takeBack(opener: string): Promise<void> {
  const isByKey = !opener.startsWith('#');
  // For an opener on the keyboard the recycle bin is opened first, as something that Escape could
  // close by mistake.
  if (isByKey) await page.click('#navbar-trash-btn');
  await press(opener);
  await page.keyboard.press('Escape');
  if (!isByKey) return;
  // The first Escape took back the dialog that was still to come, so the bin must be open and not
  // on its way out. Only the second Escape closes it.
  expect(await page.locator('#trash-modal.show:not(.leaving)').isVisible()).toBe(true);
  await page.keyboard.press('Escape');
  await page.waitForSelector('#trash-modal', { state: 'hidden' });
}

test('what opens late is taken back by Escape, which closes nothing else; pressed twice it opens once', async () => {
  const services = new WeatherServices(() => NOW.getTime());
  const aiConfig = { baseUrl: model.url, apiKey: 'k', model: 'm' };
  app = await startApp({ now: NOW, weather: services.answer, data: { aiConfig, userData: { city: '杭州' } } });
  page = app.page;
  await page.emulateMedia({ reducedMotion: 'reduce' });
  await page.locator('#weather-desc', { hasText: '多云' }).waitFor();

  for (const route of ['welcome', 'ai'] as const) {
    const openers = OPENERS[route];
    const come = await loadWithout(openers);
    await page.evaluate((next) => window.Router?.navigateTo(next), route);
    for (const [opener] of openers) await takeBack(opener);
    await come();
    // Checked after all scripts have arrived, since a press that was remembered in spite of Escape
    // would take effect only then.
    for (const [, , , opened] of openers) expect(await page.locator(opened).isVisible(), opened).toBe(false);
  }
  const come = await loadWithout(OPENERS.ai);
  await app.go('ai');
  // This opener is a toggle: if both presses were carried out later, the second would close the
  // panel again.
  for (const _ of [1, 2]) await press('#ai-memory-toggle');
  await come();
  await page.waitForSelector('#ai-memory-panel');
});

test('a page of the settings takes no press and no text before its script is there, which would lose them', async () => {
  app = await startApp({ now: NOW });
  page = app.page;
  const come = await holdBack('jobs-page');
  await page.evaluate(() => window.Router?.navigateTo('settings', 'cron'));
  const button = page.locator('#cron-add');
  await button.waitFor();
  // The focus doesn't move to an element that is disabled or inert, so trying to focus the button
  // tells whether it can be used, whatever way it is blocked.
  const canBeUsed = (): Promise<boolean> =>
    button.evaluate((element) => {
      element.focus();
      return document.activeElement === element;
    });
  expect(await canBeUsed()).toBe(false);
  come();
  await expect.poll(canBeUsed).toBe(true);
  await button.press('Enter');
  await page.waitForSelector('#cron-modal.show');
});

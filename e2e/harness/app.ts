import { existsSync, mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { type BrowserContext, chromium, type Page, type Route } from 'playwright-core';
import { CHANGELOG } from '../../src/desk/home/shared/letters';
import { SERVICES } from '../../src/desk/weather/shared/services';
import { START_STEPS } from '../../src/entry/main/steps';
import { findBrowser } from '../../src/shell/host/main/chromium/browser';
import { BLANK_PAGE } from '../../src/shell/host/main/chromium/early-start';
import { createChromiumHost } from '../../src/shell/host/main/chromium/host';
import { debuggingAddress } from '../../src/shell/host/main/chromium/page-browser';
import { createLog, LogFile } from '../../src/shell/log/main/log';
import type { MainContext } from '../../src/shell/start/main/context';
import { startApplication } from '../../src/shell/start/main/start';
import type { StartStep } from '../../src/shell/start/main/steps';
import type { StoreKey, StoreValue } from '../../src/shell/store/shared/keys';
import type { UpdateSettings } from '../../src/shell/updates/main/settings';
import { atEnd } from '../../testing/at-end';
import { deferred } from '../../testing/deferred';
import { clockAhead, dateAhead, setAhead, setClock } from './clock';
import { type Driver, driverOf, isReady } from './driver';
import { delayMessages } from './late';
import { cycleRandom, freezeStoredValues, watchNotices, withoutServices, withoutSplash } from './page-scripts';
import './page-globals';

const dist = join(import.meta.dirname, '../../dist');

export interface AppOptions {
  /**
   * Data files that are there before the start. Unless they say otherwise, the release's letter and the guide
   * were seen, and no music plays.
   */
  data?: { [K in StoreKey]?: StoreValue<K> } & { [key: string]: unknown };
  /** Where the clock of the pages, the main process and the test stands at the start; it goes on from there. */
  now?: Date;
  /** Lets `page.clock` run ahead: the pages' timers and frames follow it, the main process doesn't. */
  fakeTimers?: true;
  /** Shows the start picture, as users see it. */
  splash?: true;
  /** Numbers for the pages' `Math.random`, over and over. */
  random?: number[];
  /** A folder of an earlier run, to start again with its data. */
  userData?: string;
  size?: { width: number; height: number };
  /** Where the application finds its updates, as if it were installed. */
  updates?: UpdateSettings;
  /** False: stored values may be changed in place, as for users. For measurements. */
  freeze?: false;
  /** Answers the channels of the agent's tasks in the engine's place. */
  engine?: (context: MainContext) => void;
  /** Answers channels that lead out of this computer, before the application's own steps can. */
  outside?: (context: MainContext) => void;
  /** Answers what the pages ask of the weather services. Without it they can't be reached. */
  weather?: (route: Route) => unknown;
}

/** The real application with its built pages, without a display, on a user folder of its own. */
export interface App extends Driver {
  page: Page;
  main: MainContext;
  userData: string;
  /** What the console has shown in red so far. */
  errors: string[];
  /** What the data file of a key holds, decrypted. */
  stored(key: string): unknown;
  /** The main process's log. */
  log(): string;
  /** All that this log and the pages' consoles have shown so far: no place for secrets. */
  said(): string;
  /** Quits as the user does. The folder stays until `remove`. */
  quit(): Promise<void>;
  /** Settles when the application has ended, by itself or not. */
  ended: Promise<void>;
  remove(): Promise<void>;
}

/** Ends, and its folder goes, with the test that started it, or with the file when `beforeAll` did. */
export async function startApp(options: AppOptions = {}): Promise<App> {
  const userData = options.userData ?? mkdtempSync(join(tmpdir(), 'lorwen-'));
  const dataDir = join(userData, 'data');
  writeData(dataDir, options.data);
  if (options.now) {
    const before = clockAhead();
    atEnd(() => setAhead(before));
    setClock(options.now);
  }

  const program = findBrowser();
  if (!program) throw new Error('No browser installed');
  const seen: Seen = { errors: [], shown: [], notices: [] };
  const exit = deferred();
  const firstPage = deferred<Page>();
  let first: Page | undefined;
  const joined = new Set<Page>();
  const host = createChromiumHost({
    version: '0.0.0-test',
    userData,
    resourcesDir: dist,
    pagesDir: join(dist, 'pages'),
    program,
    downloads: join(userData, 'downloads'),
    updates: options.updates,
    headless: true,
    onExit: () => exit.resolve(),
    debuggingPort: true,
    async prepare(session) {
      if (process.env.LATE_MS) delayMessages(session, Number(process.env.LATE_MS));
      if (first) return joinNext(first.context(), joined);
      first = await joinBrowser(await debuggingAddress(userData), options, seen);
      firstPage.resolve(first);
    },
  });
  const logFile = join(userData, 'logs/agent.log');
  const log = createLog(new LogFile(logFile), { ...console, info: () => {} });
  const main = await startApplication({ host, log, steps: async () => stepsOf(options) });
  if (!main) throw new Error('The application runs already on this folder');

  const quit = async (): Promise<void> => {
    host.app.quit();
    await exit.promise;
  };
  const remove = async (): Promise<void> => {
    await quit();
    // The browser's helper processes may still write their last files.
    await rm(userData, { recursive: true, force: true, maxRetries: 20 });
  };
  atEnd(remove);

  const page = await firstPage.promise;
  await page.waitForFunction(isReady);
  // Whoever waits for the next one isn't to take this for it.
  await page.waitForLoadState();
  const readLog = (): string => readFileSync(logFile, 'utf8');
  const files = {
    main,
    userData,
    stored: (key: string): unknown =>
      main.secrets.decode(key, JSON.parse(readFileSync(join(dataDir, `${key}.json`), 'utf8'))),
  };
  return {
    ...files,
    ...driverOf({ ...files, page, notices: seen.notices }),
    page,
    errors: seen.errors,
    log: readLog,
    said: () => readLog() + seen.shown.join('\n'),
    quit,
    ended: exit.promise,
    remove,
  };
}

function writeData(dataDir: string, data: AppOptions['data']): void {
  mkdirSync(dataDir, { recursive: true });
  const isFirstStart = !existsSync(join(dataDir, 'changelogReadVersion.json'));
  const calm = {
    changelogReadVersion: CHANGELOG[0].version,
    hasSeenAgentGuide: true,
    bgmSettings: { autoPlay: false },
  };
  for (const [key, value] of Object.entries({ ...(isFirstStart && calm), ...data }))
    writeFileSync(join(dataDir, `${key}.json`), JSON.stringify(value));
}

function stepsOf({ engine, outside }: AppOptions): StartStep[] {
  const steps = START_STEPS.map((step) => (engine && step.name === 'Agent 任务' ? { ...step, run: engine } : step));
  return outside ? [{ name: '外界', run: outside }, ...steps] : steps;
}

/** What the pages have shown so far. */
interface Seen {
  errors: string[];
  shown: string[];
  notices: string[];
}

/** Takes part in the application's browser before its first page loads. */
async function joinBrowser(endpoint: string, options: AppOptions, { errors, shown, notices }: Seen): Promise<Page> {
  const context = (await chromium.connectOverCDP(endpoint)).contexts()[0]!;
  // As long as a test polls.
  context.setDefaultTimeout(60_000);
  if (clockAhead() !== 0) await context.addInitScript(`Date = (${dateAhead})(Date, ${clockAhead()})`);
  // It reckons by our `Date` and the page's: both must agree before.
  if (options.fakeTimers) await context.clock.install({ time: new Date() });
  if (!options.splash) await context.addInitScript(withoutSplash);
  await context.exposeFunction('noteNotice', (text: string) => void notices.push(text));
  await context.addInitScript(watchNotices);
  if (options.random) await context.addInitScript(cycleRandom, options.random);
  if (options.freeze !== false) await context.addInitScript(freezeStoredValues);
  if (options.weather) await context.route(/^https:/, options.weather);
  else await context.addInitScript(withoutServices, [...WEATHER_ORIGINS]);
  context.on('console', (message) => {
    shown.push(message.text());
    if (message.type() === 'error') errors.push(message.text());
  });
  context.on('weberror', (error) => errors.push(error.error().message));
  const page = context.pages()[0]!;
  await page.setViewportSize(options.size ?? { width: 1200, height: 800 });
  return page;
}

/** In Chromium 156 a page can crash that leaves its blank page while the driver still joins it. */
async function joinNext(context: BrowserContext, joined: Set<Page>): Promise<void> {
  const find = (): Page | undefined =>
    context.pages().find((page) => !joined.has(page) && page.url().includes(BLANK_PAGE));
  let next = find();
  for (; !next; next = find()) await pause(10);
  joined.add(next);
  await next.waitForLoadState();
}

const WEATHER_ORIGINS = new Set(
  Object.values(SERVICES)
    .flat()
    .map((address) => new URL(address).origin),
);

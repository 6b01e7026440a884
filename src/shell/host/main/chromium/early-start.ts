import { existsSync, mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { attempt } from '../../../../base/data/shared/attempt';
import type { Dispose } from '../../../../base/data/shared/disposers';
import { holdInstanceLock } from '../instance-lock';
import { type BrowserStart, readLastStart } from './last-start';
import { DRIVEN, type FirstPage, launchBrowser, type RunningBrowser } from './launch';
import type { BrowserSession } from './pipe';
import { proxyArguments } from './proxy-arguments';

export const BLANK_PAGE = 'blank.html';

/** An API key is no password of a web site, and pages are not to be translated. */
const PREFERENCES = {
  credentials_enable_service: false,
  profile: { password_manager_enabled: false },
  autofill: { profile_enabled: false, credit_card_enabled: false },
  translate: { enabled: false },
};

export interface BrowserOptions {
  program: string;
  userData: string;
  pagesDir: string;
  headless?: boolean;
  /** Called before each page loads its content, so that a test or a measurement can take part. */
  prepare?: (page: BrowserSession) => Promise<void>;
  /** Opens a port for a driver that a test brings; see `debuggingAddress`. */
  debuggingPort?: boolean;
  /** Where pages save files, instead of the browser's own place for downloads. */
  downloads?: string;
}

export const PROFILE = 'browser-profile';
export const profileFolder = (userData: string): string => join(userData, PROFILE);
export const portFile = (profile: string): string => join(profile, 'DevToolsActivePort');

export function firstPage({ pagesDir }: BrowserOptions, { window }: BrowserStart): FirstPage {
  const { width, height, background } = window;
  return { address: `${pathToFileURL(join(pagesDir, BLANK_PAGE)).href}${background}`, width, height };
}

/**
 * Deletes folders of the browser that isn't running. In `Sessions` it notes what stands in the pages' fields, to put it
 * back after a crash; ours keep drafts themselves, encrypted.
 */
export function forget(profile: string, ...folders: string[]): void {
  for (const name of folders)
    attempt('清理浏览器记录', () => rmSync(join(profile, 'Default', name), { recursive: true, force: true }));
}

export async function startBrowser(options: BrowserOptions, start: BrowserStart): Promise<RunningBrowser> {
  const { program, headless = false, debuggingPort } = options;
  const profile = profileFolder(options.userData);
  const preferences = join(profile, 'Default', 'Preferences');
  mkdirSync(dirname(preferences), { recursive: true });
  if (!existsSync(preferences)) writeFileSync(preferences, JSON.stringify(PREFERENCES));
  rmSync(portFile(profile), { force: true });
  forget(profile, 'Sessions');
  const args = [...proxyArguments(start.proxy), ...(debuggingPort ? DRIVEN : [])];
  return launchBrowser({ program, profile, headless, args }, firstPage(options, start));
}

/** What has begun before the host itself is there. */
export interface EarlyStart {
  /** null: another instance runs. */
  lock: Dispose | null;
  /** Whether this instance comes forward for a second start. */
  onSecondStart: () => boolean;
  /** null: it was never started before. */
  browser: { as: BrowserStart; running: Promise<RunningBrowser> } | null;
}

/**
 * Starts the browser as last time, which takes longer than all the rest, while the application is still being read. Not
 * where another instance runs. What this file imports, and nothing else, is read before.
 */
export async function startEarly(options: BrowserOptions): Promise<EarlyStart> {
  const early: EarlyStart = { lock: null, onSecondStart: () => true, browser: null };
  early.lock = await holdInstanceLock(options.userData, () => early.onSecondStart());
  const last = early.lock && readLastStart(profileFolder(options.userData));
  if (last) {
    early.browser = { as: last, running: startBrowser(options, last) };
    early.browser.running.catch(() => {}); // Its first window hears of it.
  }
  return early;
}

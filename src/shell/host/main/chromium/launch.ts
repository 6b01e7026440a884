import { type ChildProcess, spawn } from 'node:child_process';
import { readFileSync, readlinkSync } from 'node:fs';
import { join } from 'node:path';
import type { Duplex } from 'node:stream';
import { setTimeout as pause } from 'node:timers/promises';
import { isAlive } from '../../../../base/process/main/is-alive';
import { launchDetached } from '../../../../base/process/main/launch';
import { BrowserPipe } from './pipe';

export interface FirstPage {
  address: string;
  width: number;
  height: number;
}

interface LaunchOptions {
  program: string;
  /** The browser's own folder: never that of the browser that the user surfs with. */
  profile: string;
  /** Without a display. */
  headless: boolean;
  args: string[];
}

export interface RunningBrowser {
  pipe: BrowserPipe;
  /** Settles when the process is gone, with what it said last. */
  gone: Promise<string>;
  /** Opens one more window; its page reports itself. */
  openWindow(page: FirstPage): Promise<unknown>;
  close(): Promise<void>;
}

/**
 * Little is asked of the browser's maker; redirects of requests that the host looks at stay whole; and no process waits
 * for a page that never comes.
 */
const UNWANTED =
  'MediaRouter,OptimizationHints,NetworkTimeServiceQuerying,AimEnabled,PreconnectToSearch,msForceBrowserSignIn,AvoidCorsURLLoaderRestartOnRedirect,SpareRendererForSitePerProcess';
/** Date fields in the page's language, whatever the system's is. */
const WANTED = 'LangAttributeAwareFormControlUI';
const QUIET = [
  '--no-first-run',
  '--no-default-browser-check',
  '--hide-crash-restore-bubble',
  '--disable-search-engine-choice-screen',
  '--disable-sync',
  '--disable-component-update',
  '--disable-background-networking',
  '--disable-extensions',
  `--disable-features=${UNWANTED}`,
  `--enable-features=${WANTED}`,
  '--metrics-recording-only',
  // Whatever else would tell the browser's maker of this start asks here, where nobody may listen: port 9 is barred.
  '--gaia-url=http://127.0.0.1:9',
  '--component-updater=url-source=http://127.0.0.1:9',
  // As in the installed application, where graphics drivers gave black flashes; and the start is a fifth shorter.
  '--disable-gpu',
  // Edge and Chrome on Windows may start themselves anew and lose the pipes.
  '--edge-skip-compat-layer-relaunch',
  '--do-not-de-elevate',
  // No question for the system's key ring: nothing of the browser's own needs it.
  '--password-store=basic',
  '--use-mock-keychain',
];
/** Music and timers go on while the window is minimised or covered. */
const AWAKE = [
  '--disable-background-timer-throttling',
  '--disable-backgrounding-occluded-windows',
  '--disable-renderer-backgrounding',
  '--autoplay-policy=no-user-gesture-required',
];
/** In megabytes: with less room for new objects, a page that reads ten years of data moves them about again and again. */
const ROOM = ['--js-flags=--min-semi-space-size=32'];
/** A mouse that can hover, as on a desk; and no need for much shared memory, which containers don't have. */
const HEADLESS = [
  '--headless=new',
  '--hide-scrollbars',
  '--mute-audio',
  '--disable-dev-shm-usage',
  '--blink-settings=primaryHoverType=2,availableHoverTypes=2,primaryPointerType=4,availablePointerTypes=4',
];

/**
 * For tests, which start the browser hundreds of times: without processes of their own for drawing, network and sound it
 * costs a fifth less. Of two switches with one name the last counts.
 */
export const DRIVEN = [
  '--remote-debugging-port=0',
  '--in-process-gpu',
  `--disable-features=${UNWANTED},AudioServiceOutOfProcess`,
  `--enable-features=${WANTED},NetworkServiceInProcess2`,
];

const CLOSE_LIMIT_MS = 3000;
const ORPHAN_LIMIT_MS = 5000;
const LAST_WORDS_CHARS = 2000;

function windowArguments(profile: string, { address, width, height }: FirstPage): string[] {
  return [
    `--app=${address}`,
    `--user-data-dir=${profile}`,
    `--window-size=${width},${height}`,
    '--class=Lorwen',
    '--lang=zh-CN',
    // Root has no sandbox; the second switch spares the notice about it.
    ...(process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []),
  ];
}

export async function launchBrowser(options: LaunchOptions, page: FirstPage): Promise<RunningBrowser> {
  const { program, profile, headless, args } = options;
  // Without a turn of waiting where there is none: the browser starts while the application still does.
  if (hasOwner(profile)) await orphanGone(profile);
  const child = spawn(
    program,
    [
      ...windowArguments(profile, page),
      '--remote-debugging-pipe',
      ...QUIET,
      ...AWAKE,
      ...ROOM,
      ...(headless ? HEADLESS : []),
      ...args,
    ],
    {
      // A group of its own: Ctrl+C in the terminal is for the application, which still has data to write.
      detached: process.platform !== 'win32',
      stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
      env: { ...process.env, LANGUAGE: 'zh_CN' },
    },
  );
  const gone = lastWords(child);
  const pipe = new BrowserPipe(child.stdio[3] as Duplex, child.stdio[4] as Duplex);
  return {
    pipe,
    gone,
    // A browser on the same profile hands its window over to the running one and goes.
    openWindow: (page) =>
      headless
        ? pipe.browser.send('Target.createTarget', { url: page.address, newWindow: true })
        : launchDetached(program, windowArguments(profile, page)),
    async close() {
      pipe.browser.send('Browser.close').catch(() => {});
      const closed = await Promise.race([gone, pause(CLOSE_LIMIT_MS, null, { ref: false })]);
      if (closed === null) child.kill('SIGKILL');
      await gone;
    },
  };
}

function lastWords(child: ChildProcess): Promise<string> {
  let words = '';
  child.stderr?.setEncoding('utf8').on('data', (text: string) => {
    words = (words + text).slice(-LAST_WORDS_CHARS);
  });
  return new Promise((done) => {
    child.once('error', (error) => done(error.message));
    child.once('exit', () => done(words.trim()));
  });
}

/** Whether a browser runs on this profile. */
export function hasOwner(profile: string): boolean {
  try {
    const owner = /-(\d+)$/.exec(readlinkSync(join(profile, 'SingletonLock')))?.[1];
    // After a power cut, another program may have got the number of the browser that left the lock.
    if (process.platform === 'linux') return readFileSync(`/proc/${owner}/cmdline`, 'utf8').includes(profile);
    return isAlive(Number(owner));
  } catch {
    return false;
  }
}

/**
 * The browser of a killed application takes a moment to end. A new one on the same profile would hand its window
 * over to it and go.
 */
async function orphanGone(profile: string): Promise<void> {
  for (let waited = 0; waited < ORPHAN_LIMIT_MS && hasOwner(profile); waited += 20) await pause(20);
}

import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { isRecord } from '../../../../base/data/shared/objects';
import type { WindowOptions } from '../host';
import type { PageProxy } from './proxy-arguments';

/** What the browser has to be told when it starts. */
export interface BrowserStart {
  window: Pick<WindowOptions, 'width' | 'height' | 'background'>;
  proxy: PageProxy;
}

const fileIn = (profile: string): string => join(profile, 'LastStart.json');

/** How the browser was started last time, so that it can start again before anything else is known. */
export function readLastStart(profile: string): BrowserStart | null {
  try {
    const { window, proxy } = JSON.parse(readFileSync(fileIn(profile), 'utf8')) as Partial<BrowserStart>;
    return isRecord(window) && isRecord(proxy) ? { window, proxy } : null;
  } catch {
    return null;
  }
}

export function keepLastStart(profile: string, start: BrowserStart): void {
  const text = JSON.stringify(start);
  try {
    if (JSON.stringify(readLastStart(profile)) !== text) writeFileSync(fileIn(profile), text);
  } catch {
    // The next start takes a moment longer.
  }
}

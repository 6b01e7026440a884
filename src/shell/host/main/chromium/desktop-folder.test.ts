/*
 * Checks how the desktop folder is read from the text of `user-dirs.dirs`, and which configuration
 * folder counts when the variable is empty.
 */
import { homedir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { linuxConfigFolder } from '../user-data';
import { fromUserDirs } from './desktop-folder';

test.each([
  ['# a comment\nXDG_DESKTOP_DIR="$HOME/桌面"\nXDG_DOWNLOAD_DIR="$HOME/下载"\n', '/home/li/桌面'],
  ['XDG_DESKTOP_DIR="/data/desk top/"\n', '/data/desk top'],
  ['XDG_DESKTOP_DIR="$HOME/"\n', null],
  ['#XDG_DESKTOP_DIR="$HOME/x"\n', null],
])('the desktop of %j', (text, folder) => {
  expect(fromUserDirs(text, '/home/li')).toBe(folder);
});

test('an empty XDG_CONFIG_HOME counts as none', () => {
  vi.stubEnv('XDG_CONFIG_HOME', '');
  // An empty string taken as a folder would make the joined path relative.
  expect(linuxConfigFolder()).toBe(join(homedir(), '.config'));
  vi.unstubAllEnvs();
});

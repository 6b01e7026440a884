import { expect, test } from 'vitest';
import { openCommand, revealCommand } from './system';

const folder = 'C:\\Users\\李 雷';

test.each([
  [openCommand(`${folder}/a,b & 100%.md`, 'win32'), `explorer.exe "${folder}\\a,b & 100%.md"`],
  [revealCommand(`${folder}\\a.md`, 'win32'), `explorer.exe /select,"${folder}\\a.md"`],
  [
    openCommand('https://a.cn/?q=1,2&r="%20', 'win32'),
    'rundll32.exe url.dll,FileProtocolHandler https://a.cn/?q=1,2&r=%22%20',
  ],
  [revealCommand('/Users/li/a b.md', 'darwin'), 'open -R /Users/li/a b.md'],
  [revealCommand('/home/li/a.md', 'linux'), 'xdg-open /home/li'],
])('%s', ([program, args], line) => {
  expect([program, ...args].join(' ')).toBe(line);
});

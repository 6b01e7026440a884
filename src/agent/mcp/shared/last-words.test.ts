/*
 * Feeds whole outputs of failed programs to `lastWords` and expects the one line that names the
 * reason, without npm's prefix. The rows follow its order of choice: an npm line that is no mere
 * detail, then the last line that looks like an error, then the last line that isn't blank.
 */
import { expect, test } from 'vitest';
import { lastWords } from './last-words';

// In the first row `npm error code E404` is passed over as a detail, and the 404 line wins because
// it comes before the one about the log. The usage row has no line that looks like an error, so
// its last line is taken.
test.each([
  [
    'npm error code E404\nnpm error 404 Not Found - GET https://npm.test/@x%2fy - Not found\nnpm error 404\nnpm error A complete log of this run can be found in: /root/.npm/_logs/0.log\n',
    '404 Not Found - GET https://npm.test/@x%2fy - Not found',
  ],
  [
    'npm ERR! code ENOTFOUND\r\nnpm ERR! syscall getaddrinfo\r\nnpm ERR! errno ENOTFOUND\r\nnpm ERR! network request to https://npm.test/x failed, reason: getaddrinfo ENOTFOUND npm.test\r\n',
    'network request to https://npm.test/x failed, reason: getaddrinfo ENOTFOUND npm.test',
  ],
  [
    "node:internal/modules/cjs/loader:1210\n  throw err;\n  ^\n\nError: Cannot find module '/a.mjs'\n    at Module._load (node:internal) {\n  code: 'MODULE_NOT_FOUND'\n}\n\nNode.js v20.20.2\n",
    "Error: Cannot find module '/a.mjs'",
  ],
  [
    'Traceback (most recent call last):\n  File "a.py", line 1\nModuleNotFoundError: No module named \'mcp\'\n',
    "ModuleNotFoundError: No module named 'mcp'",
  ],
  [
    'Warning: Cannot access directory /a, skipping\nError: None of the specified directories are accessible\n',
    'Error: None of the specified directories are accessible',
  ],
  ['Usage: server DIR\nNo directory given\n', 'No directory given'],
  ['\n', ''],
])('the reason in %j', (output, words) => {
  expect(lastWords(output)).toBe(words);
});

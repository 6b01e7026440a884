/*
 * Checks the sentences shown for rules, and that folder names in Chinese lead to the system's
 * folders. The expected texts depend on the order of the list, as an earlier rule with another
 * action is named in the later one's text. File texts use the real home folder, in which 没有的 must
 * not exist.
 */
import { homedir } from 'node:os';
import { expect, test } from 'vitest';
import type { RuleDraft } from '../../../../shell/bridge/shared/types';
import { describeRules } from './coverage';
import { isAtPlace, placesOfRule } from './meaning';

const rule = (matcher: string, action: RuleDraft['action'] = 'deny', op?: RuleDraft['op']): RuleDraft => ({
  matcher,
  action,
  op,
  enabled: true,
});

test('each rule says what it covers, and what an earlier one decides in its place', () => {
  const described = describeRules('file', [
    rule('~/没有的/**', 'allow', 'write'),
    rule('~/没有的/合同/'),
    rule('*.pem'),
    rule('*.pem', 'deny', 'read'),
    rule(' '),
    rule('../x'),
  ]);
  // The second `*.pem` gets no addition although the first one decides before it: both deny, so
  // the outcome is the same.
  expect(described.map((each) => each?.text)).toEqual([
    `管到：${homedir()}/没有的 和里面的全部内容（现在还没有）`,
    `管到：${homedir()}/没有的/合同 和里面的全部内容（现在还没有）；写入先按前面的「~/没有的/**」（放行）`,
    '管到：任何文件夹里符合 *.pem 的',
    '管到：任何文件夹里符合 *.pem 的',
    undefined,
    '「../x」里的 .. 说不清是哪里，请写完整的位置，例如 ~/私密/',
  ]);
  const hosts = describeRules('network', [rule('*', 'deny'), rule('https://evil.example/', 'ask')]);
  expect(hosts[1]!.text).toBe('管到：evil.example 和它的子域名；先按前面的「*」（拒绝）');
  const commands = describeRules('command', [rule('git*', 'allow'), rule('git push*', 'ask')]);
  expect(commands[1]!.text).toBe('管到：「git push」开头的命令；先按前面的「git*」（放行）');
});

test.each([
  ['桌面/私密', '/home/me/Desktop/私密/a.txt'],
  ['桌面/私密', '/home/me/OneDrive/桌面/私密'],
  ['~/文稿/', '/home/me/Documents/a.txt'],
  ['下载', '/home/me/Downloads/a.txt'],
])('%s means the folder that the system shows by this name: %s', (matcher, path) => {
  // One fitting place is enough, since a name can stand for several folders.
  expect(placesOfRule(matcher, '/home/me').some((place) => isAtPlace(path, place, false))).toBe(true);
});

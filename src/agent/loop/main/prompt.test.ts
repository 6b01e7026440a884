import { mkdirSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { agentContext } from '../../../../testing/agent-run';
import { Prompt } from './prompt';

function promptOf(systemPrompt = '', lacks: readonly string[] = [], platform = 'linux', isSubAgent = false) {
  const history = [{ ts: '2026-03-01', instruction: 'Lorwen应该叫用户队长', everywhere: true }];
  const stored = { userName: '小林', userData: { occupation: '程序员' }, aiCustomPersona: { history } };
  const app = agentContext(stored);
  const { context, userData, workDir } = app;
  const options = { context, workDir, hiddenSkills: ['藏起来的'], systemPrompt };
  const offers = (tool: string) => !lacks.includes(tool);
  const prompt = new Prompt({
    ...options,
    isSubAgent,
    headless: false,
    prefersClaudeCode: true,
    offers,
    platform,
  });
  const write = (text: string) => writeFileSync(join(workDir, 'LORWEN.md'), text);
  writeFileSync(join(userData, 'persona.md'), '说话简短');
  // 全局约定, as older editors on Windows write it.
  writeFileSync(join(userData, 'LORWEN.md'), Buffer.from('c8abbed6d4bcb6a8', 'hex'));
  write('项目约定');
  return { ...app, prompt, write };
}

test('what changes most stands last', () => {
  const { prompt, userData } = promptOf('调用者的话');
  for (const name of ['周报', '藏起来的']) {
    mkdirSync(join(userData, 'skills', name), { recursive: true });
    writeFileSync(join(userData, 'skills', name, 'SKILL.md'), '照着写');
  }
  const text = prompt.build();
  const places = [
    '=== 任务完成 ===',
    '小林',
    '说话简短',
    '叫用户队长',
    '全局约定',
    '项目约定',
    '周报',
    '调用者的话',
    '2026-03-05',
  ];
  const found = places.map((part) => text.indexOf(part));
  expect(found).toEqual(found.filter((place) => place >= 0).sort((a, b) => a - b));
  expect(found).not.toContain(-1);
  expect(text).not.toContain('藏起来的');
});

/** Windows lets few users make links. */
test.skipIf(process.platform === 'win32')('a link in the place of the guidelines tells no secret', () => {
  const { prompt, workDir, userData } = promptOf();
  const tells = (target: string): boolean => {
    rmSync(join(workDir, 'LORWEN.md'), { force: true });
    symlinkSync(target, join(workDir, 'LORWEN.md'));
    return prompt.build().includes('KEY');
  };
  for (const folder of [workDir, userData])
    for (const name of ['.env', '.netrc', 'storage.key', 'AGENTS.md']) writeFileSync(join(folder, name), 'KEY');
  expect(['.env', '../user-data/.netrc', '../user-data/storage.key', 'AGENTS.md'].filter(tells)).toEqual(['AGENTS.md']);
});

test('it speaks of no tool that the run lacks', () => {
  const tools = ['ask_user', 'search_memory', 'use_skill', 'save_memory', 'claude_code', 'browser', 'read_memory'];
  const build = (lacks: string[]) => {
    const { prompt, userData, workDir } = promptOf('', lacks);
    for (const [folder, name] of [
      [join(userData, 'skills/周报'), 'SKILL.md'],
      [join(workDir, '.lorwen/memory'), 'tone.md'],
    ] as const) {
      mkdirSync(folder, { recursive: true });
      writeFileSync(join(folder, name), '---\ntype: feedback\n---\n回答要短');
    }
    const text = prompt.build();
    expect(text).toContain('回答要短');
    return tools.filter((tool) => text.includes(tool));
  };
  expect(build([])).toEqual(tools);
  expect(build(tools.slice(0, -1))).toEqual(['read_memory']);
});

test('it names the system and speaks only of programs that are there', () => {
  const build = (platform: string): string => promptOf('', [], platform).prompt.build();
  expect(build('win32')).toMatch(/# 现在\n系统：Windows.*cmd.*findstr/);
  expect(build('win32')).not.toMatch(/head|grep/);
  expect(build('darwin')).toMatch(/head.*# 现在\n系统：macOS.*sh/s);
});

test('what changes during a run is told once, unless the run has done it', () => {
  const { prompt, write, workDir, clock } = promptOf();
  const before = prompt.build();
  expect([prompt.takeChanges(), prompt.isStale]).toEqual(['', false]);

  write('新约定');
  const accept = prompt.watchOwnChanges();
  clock.now = new Date('2026-03-06T10:00:00');
  accept();
  const told = prompt.takeChanges();
  expect(told).toContain('新约定');
  expect(told).not.toContain('03-06');
  expect([prompt.takeChanges(), prompt.isStale]).toEqual(['', true]);

  rmSync(join(workDir, 'LORWEN.md'));
  expect(prompt.takeChanges()).toMatch(/不算数了.*\n.*\n新约定/s);
  write('项目约定');
  clock.now = new Date('2026-03-05T10:00:00');
  expect([prompt.takeChanges(), prompt.isStale]).toEqual([expect.stringContaining('项目约定'), false]);
  expect(prompt.build()).toBe(before);
});

test('a workspace that is gone, maybe with its disk, is not made anew', () => {
  const { prompt, workDir } = promptOf();
  expect(prompt.build()).not.toContain('找不到');
  rmSync(workDir, { recursive: true });
  expect(prompt.takeChanges()).toContain(`${workDir}（找不到这个文件夹`);
});

test('a sub-agent speaks to nobody, and has no persona', () => {
  const text = promptOf('', [], 'linux', true).prompt.build();
  expect(text).toContain('全局约定');
  expect(text).not.toMatch(/说话简短|叫用户队长/);
});

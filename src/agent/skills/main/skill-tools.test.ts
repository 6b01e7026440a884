/*
 * Runs the tools that load and create skills against real files in the folders of a test context.
 * The cases cover which of two equal names wins, what is added to a skill's text, which names and
 * contents are refused, and that a created skill can be called afterwards. The last test drives a
 * whole agent run with a scripted model, to show that nothing is written before the user agrees.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { agentContext, agentRun, toolContext } from '../../../../testing/agent-run';
import { startModelServer } from '../../../../testing/servers/chat-model';
import { ToolRegistry } from '../../tools/main/registry';
import { CreateSkillTool } from './create-skill-tool';
import { SkillTool } from './skill-tool';

const server = await startModelServer();
afterAll(() => server.close());

/**
 * Creates the parent folders too, so a test can name a deep path straight away.
 */
function place(path: string, content: string): void {
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, content);
}

test('a skill is loaded with what it asks of the agent', async () => {
  const { userData, workDir } = agentContext();
  const update = vi.fn();
  // The store is cut down to update, the one method of it that loading a skill calls; the mock
  // keeps the change function for the check at the end.
  const context = toolContext({ workDir, appDataDir: userData, hiddenSkills: ['藏'], store: { update } as never });
  place(join(userData, 'skills/a.md'), '---\nname: 周报\n---\n旧的');
  // Has the same name as the skill in the app folder; the expected text and source show that the
  // workspace wins.
  place(join(workDir, '.claude/skills/a/SKILL.md'), '---\nname: 周报\n---\n写三段');
  place(join(userData, 'skills/b.md'), '---\nname: 海报\n---\n先问喜欢什么风格');
  place(join(userData, 'skills/藏.md'), 'x');
  const use = (skill_name: string) => new SkillTool().call({ skill_name }, context);
  // The pattern is anchored at the skill's first words, so frontmatter that slipped into the
  // instructions would fail it.
  expect((await use('周报')).data).toMatchObject({
    source: '工作区',
    instructions: expect.stringMatching(/^写三段\n\n---\n[\s\S]*你已加载技能「周报」。[\s\S]*不要中途停止/),
  });
  expect((await use('海报')).data).toMatchObject({ instructions: expect.stringContaining('**停下来等待用户回复**') });
  // Has no frontmatter, so it is called by its file name, and none of the Chinese words that mark
  // a skill as interactive. It must still be told to wait for answers.
  place(join(userData, 'skills/poster.md'), 'Ask the user which look they prefer');
  expect((await use('poster')).data).toMatchObject({ instructions: expect.stringContaining('停下来等待用户回复') });
  place(join(userData, 'skills/pdf/SKILL.md'), '运行 `python scripts/fill.py`');
  place(join(userData, 'skills/pdf/scripts/fill.py'), 'x');
  // The line breaks on both sides make sure that the full path stands in a list line of its own,
  // not merely somewhere in the text.
  expect((await use('pdf')).data).toMatchObject({
    instructions: expect.stringContaining(`\n- ${join(userData, 'skills/pdf/scripts/fill.py')}\n`),
  });
  expect(await use('藏')).toMatchObject({ success: false, error: '未找到技能：藏。请检查技能名称是否正确。' });
  // The first recorded call belongs to 周报. Its change function is run on a made-up earlier state,
  // to prove that entries of other skills survive.
  const [key, change] = update.mock.calls[0]!;
  expect([key, change({ 别的: {} })]).toEqual([
    'agentSkillMeta',
    { 别的: {}, 周报: expect.objectContaining({ source: 'workspace', name: '周报' }) },
  ]);
});

// Rows without a third value use the valid default content, so it is the name that gets them
// refused. The rest have a good name and faulty content: 18 characters are too short, and
// frontmatter has to be both opened and closed.
test.each([
  ['', '技能名称无效'],
  [':', '技能名称无效'],
  ['nul', '「nul」是 Windows 保留名称'],
  ['...', '保留名称'],
  ['好', '技能内容过短', '---\n12345678901234'],
  ['好', '必须以 YAML frontmatter 开头', '---\nname: 好\ndescription: 没有结束的一段很长很长的话'],
  ['好', '必须以 YAML frontmatter 开头', '没有开头的一段很长很长很长很长很长很长很长的话'],
])('a skill called "%s" is refused: %s', async (skill_name, error, content = '---\nname: 好\n---\n照着做就好了') => {
  const { userData } = agentContext();
  const result = await new CreateSkillTool().call({ skill_name, content }, toolContext({ appDataDir: userData }));
  expect(result).toMatchObject({ success: false, error: expect.stringContaining(error) });
});

test('a new skill can be called by the name that it is told to have', async () => {
  const { userData, workDir } = agentContext();
  const context = toolContext({ workDir, appDataDir: userData, store: { update() {} } as never });
  const content = '\n---\nname: 周报/月报\n---\n照着模板写，分成三段';
  const { data } = await new CreateSkillTool().call({ skill_name: '周报/月报', content }, context);
  // The name is taken from the tool's answer, not from the request, since a name with a slash may
  // not be kept as typed. What the answer says is what has to work in the next call.
  const { skill_name } = data as { skill_name: string };
  expect(await new SkillTool().call({ skill_name }, context)).toMatchObject({ success: true });
  // Saving under a hidden name succeeds, but the message has to say that the skill cannot be
  // called yet.
  const hidden = await new CreateSkillTool().call({ skill_name, content }, { ...context, hiddenSkills: [skill_name] });
  expect(hidden.data).toMatchObject({ message: expect.stringContaining('现在还不能调用') });
  // A workspace skill of the same name would be loaded instead of the saved one, so the answer
  // must mention it.
  place(join(workDir, '.claude/skills/own/SKILL.md'), `---\nname: ${skill_name}\n---\n工作区的`);
  const shadowed = await new CreateSkillTool().call({ skill_name, content }, context);
  expect(shadowed.data).toMatchObject({ message: expect.stringContaining('工作区里有同名的技能') });
});

test('the agent saves a skill once the user allows it, in the place of the one with its name', async () => {
  const app = agentContext();
  // The folder is called weekly and the skill 周报, so the file can be found by the name inside it
  // but not by its path.
  const old = join(app.userData, 'skills/weekly/SKILL.md');
  place(old, '---\nname: 周报\n---\n旧的');
  const content = '---\nname: 周报\ndescription: 每周一写\n---\n新的做法，分三段';
  // Two scripted replies: the first asks for the tool, the second ends the run after the tool's
  // result. The name is sent with a slash and still has to reach the existing 周报.
  server.answer({ calls: [{ name: 'create_skill', args: { skill_name: '周/报', content } }] }, { text: ['好了'] });
  const toolRegistry = new ToolRegistry();
  toolRegistry.register(new CreateSkillTool());
  const { runtime, next } = agentRun(server, { app, toolRegistry });
  // Not awaited yet, because the run halts until the confirmation below is resolved; waiting here
  // would hang the test.
  const run = runtime.run('存下来');
  expect(await next('confirm_request')).toMatchObject({ toolName: 'create_skill', riskLevel: 'high' });
  // The old text is still in place while the question is open, so the write depends on the answer.
  expect(readFileSync(old, 'utf8')).toContain('旧的');
  runtime.resolveConfirmation(true);
  await run;
  expect(readFileSync(old, 'utf8')).toBe(content);
});

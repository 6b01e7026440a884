/*
 * Pins down what a confirmation card says for one request after the other: its title, path,
 * description, preview, warnings and what may be granted for the session. `request` fills in an
 * ordinary request of medium risk, `table` and `lines` make long contents, and the table of cases
 * names only the fields that matter to each. The shared body at the end builds the card, lays its
 * first call over it and matches the expected part. It then asks again at the cautious level,
 * where no case may offer a grant.
 */
import { expect, test } from 'vitest';
import type { CronJob } from '../../../shell/store/shared/records';
import { changedLines } from '../../tools/files/shared/line-changes';
import { type ConfirmRequest, confirmationOf } from './confirmation';

/**
 * `more` is spread last, so a case can replace any default, the risk and the reason among them.
 * The reason matters to the description: at medium risk one that differs from the tool's own is
 * put in front of it. That is why the server's tool `run` is matched only by how its description
 * ends, while edits and writes are matched whole.
 */
const request = (toolName: string, category: ConfirmRequest['category'], more: Partial<ConfirmRequest> = {}) => ({
  type: 'confirm_request' as const,
  confirmId: '1',
  toolName,
  category,
  riskLevel: 'medium' as const,
  reason: '会修改或创建文件',
  args: {},
  ...more,
});
/**
 * Forty rows whose cells all end in `end`; row 30 holds `of30` and the others 元. With "|" and "8"
 * row 30 is "|30|8|", with " |" and "35" it is "|30 |35 |". Comparing two such tables makes all
 * rows differ by their blanks but only row 30 by what it says, and the card must show that one
 * before row 0.
 */
const table = (end: string, of30: string): string =>
  Array.from({ length: 40 }, (_, at) => `|${at}${end}${at === 30 ? of30 : '元'}${end}`).join('\n');
/**
 * Numbered from 0, so `lines(31)` ends with 第30行 and `lines(41)` holds a 第40行.
 */
const lines = (count: number): string => Array.from({ length: count }, (_, at) => `第${at}行`).join('\n');

// The lengths count the closing note as well. A new file of 31 lines shows 30 and the note at
// index 30. A change from 3023 lines to one shows 12 old lines, the new one and the note, which
// makes 14 and puts the note at index 13. A folder of 30 files with two names leaves 28 to
// mention. For a replacement the old text, the new text and two files make 4 lines. Where `grant`
// is null, the user can say yes to this one request but not to the rest of the session.
test.each<[string, ConfirmRequest, object]>([
  [
    'a long file shows its first 30 lines',
    request('file_write', 'write', { args: { path: 'a.txt', content: lines(31) } }),
    {
      title: '写入文件',
      path: 'a.txt',
      impact: '写入 31 行',
      look: 'write',
      warnings: [],
      preview: expect.objectContaining({ length: 31, 30: { sign: ' ', text: '... 共 31 行，仅显示前 30 行' } }),
      grant: { category: 'write', label: '本次会话均允许写入' },
    },
  ],
  [
    'lines are counted as in the result',
    request('file_write', 'write', { args: { path: 'a\u202E\n.txt', content: 'a\r\nb\r\n' } }),
    { path: 'a‹U+202E›‹U+000A›.txt', description: '将写入 2 行内容到该文件', impact: '写入 2 行' },
  ],
  [
    'a file that is there says how much of it goes, and what',
    request('file_write', 'write', {
      args: { path: 'b.md', file_path: 'README.md', content: '一\n二' },
      replaced: { amount: '3024 行', changes: changedLines(lines(3023), '二') },
    }),
    {
      title: '覆盖文件',
      path: 'README.md',
      description: '原有内容（3024 行）会被新的 2 行整个替换',
      preview: expect.objectContaining({
        length: 14,
        0: { sign: '-', text: '第0行' },
        1: { sign: '+', text: '二' },
        13: { sign: ' ', text: '... 共 3023 行，仅显示前 12 行' },
      }),
      action: '覆盖',
    },
  ],
  [
    'a folder says what goes with it',
    request('file_delete', 'delete', {
      args: { path: '照片' },
      reason: '',
      folder: { count: 30, names: ['一月/1.jpg', '一月/2.jpg'] },
    }),
    {
      title: '删除文件夹',
      path: '照片',
      description: '里面的 30 个文件会一起删除，请确认都不再需要',
      preview: [
        { sign: '-', text: '一月/1.jpg' },
        { sign: '-', text: '一月/2.jpg' },
        { sign: ' ', text: '… 还有 28 个' },
      ],
    },
  ],
  [
    'a file that stays as it is loses nothing',
    request('file_write', 'write', {
      args: { path: 'a', content: '一' },
      replaced: { amount: '1 行', changes: [] },
    }),
    { title: '覆盖文件', description: '除了空行和换行，和原来的 1 行一样', previewTitle: '全部参数' },
  ],
  [
    'a file that only grows shows what is added',
    request('file_write', 'write', {
      args: { path: 'a', content: '一\n二' },
      replaced: { amount: '1 行', changes: changedLines('一', '一\n二') },
    }),
    { preview: [{ sign: '+', text: '二' }] },
  ],
  [
    'of a table that is spaced anew, what differs comes first',
    request('file_write', 'write', {
      args: { path: 'a', content: '-' },
      replaced: { amount: '41 行', changes: changedLines(table('|', '8'), table(' |', '35')) },
    }),
    {
      preview: expect.objectContaining({
        0: { sign: '-', text: '|30|8|' },
        1: { sign: '+', text: '|30 |35 |' },
        2: { sign: '-', text: '|0|元|' },
      }),
    },
  ],
  [
    'a skill that takes the place of another names it',
    request('create_skill', 'write', {
      args: { skill_name: '周报', content: '一\n二' },
      replaced: { amount: '1 行', changes: [{ before: '旧', after: '二' }] },
    }),
    { title: '覆盖技能', path: '周报', description: '原有内容（1 行）会被新的 2 行整个替换', action: '覆盖' },
  ],
  [
    'who is asked for once sees why',
    request('file_read', 'read', { args: { file_path: '.netrc' }, reason: '会显示存着密钥的文件' }),
    { badge: '读取', title: '读取文件', path: '.netrc', description: expect.stringMatching(/^会显示存着密钥的文件。/) },
  ],
  [
    'all that will be installed is listed',
    request('package_install', 'exec', { args: { packages: lines(41).split('\n') } }),
    { title: '安装依赖', path: '41 个', preview: expect.arrayContaining([{ sign: ' ', text: '第40行' }]) },
  ],
  ...(
    [
      ['cron', '30 8 * * 1-5', '每周一、二、三、四、五 08:30，提醒你'],
      ['every', '120', '每 2 小时，提醒你'],
      ['at', '明天下午3点', '明天下午3点，提醒你'],
    ] as const
  ).map(([type, spec, description]): [string, ConfirmRequest, object] => [
    `when a new job comes: ${spec}`,
    request('automation', 'automation', {
      riskLevel: 'high',
      args: {
        action: 'create',
        job: { name: '吃药', type, spec, executor: 'notify', payload: { title: '该吃药了', body: '饭后' } },
      },
    }),
    {
      title: '新建定时任务',
      path: '吃药',
      description,
      preview: ['该吃药了', '饭后'].map((text) => ({ sign: ' ', text })),
    },
  ]),
  [
    'a job goes by its name',
    request('automation', 'automation', { args: { action: 'delete', jobId: 'cj_1' } }),
    { title: '删除定时任务', path: '喝水提醒', preview: [] },
  ],
  [
    'sub-agents are no commands, and what they are to do is there to read',
    request('run_subagent', 'exec', { args: { mode: 'parallel', tasks: [{ prompt: '查\n甲' }, { prompt: '查乙' }] } }),
    {
      badge: '委派',
      title: '分派子任务',
      impact: '',
      grant: null,
      preview: ['1. 查', '甲', '2. 查乙'].map((text) => ({ sign: ' ', text })),
    },
  ],
  [
    'the super tool goes by its name, and its task is there to read',
    request('claude_code', 'external', { args: { prompt: '做个\n主页', system_prompt: '快', work_dir: 'web' } }),
    { title: '交给超级工具', path: 'web', preview: ['做个', '主页', '快'].map((text) => ({ sign: ' ', text })) },
  ],
  [
    'to allow that a job is deleted allows no commands',
    request('automation', 'exec', { args: { action: 'delete', jobId: 'cj_1' } }),
    { title: '删除定时任务', impact: '', grant: null },
  ],
  [
    'what happens on a page is said by the names that stand there',
    request('browser', 'browser', {
      args: { action: 'click', selector: 'ref=e12' },
      target: '提交',
      site: 'a.example',
      reason: '浏览器操作',
    }),
    {
      title: '点击网页上的「提交」',
      description: '在 a.example 上',
      preview: [],
      grant: { category: 'browser', label: '本次会话均允许操作网页' },
    },
  ],
  [
    'a replacement names its files',
    request('search_replace', 'write', { args: { search: '旧', replace: '新' }, paths: ['a.md', 'b.md'] }),
    {
      title: '在 2 个文件里替换文字',
      path: '',
      preview: expect.objectContaining({ length: 4, 3: { sign: ' ', text: 'b.md' } }),
    },
  ],
  [
    'a move says where to',
    request('file_move', 'write', { args: { source: 'a/x.txt', destination: 'b/x.txt' } }),
    { title: '把 a/x.txt 移到 b/x.txt', preview: [] },
  ],
  [
    'an edit shows both sides',
    request('file_edit', 'write', { args: { file_path: 'a', old_string: '旧', new_string: '新\n行' }, agentId: 'x' }),
    { badge: '子任务 · 写入', description: '替换 1 行 → 2 行', preview: expect.objectContaining({ length: 3 }) },
  ],
  [
    'a long edit says how much it replaces, and that not all of it is shown',
    request('file_edit', 'write', { args: { file_path: 'a', old_string: lines(40), new_string: '新' } }),
    {
      description: '替换 40 行 → 1 行',
      preview: expect.objectContaining({ length: 14, 13: { sign: ' ', text: '... 共 40 行，仅显示前 12 行' } }),
    },
  ],
  [
    'what has no preview shows all that it is called with',
    request('mcp__disk__run', 'mcp:disk', { args: { line: 'rm -rf /', description: '看看目录' }, server: '硬盘' }),
    {
      title: '使用 硬盘 的 run',
      description: expect.stringMatching(/看看目录$/),
      previewTitle: '全部参数',
      preview: [{ sign: ' ', text: 'line：rm -rf /' }, expect.anything()],
    },
  ],
  [
    'a deletion says what becomes of the file, and once',
    request('file_delete', 'delete', {
      riskLevel: 'high',
      reason: '会把文件或文件夹移入系统回收站',
      args: { path: 'a' },
    }),
    { look: 'delete', sign: '✕', action: '删除', warnings: ['会把文件或文件夹移入系统回收站'], grant: null },
  ],
  [
    'a dangerous command can’t be granted',
    request('bash', 'high_exec', { riskLevel: 'high', args: { command: 'git push' } }),
    { look: 'high', sign: '✓', impact: '终端命令', grant: null, warnings: expect.objectContaining({ length: 2 }) },
  ],
  [
    'a server goes by the name that the user gave it',
    request('mcp__a__b', 'mcp:my_notes', { server: '我的笔记', riskLevel: 'high' }),
    { grant: { category: 'mcp:my_notes', label: '本次会话均允许 我的笔记 的 MCP 工具' } },
  ],
])('%s', (_what, asked, expected) => {
  // The only scheduled job. The cases that delete `cj_1` expect its name as their path, so the id
  // must be the same there. The cast is needed because just the two fields are given.
  const jobs = [{ id: 'cj_1', name: '喝水提醒' }] as CronJob[];
  // Fields of the card and of its first call end up side by side in one object, so that a case can
  // name `badge` or `grant` next to `title` or `preview`. `toMatchObject` ignores fields that a
  // case leaves out, but an array given literally must agree in length: `preview: []` means that
  // there is none.
  const { calls, ...card } = confirmationOf(asked, 'normal', jobs);
  expect({ ...card, ...calls[0] }).toMatchObject(expected);
  // Asked without jobs this time, as the grant doesn't depend on them. The cases that offer one at
  // the normal level, such as the new file or the click on a page, must lose it here.
  expect(confirmationOf(asked, 'cautious').grant).toBeNull();
});

// One run of the agent for `bench/agent.ts`. Prints when each tool call began and ended, and which turns shortened the
// conversation. Arguments: the model server's address, the model's name, characters of earlier conversation, how many skills there are.
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { ToolRegistry } from '../../src/agent/tools/main/registry';
import { Tool } from '../../src/agent/tools/main/tool';
import { agentContext, agentRun, apiConfigOf } from '../../testing/agent-run';
import { sharedNow } from '../harness/clock';

const [url = '', model = '', earlier = '0', skills = '0'] = process.argv.slice(2);
const TURN = 2000; // characters of an earlier message
const LINE = 'export const total = (items: Item[]) => items.reduce((sum, { price }) => sum + price, 0);\n';

/** Their descriptions are as long as those of the real ones. */
const toolRegistry = new ToolRegistry();
for (let i = 0; i < 40; i++)
  toolRegistry.register(
    new Tool({
      name: i === 0 ? 'file_read' : `tool_${i}`,
      description: LINE.repeat(10),
      implementation({ length }) {
        const began = sharedNow();
        const text = LINE.repeat(Math.ceil(Number(length) / LINE.length)).slice(0, Number(length));
        console.log(JSON.stringify({ began, ended: sharedNow() }));
        return text;
      },
    }),
  );
const server = { url };
const app = agentContext({ userData: { occupation: '程序员' }, userName: '小林' });
for (let i = 0; i < Number(skills); i++) {
  const folder = join(app.userData, 'skills', `skill-${i}`);
  mkdirSync(folder, { recursive: true });
  writeFileSync(
    join(folder, 'SKILL.md'),
    `---\nname: skill-${i}\ndescription: 整理第 ${i} 类文件\n---\n${LINE.repeat(100)}`,
  );
}
let turn = 0;
const { runtime } = agentRun(server, {
  app,
  toolRegistry,
  maxTurns: 100,
  timeout: 600_000,
  sessionsDir: `${app.userData}/agent-sessions`,
  apiConfig: { ...apiConfigOf(server), model },
  onProgress(event) {
    if (event.type === 'turn_start') turn = event.turns;
    if (event.type === 'auto_compress') console.log(JSON.stringify({ shortened: turn }));
  },
});
const history = Array.from({ length: Number(earlier) / TURN }, (_, i) => ({
  role: i % 2 ? ('assistant' as const) : ('user' as const),
  content: `${i} ${'之前聊过的内容。'.repeat(TURN / 8)}`.slice(0, TURN),
}));
const result = await runtime.run('把这个项目整理一遍', history);
if (!result.success) throw new Error(result.error);
process.exit();

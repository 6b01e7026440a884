import { byId, el } from '../../../base/dom/page/elements';
import { modules } from '../../../shell/modules/page/modules';
import type { Route } from '../../../shell/ui/page/api';

interface Destination {
  label: string;
  route: [module: Route, subModule?: string];
  /** One of these, separated by blanks, is enough; the pieces around "…" stand in this order on one line. */
  forms: string;
}

const DESTINATIONS = new Map<string, Destination>(
  Object.entries({
    'nav-task': {
      label: '查看任务清单',
      route: ['memo', 'task'],
      forms: '查看…任务 任务清单 待办列表 管理任务 过…期…任务',
    },
    'nav-diary': { label: '去写日记', route: ['memo', 'diary'], forms: '写…日记 记录…日记 写篇日记 记日记 去写' },
    'nav-finance': { label: '查看记账本', route: ['finance', 'daily'], forms: '查看…账 记账 财务 收支明细 消费记录' },
    'nav-study': { label: '查看学习进度', route: ['study'], forms: '学习…目标 学习进度 学习规划 查看学习 学习节奏' },
    'nav-stickynotes': { label: '查看便利贴', route: ['stickynotes'], forms: '便利贴 查看便利贴 想法管理 便签' },
    'nav-challenge': { label: '查看挑战', route: ['challenge'], forms: '挑战 成就 打卡' },
  }),
);

function holds(line: string, form: string): boolean {
  let end = 0;
  return form.split('…').every((piece) => {
    const at = line.indexOf(piece, end);
    end = at + piece.length;
    return at >= 0;
  });
}

/** The ids of the tools that a reply speaks of. */
export function destinationsIn(text: string): string[] {
  const lines = text.split('\n');
  return [...DESTINATIONS]
    .filter(([, { forms }]) => forms.split(' ').some((form) => lines.some((line) => holds(line, form))))
    .map(([id]) => id);
}

function navigateFromAI(id: string): void {
  const destination = DESTINATIONS.get(id);
  if (destination) modules.Router?.navigateTo(...destination.route);
}

/** Puts buttons that open these tools under the newest message. */
export function renderInlineActions(text: string): void {
  const list = byId('ai-messages');
  const ids = destinationsIn(text);
  if (!list || ids.length === 0) return;
  const buttons = ids.map((id) => {
    const button = el('button', { class: 'btn btn-sm', type: 'button' }, DESTINATIONS.get(id)!.label);
    button.addEventListener('click', () => navigateFromAI(id));
    return button;
  });
  list.append(el('div', { class: 'ai-destinations' }, ...buttons));
}

import { byId, el } from '../../../base/dom/page/elements';
import type { Route } from '../../../shell/ui/page/api';
import { Router } from '../../../shell/ui/page/router';
import { textButton } from '../../../shell/ui/page/text-button';

interface Destination {
  label: string;
  route: [module: Route, subModule?: string];
  /** One of these, separated by blanks, is enough; the pieces around "…" stand in this order on one line. */
  forms: string;
}

const DESTINATIONS: readonly Destination[] = [
  {
    label: '查看任务清单',
    route: ['memo', 'task'],
    forms: '查看…任务 任务清单 待办列表 管理任务 过…期…任务',
  },
  { label: '去写日记', route: ['memo', 'diary'], forms: '写…日记 记录…日记 写篇日记 记日记 去写' },
  { label: '查看记账本', route: ['finance', 'daily'], forms: '查看…账 记账 财务 收支明细 消费记录' },
  { label: '查看学习进度', route: ['study'], forms: '学习…目标 学习进度 学习规划 查看学习 学习节奏' },
  { label: '查看便利贴', route: ['stickynotes'], forms: '便利贴 查看便利贴 想法管理 便签' },
  { label: '查看每日一省', route: ['memo', 'reflection'], forms: '每日一省' },
  { label: '查看挑战', route: ['challenge'], forms: '挑战 成就 打卡' },
];

function holds(line: string, form: string): boolean {
  let end = 0;
  return form.split('…').every((piece) => {
    const at = line.indexOf(piece, end);
    end = at + piece.length;
    return at >= 0;
  });
}

/** The tools that a reply speaks of. */
export function destinationsIn(text: string): Destination[] {
  const lines = text.split('\n');
  return DESTINATIONS.filter(({ forms }) => forms.split(' ').some((form) => lines.some((line) => holds(line, form))));
}

/** Puts buttons that open these tools under the newest message. */
export function renderInlineActions(text: string): void {
  const buttons = destinationsIn(text).map(({ label, route }) => textButton(label, () => Router.navigateTo(...route)));
  if (buttons.length > 0) byId('ai-messages')?.append(el('div', { class: 'ai-destinations' }, ...buttons));
}

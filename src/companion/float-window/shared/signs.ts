import type { FloatRoute, PetBusDetail } from '../../../shell/bridge/shared/types';
import type { PetBehavior } from '../../../shell/store/shared/records';

/** What the companion holds up, and where a click on it leads. */
export interface Sign {
  text: string;
  route: FloatRoute;
  /** The switch that forbids it. */
  kind: keyof PetBehavior['placard'];
}

export const TASK_DONE: Sign = { text: '活儿干完啦\n去看看？', route: 'agent', kind: 'agent' };

export function signOf(event: PetBusDetail): Sign | null {
  switch (event.type) {
    case 'placard_task':
      return { text: `有${event.payload?.count ?? 0}条任务\n逾期啦`, route: 'calendar', kind: 'tasks' };
    case 'placard_today':
      return { text: `今天还有\n${event.payload?.count ?? 0}件到期哦`, route: 'calendar', kind: 'calendar' };
    case 'placard_birthday':
      return { text: '今天生日呀\n生日快乐！', route: 'calendar', kind: 'calendar' };
    default:
      return null;
  }
}

/** Full-width characters that a line of the board has room for; others take half. */
const LINE = 5.5;
const LINES = 2;

/** The text as it fits on the board; what is too long ends there. */
export function signLines(text: string): string[] {
  const lines = text.split('\n').flatMap((line) => {
    const parts = [''];
    let width = 0;
    for (const character of line) {
      const room = character.codePointAt(0)! > 0x2e80 ? 1 : 0.5;
      if (width + room > LINE) {
        parts.push('');
        width = 0;
      }
      parts[parts.length - 1] += character;
      width += room;
    }
    return parts;
  });
  return lines.slice(0, LINES);
}

import { byId, el } from '../../../../base/dom/page/elements';
import { tasks } from '../tasks/running-tasks';

const SHOWN_MS = 3000;

let timer: ReturnType<typeof setTimeout> | undefined;

/** Above the box; takes no room while it is empty. One item of each kind. */
function show(kind: string, ...content: (Node | string)[]): void {
  clear(kind);
  byId('agent-status-bar')?.append(el('span', { class: 'agent-status-item', 'data-status-kind': kind }, ...content));
}

function clear(kind: string): void {
  byId('agent-status-bar')?.querySelector(`[data-status-kind="${kind}"]`)?.remove();
}

/** A command has run. */
export function showCommandStatus(text: string): void {
  show('command', text);
  clearTimeout(timer);
  timer = setTimeout(() => clear('command'), SHOWN_MS);
}

/** Says while a task makes room in its model's memory. */
export function followCompression(): void {
  tasks.onEvent.add((event) => {
    if (event.agentId) return;
    if (event.type === 'compress_start') {
      const reason = event.reason ? `·${event.reason}` : '';
      show('compress', el('i', { class: 'agent-status-spinner' }), `正在压缩上下文${reason}`);
    } else if (event.type === 'auto_compress') clear('compress');
  });
  tasks.onEnd.add(() => clear('compress'));
}

import { byId } from '../../../../base/dom/page/elements';
import { suggestText } from '../../../../shell/ui/page/conversation/box-text';
import { Router } from '../../../../shell/ui/page/router';
import { showToast } from '../../../../shell/ui/page/toast';

/** Opens the page with a task in its box. Nothing is sent: the user looks at it first. */
export function prefillTask(task: string): void {
  const box = byId('agent-input', HTMLTextAreaElement);
  if (!box || typeof task !== 'string' || !task) return;
  Router.navigateTo('agent');
  suggestText(box, task);
  showToast('已为你填好任务，核对后点「发送」即可执行', 'info');
}

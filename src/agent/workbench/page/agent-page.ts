import { publish } from '../../../shell/modules/page/modules';
import { Store } from '../../../shell/store/page/store';
import { registerPage } from '../../../shell/ui/page/pages';
import { keepUnderway } from '../../../shell/ui/page/underway';
import { initInputBox } from './composer/input-box';
import { conversation } from './conversations/conversation';
import { prefillTask } from './tasks/prefill';
import { tasks } from './tasks/running-tasks';
import { initTranscript, transcript } from './transcript/message-list';

/** Binds the page's parts, each once. */
function start(): void {
  initTranscript();
  initInputBox({ act: () => {}, action: () => ({ label: '发送', title: '发送' }) });
  void conversation.open(Store.load('agentCurrentSession', 'default'));
}

export function registerAgentPage(): void {
  publish('AgentModule', { prefillTask });
  keepUnderway(() => tasks.isRunning);
  registerPage({ route: 'agent', start, scroll: () => transcript.newest.jump() });
}

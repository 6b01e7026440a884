import { bridge } from '../../../shell/bridge/page/bridge';
import { modules } from '../../../shell/modules/page/modules';
import { showNotice } from '../../../shell/ui/page/notices';

/** The agent, its scheduler and the heartbeat say something: whatever runs, and on whichever page the user is. */
export function followAgentNotices(): void {
  bridge?.ipc.on('agent-progress', (event) => {
    if (event.type !== 'notify') return;
    const { title, body, conversation, stays } = event;
    const open = conversation ? () => modules.AgentModule?.openConversation(conversation) : undefined;
    void showNotice(title, body, open, stays);
  });
}

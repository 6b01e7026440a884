import { registerLater } from '../../../shell/modules/page/later';
import { registerPage } from '../../../shell/ui/page/pages';

export function registerConversation(): void {
  registerLater({
    name: '聊天',
    load: () => import('./chat-page').then(({ registerChatPage }) => registerChatPage()),
    entries: ['sendMessage', 'refreshAIView'],
  });
  registerPage({ route: 'ai', section: 'ai-module', later: '聊天', isByModel: true });
}

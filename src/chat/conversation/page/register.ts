/*
 * Registers the chat without importing its page, which comes in only once `load` runs; the route's
 * `later` repeats the loader's name '聊天', so change both together.
 */
import { registerLater } from '../../../shell/modules/page/later';
import { publish } from '../../../shell/modules/page/modules';
import { registerPage } from '../../../shell/ui/page/pages';
import { guidedTalk } from './guided-talk';

export function registerConversation(): void {
  publish('guidedTalk', guidedTalk);
  registerLater({
    name: '聊天',
    load: () => import('./chat-page').then(({ registerChatPage }) => registerChatPage()),
    entries: ['sendMessage', 'refreshAIView'],
  });
  registerPage({ route: 'ai', section: 'ai-module', later: '聊天', isByModel: true });
}

import { modules } from '../../../shell/modules/page/modules';
import type { KnowledgeCard } from '../../../shell/store/shared/records';
import { Router } from '../../../shell/ui/page/router';
import { showToast } from '../../../shell/ui/page/toast';
import { isAttachable } from '../shared/card';
import { cardToQuoteText, chipLabel } from '../shared/quote';
import { findCardById } from './cards';

export type Target = 'chat' | 'agent';

/** As the user reads them: the page, and what goes out from there. */
export const TARGETS = {
  chat: { name: 'Chat', route: 'ai', box: 'ai-input', carrier: '消息' },
  agent: { name: 'Agent', route: 'agent', box: 'agent-input', carrier: '任务' },
} as const;

/** Hangs a card onto the next message or task. false: refused, and the user was told; undefined: nobody is there. */
export function addQuote(target: Target, card: KnowledgeCard): boolean | undefined {
  const quote = [cardToQuoteText(card), chipLabel(card)] as const;
  return target === 'agent' ? modules.AgentScope?.addAgentQuote?.(...quote) : modules.addAIQuote?.(...quote);
}

export const tellMissing = (target: Target): void => showToast(`${TARGETS[target].name} 组件未就绪`, 'error');

/** Goes to the page and attaches the card there. */
export function sendCardTo(target: Target, id: string): void {
  const card = findCardById(id);
  if (!isAttachable(card)) {
    if (card) showToast('待补卡还没有可贴的内容', 'warning');
    return;
  }
  const { route, carrier } = TARGETS[target];
  Router.navigateTo(route);
  const isAdded = addQuote(target, card);
  if (isAdded === undefined) tellMissing(target);
  else if (isAdded) showToast(`已挂上《${card.title}》，随下条${carrier}发出`);
}

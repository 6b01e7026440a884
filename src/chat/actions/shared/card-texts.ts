import type { ChatAction } from './actions';

interface CardTexts {
  title: string;
  confirm: string;
  /** Nothing but deletions. */
  onlyDeletes: boolean;
  /** "" when nothing is removed. */
  hint: string;
}

/** What the card asks, by what its actions do: delete, hand over to the agent, or write. */
export function cardTexts(actions: readonly ChatAction[]): CardTexts {
  const types = actions.map(({ type }) => (typeof type === 'string' ? type : ''));
  const deletes = types.some((type) => type.startsWith('delete_'));
  const delegates = types.includes('invoke_agent');
  const writes = types.some((type) => type && type !== 'invoke_agent' && !type.startsWith('delete_'));
  const hint = deletes ? '删掉的会放进回收站，还能找回来' : '';
  const texts = (title: string, confirm: string) => ({ title, confirm, onlyDeletes: deletes && !writes, hint });

  if (delegates && !deletes && !writes) return texts('✦ 识别到以下任务，交给 Agent 执行？', '交给 Agent');
  if (deletes && writes) return texts('✦ 识别到以下操作，确认执行？', '确认写入');
  if (deletes) return texts('✦ 识别到以下删除操作，确认删除？', '确认删除');
  return texts('✦ 识别到以下内容，确认写入？', '确认写入');
}

import type { Needs } from './care';

/**
 * The pet's state in a sentence for the system prompts of chat and agent; empty before it has started. `isBadTime`: nobody
 * wants to hear of it now.
 */
export function stateLine(needs: Needs | undefined, isBadTime = false): string {
  if (!needs) return '';
  const { hunger, mood, energy } = needs;
  const feeling = mood >= 70 ? '心情很好' : mood >= 40 ? '心情平稳' : '心情有点低落';
  const state = `【Lorwen的当前状态】饱食度${hunger}，心情${mood}，精力${energy}，${feeling}。`;
  if (isBadTime) return `${state}（现在别提这些，除非用户问起。）`;
  return [
    state,
    hunger < 30 ? '她有点饿了，想被投喂。' : '',
    energy < 30 ? '她精力不足，想休息一下。' : '',
    '（在回复中自然地带上这种状态，但不要机械罗列数值。）',
  ].join('');
}

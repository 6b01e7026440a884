import { el } from '../../../base/dom/page/elements';
import { showToast } from '../../../shell/ui/page/toast';
import { type Interaction, NEED_LABELS, NEEDS, type Needs, type Refusal } from '../shared/care';
import { withInteraction } from '../shared/deeds';
import { react, shownPet } from './mood';
import { currentPet, setPet } from './pet';
import { say } from './quote';

const FLOAT_MS = 2000;

const HINTS: Partial<Record<Refusal['reason'], string>> = {
  cap: '今天的次数用完啦，明天再来吧',
  'food-cap': '这种吃得太多了，换一种吧',
  cooling: '等一下，我还没消化好～',
};

/** Feeds, pets or plays with the pet and shows how it likes that. False: not now, which it says unless `silent`. */
export function careFor(type: Interaction, foodId: string | null = null, silent = false): boolean {
  const pet = currentPet();
  if (!pet) return false;
  const result = withInteraction(pet, type, foodId, new Date());
  if ('reason' in result) {
    const hint = HINTS[result.reason];
    if (hint && !silent && !say(hint)) showToast(hint, 'info');
    return false;
  }
  setPet(result.pet, () => floatChanges(result.done.deltas));
  react(type);
  say(result.done.line);
  return true;
}

/** What changed, rising beside the pet's head, where neither ears nor its words are in the way. */
function floatChanges(deltas: Partial<Needs>): void {
  const stage = shownPet()?.el;
  const lines = NEEDS.filter((need) => deltas[need]).map((need) => {
    const delta = deltas[need]!;
    const text = `${NEED_LABELS[need]} ${delta > 0 ? '+' : '−'}${Math.abs(delta)}`;
    return el('div', { class: `pet-stat-line ${delta > 0 ? 'up' : 'down'}` }, text);
  });
  if (!stage || lines.length === 0) return;
  const { left, top, width, height } = stage.getBoundingClientRect();
  const box = el('div', { class: 'pet-stat-float' }, ...lines);
  box.style.left = `${left + width * 0.94}px`;
  box.style.top = `${top + height * 0.1}px`;
  document.body.append(box);
  setTimeout(() => box.remove(), FLOAT_MS);
}

/*
 * Asks for the mood of a day and celebrates the check-in that comes with it. A press on a mood
 * saves it through `CalendarMood`, waits for the dialog to close on the finished write, and only
 * then plays the celebration and calls `onSaved`. `celebrateCheckin` also stands alone, for
 * check-ins made without a mood.
 */
import { html, render } from 'lit-html';
import { byId, setText } from '../../../base/dom/page/elements';
import { keeping } from '../../../shell/store/page/keep';
import type { Day, MoodKey } from '../../../shell/store/shared/records';
import { Dialog } from '../../../shell/ui/page/dialog';
import { Motion } from '../../../shell/ui/page/motion/motion';
import { onNewDay } from '../../../shell/ui/page/new-day';
import { checkinMilestone } from '../shared/check-ins';
import { MOOD_KEYS, MOODS, type Mood } from '../shared/moods';
import { randomQuote } from '../shared/quotes';
import { CalendarMood } from './moods';

interface MoodPickerOptions {
  title?: string;
  /** Runs last, once the mood is stored. */
  onSaved?: (streak: number) => void;
}

interface Burst {
  type: 'confetti' | 'bubble' | 'glow';
  colors: string[];
}

const BRIGHT: Burst = {
  type: 'confetti',
  colors: ['#F5A623', '#FF6B6B', '#FFD93D', '#FF8C42', '#FF6F91', '#F9C74F'],
};
const CALM: Burst = { type: 'bubble', colors: ['#7EB8D8', '#A8D8EA', '#B8D4E3', '#9CC3D5', '#C5E1F0'] };
const LOW: Burst = { type: 'glow', colors: ['#B8A99A', '#C4B5A6', '#D4C5B6', '#A89888', '#C9BAA8'] };
/**
 * Moods not listed here get `LOW` when the celebration is drawn, so a new mood needs an entry only
 * if it should look different.
 */
const BURSTS: { [key in MoodKey]?: Burst } = {
  happy: BRIGHT,
  surprised: BRIGHT,
  expectant: BRIGHT,
  positive: BRIGHT,
  love: BRIGHT,
  grateful: BRIGHT,
  calm: CALM,
  bored: CALM,
  confused: CALM,
};

const dialog = new Dialog('mood-select-modal');

/** What it asks about "今日" or "昨天" is over with the day. */
export const initMoodPicker = (): void => void onNewDay(() => dialog.close());

/**
 * An empty list of sub-emotions gives an empty text, not the description: `??` steps in only where
 * there is no list.
 */
const describe = ({ subEmotions, description = '' }: Mood): string => subEmotions?.join('、') ?? description;

/** For the mood of a day, which checks it in. `currentMood` is marked. */
export function openMoodSelectModal(date: Day, currentMood: MoodKey | null, options: MoodPickerOptions = {}): void {
  setText('mood-select-heading', options.title ?? '选择今日心情');
  const buttons = MOOD_KEYS.map((key) => {
    const mood = MOODS[key];
    const isActive = key === currentMood;
    return html`<button
      class="mood-option ${isActive ? 'active' : ''}"
      type="button"
      data-mood=${key}
      title=${describe(mood)}
      aria-pressed=${isActive}
      @click=${() => void choose(date, key, options)}
    >
      <span class="mood-option-emoji">${mood.emoji}</span>${mood.name}
    </button>`;
  });
  // Rendered before the dialog opens, since the marked button is looked up in the fresh content
  // and passed to `open`; with no current mood that is null.
  render(buttons, byId('mood-select-grid')!);
  dialog.open(dialog.element.querySelector<HTMLElement>('.mood-option.active'));
}

async function choose(date: Day, key: MoodKey, { onSaved }: MoodPickerOptions): Promise<void> {
  // A second press while the dialog is on its way out must not save again.
  if (dialog.isLeaving) return;
  // The streak is there at once, while `kept` stands for the writes that the save started.
  const { answer: streak, kept } = keeping(() => CalendarMood.save(date, key));
  // If the dialog doesn't close on the outcome, nothing is celebrated and `onSaved` isn't called.
  if (!(await dialog.closeWhen(kept))) return;
  celebrateCheckin(key, streak);
  onSaved?.(streak);
}

/** "" on a first day. */
function streakText(streak: number): string {
  // A milestone takes precedence over the plain count, which begins at a streak of 2.
  const milestone = checkinMilestone(streak);
  if (milestone) return `连续 ${streak} 天 · ${milestone}`;
  return streak >= 2 ? `已连续签到 ${streak} 天` : '';
}

/** null: checked in without a mood. */
export function celebrateCheckin(key: MoodKey | null, streak: number): void {
  const { emoji, name } = key ? MOODS[key] : { emoji: '🌤️', name: '' };
  const isMilestone = checkinMilestone(streak) !== undefined;
  const line = byId('checkin-celebrate-streak')!;
  setText('checkin-celebrate-emoji', emoji);
  // Without a mood the name is empty and is filtered out, so no separator is left dangling.
  setText('checkin-celebrate-text', ['签到成功', name].filter(Boolean).join(' · '));
  // A check-in without a mood has no quote; the empty text clears the one from the last
  // celebration.
  setText('checkin-celebrate-quote', (key && randomQuote(key)) || '');
  line.textContent = streakText(streak);
  // The overlay's elements are reused, so both classes are set or removed each time.
  line.classList.toggle('show', line.textContent !== '');
  line.classList.toggle('milestone', isMilestone);
  const { type, colors } = key ? (BURSTS[key] ?? LOW) : CALM;
  // Confetti has 30 pieces and the other kinds 15; a milestone doubles that, to 60 or 30.
  const count = (type === 'confetti' ? 30 : 15) * (isMilestone ? 2 : 1);
  Motion.checkinCelebrate(byId('checkin-celebrate-overlay'), { type, colors, count });
}

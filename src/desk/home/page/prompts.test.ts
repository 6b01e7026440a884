// @vitest-environment jsdom
import '../../../shell/store/page/test-disk';

import { beforeEach, expect, test, vi } from 'vitest';
import { byId, el } from '../../../base/dom/page/elements';
import { graceState } from '../../../life/calendar/shared/check-ins';
import { modules } from '../../../shell/modules/page/modules';
import { Store } from '../../../shell/store/page/store';
import { bindPrompts, maybeShowFreshStart, maybeShowGraceCard, maybeShowQuizInvite } from './prompts';

/**
 * Everything is a hidden button, so that each element can be clicked and starts out unseen. They
 * have to be in the document before the prompts are bound.
 */
const ids = ['fresh-start-banner', 'fresh-start-close', 'checkin-grace-card', 'grace-repair-btn', 'grace-restart-btn'];
for (const id of [...ids, 'gf-invite-slot', 'gf-invite-text', 'gf-invite-close'])
  document.body.append(el('button', { id, hidden: true }));
bindPrompts();

/**
 * Draws first and then looks, so every call is also a visit that may use up the day.
 */
const isShown = (id: string, draw: () => void): boolean => {
  draw();
  return !byId(id)!.hidden;
};
const greets = () => isShown('fresh-start-banner', maybeShowFreshStart);
const invites = () => isShown('gf-invite-slot', maybeShowQuizInvite);
/**
 * A day in March 2026 at nine in the morning; the months count from 0. The 2nd and the 9th are
 * Mondays.
 */
const goTo = (day: number): void => void vi.setSystemTime(new Date(2026, 2, day, 9));

beforeEach(() => {
  // Only the date is faked; timers stay real.
  vi.useFakeTimers({ toFake: ['Date'] });
  location.hash = 'welcome';
  void Store.save('learningRewardSettings', {});
});

// The greeting belongs to the first day of the week and is remembered only when the home page was
// in view.
test('only what was on screen counts as shown, and only for its day', () => {
  location.hash = 'study';
  goTo(2);
  // On another page the banner is drawn, but the day is not marked as used.
  expect(greets()).toBe(true);
  expect(Store.load('freshStartShownOn')).toBeUndefined();
  location.hash = 'welcome';
  // Drawn twice on purpose: having been shown does not take it away again on the same day.
  expect([greets(), greets()]).toEqual([true, true]);
  expect(Store.load('freshStartShownOn')).toBe('2026-03-02');
  goTo(3);
  expect(greets()).toBe(false);
  // A week later the stored date is an old one, so the greeting returns.
  goTo(9);
  expect(greets()).toBe(true);
  // Closing, unlike showing, ends it for the day.
  byId('fresh-start-close')!.click();
  expect(greets()).toBe(false);
});

test('three cards that were not asked for a week invite once a day, unless that is switched off', () => {
  // Asked once, at the very beginning of the epoch, so that every card is long overdue.
  const cards = ['a', 'b', 'c', 'd'].map((id) => ({ id, quizLog: [{ at: 1 }] }));
  const quiz = { ids: ['a', 'b'] };
  const openPicker = vi.fn();
  modules.KnowledgeModule = { loadCards: () => cards } as unknown as typeof modules.KnowledgeModule;
  modules.KnowledgeAttach = { openPicker };
  // Hands out the same object each time, so the changes to its ids below take effect without a new
  // fake.
  modules.KnowledgeQuiz = { inviteInfo: () => quiz } as unknown as typeof modules.KnowledgeQuiz;
  goTo(4);
  // Two cards are one too few.
  expect(invites()).toBe(false);
  quiz.ids = ['a', 'b', 'd'];
  expect(invites()).toBe(true);
  expect(byId('gf-invite-text')!.textContent).toBe('有 3 张卡好久没考了，来一局？');
  // A card that has never been asked is counted apart: the three become two and one.
  cards[3]!.quizLog = [];
  expect(invites()).toBe(true);
  expect(byId('gf-invite-text')!.textContent).toBe('有 2 张卡好久没考了，1 张卡还没考过，来一局？');
  void Store.save('learningRewardSettings', { quizInviteOn: false });
  expect(invites()).toBe(false);
  // Switched on again first, so that the silence below can only come from closing the invitation.
  void Store.save('learningRewardSettings', {});
  byId('gf-invite-close')!.click();
  expect(invites()).toBe(false);
  goTo(5);
  expect(invites()).toBe(true);
  byId('gf-invite-text')!.click();
  // The cards that were counted are handed to the picker, already chosen.
  expect(openPicker).toHaveBeenCalledWith('quiz', { preselect: ['a', 'b', 'd'] });
});

test('a missed check-in is made up with the mood of that day, or let go', async () => {
  goTo(4);
  const yesterday = '2026-03-03';
  // Offers the repair until yesterday has an entry, which lets the test decide when it is made up.
  const graceState = vi.fn((days: object) => ({ show: !(yesterday in days), yesterday }));
  const openMoodSelectModal = vi.fn();
  modules.CalendarMood = { graceState, forDate: () => 'calm' } as unknown as typeof modules.CalendarMood;
  modules.CalendarInstance = { openMoodSelectModal } as unknown as typeof modules.CalendarInstance;
  const offers = () => isShown('checkin-grace-card', maybeShowGraceCard);
  expect(offers()).toBe(true);
  // Opens the choice of a mood for yesterday, starting from the one already recorded. The fake
  // only notes the call, so nothing is saved yet.
  byId('grace-repair-btn')!.click();
  expect(openMoodSelectModal).toHaveBeenCalledWith(
    yesterday,
    'calm',
    expect.objectContaining({ title: '昨天是什么心情？' }),
  );
  expect(offers()).toBe(true); // Nothing was chosen.
  // A plain check-in is there first; the callback of the dialog then turns it into a repaired one.
  void Store.save('checkInData', { [yesterday]: true });
  openMoodSelectModal.mock.calls[0]![2].onSaved(3);
  expect(Store.load('checkInData')).toEqual({ [yesterday]: 'repaired' });
  expect(offers()).toBe(false);
  byId('grace-restart-btn')!.click();
  // Letting go is stored with the date of today, the 4th, not with the missed day.
  expect(Store.load('graceDismissedOn')).toBe('2026-03-04');
});

test('as long as the night lasts, the evening can still be checked in and nothing is to be made up for', () => {
  // Uses the real rule this time, since the turn of the night is what is tested.
  modules.CalendarMood = { graceState } as unknown as typeof modules.CalendarMood;
  // The store is shared by the tests of this file, so the dismissal of the one before is cleared.
  void Store.save('graceDismissedOn', '');
  // The 3rd is checked in, the 4th is not.
  void Store.save('checkInData', { '2026-03-03': true });
  const isOffered = ([hour, minute]: [number, number]): boolean => {
    vi.setSystemTime(new Date(2026, 2, 5, hour, minute));
    return isShown('checkin-grace-card', maybeShowGraceCard);
  };
  // At 00:30 on the 5th the evening of the 4th is still open and the day before it is done, so
  // nothing is offered. At 04:00 the 4th has been missed.
  expect([isOffered([0, 30]), isOffered([4, 0])]).toEqual([false, true]);
});

/*
 * Decides which small invitations the home page shows and what their buttons do: a weekly
 * greeting, a quiz invitation and a card for a missed check-in. The maybeShow functions read the
 * store, write the words and toggle the elements; bindPrompts ties the buttons to the answers. The
 * first two share DailyPrompt, which pairs a day in memory with a stored marker, while the
 * check-in card rests on graceState and its own dismissal day. Quiz and calendar are reached
 * through optional modules, so a missing one leaves its prompt hidden.
 */
import { addDays, eveningDay, localDateStr, parseDay } from '../../../base/data/shared/dates';
import { byId, onClick, setText } from '../../../base/dom/page/elements';
import { modules } from '../../../shell/modules/page/modules';
import { keep } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import type { Day, KnowledgeCard } from '../../../shell/store/shared/records';
import { isPageSeen } from '../../../shell/ui/page/pages';
import { Router } from '../../../shell/ui/page/router';
import { showToast } from '../../../shell/ui/page/toast';
import { freshStartOf } from '../shared/footprint';
import { growthRecords } from './growth-footprint';

const ENOUGH_CARDS = 3;

/** Something that the page says once a day. What was seen stays until it is answered, or until the day is over. */
class DailyPrompt {
  /**
   * In memory only. After a reload the stored marker alone decides, so a prompt seen earlier that
   * day stays hidden.
   */
  private seenOn: Day | '' = '';

  constructor(
    private readonly id: string,
    private readonly marker: 'freshStartShownOn' | 'quizInviteDismissedOn',
  ) {}

  /**
   * May be called again and again. Once seen, the marker already holds today, and only seenOn
   * keeps the prompt open; after midnight neither equals today, so it may open anew.
   */
  show(isWanted: boolean): void {
    const element = byId(this.id);
    if (!element) return;
    const today = localDateStr();
    const isOpen = isWanted && (this.seenOn === today || Store.load(this.marker) !== today);
    element.hidden = !isOpen;
    // The day is used up only when the home page is really seen. A call made before that opens the
    // element but leaves the marker alone.
    if (!isOpen || this.seenOn === today || !isPageSeen('welcome')) return;
    this.seenOn = today;
    void Store.save(this.marker, today);
  }

  /** For the rest of the day. */
  close(): void {
    // With seenOn left at today, the next show(true) would open the prompt again in spite of the
    // marker.
    this.seenOn = '';
    void Store.save(this.marker, localDateStr());
    this.show(false);
  }
}

/**
 * Both markers are written at the first sight as well as on closing, whatever their names say.
 */
const freshStart = new DailyPrompt('fresh-start-banner', 'freshStartShownOn');
const quizInvite = new DailyPrompt('gf-invite-slot', 'quizInviteDismissedOn');

export function maybeShowFreshStart(): void {
  const greeting = freshStartOf(growthRecords(), new Date());
  if (greeting) {
    setText('fresh-start-title', greeting.title);
    setText('fresh-start-sub', greeting.text);
  }
  freshStart.show(greeting !== null);
}

/** Of which the invitation speaks. */
function cardsToAsk(): KnowledgeCard[] {
  // Only an explicit false turns the invitation off; missing settings count as on.
  const isOn = Store.load('learningRewardSettings')?.quizInviteOn !== false;
  const cards = (isOn && modules.KnowledgeModule?.loadCards?.()) || [];
  const ids = new Set(modules.KnowledgeQuiz?.inviteInfo?.(cards, Date.now()).ids);
  return cards.filter(({ id }) => ids.has(id));
}

export function maybeShowQuizInvite(): void {
  const cards = cardsToAsk();
  const fresh = cards.filter(({ quizLog }) => quizLog.length === 0).length;
  const old = cards.length - fresh;
  // Of 5 cards, 2 with an empty quizLog, it says 3 long unasked and 2 never asked. A zero drops
  // out of the sentence, and with no cards at all the invitation is hidden below.
  const told = [old > 0 && `${old} 张卡好久没考了`, fresh > 0 && `${fresh} 张卡还没考过`].filter(Boolean);
  setText('gf-invite-text', `有 ${told.join('，')}，来一局？`);
  quizInvite.show(cards.length >= ENOUGH_CARDS);
}

function takeQuiz(): void {
  const preselect = cardsToAsk().map(({ id }) => id);
  quizInvite.close();
  Router.navigateTo('knowledge');
  modules.KnowledgeAttach?.openPicker?.('quiz', { preselect });
}

/** Whoever checks in after midnight does so for the evening: until the night is over, its day isn't missed. */
const graceState = (dismissedOn: Day | '') =>
  modules.CalendarMood?.graceState(Store.load('checkInData', {}), parseDay(eveningDay())!.getTime(), dismissedOn);

export function maybeShowGraceCard(): void {
  const card = byId('checkin-grace-card');
  if (card) card.hidden = !graceState(Store.load('graceDismissedOn', ''))?.show;
}

/** The keyboard goes on at the day's own check-in: the pressed button leaves with its card. */
function hideGraceCard(): void {
  const card = byId('checkin-grace-card');
  if (card) card.hidden = true;
  byId('mood-checkin-btn')?.focus();
}

function repairYesterday(): void {
  const state = graceState('');
  // The state counts from the evening's day and the fallback from the calendar's, so after
  // midnight the two can differ.
  const yesterday = state?.show ? state.yesterday : localDateStr(addDays(new Date(), -1));
  // Before the dialog opens, as moving the focus later could pull the keyboard out of it.
  hideGraceCard();
  modules.CalendarInstance?.openMoodSelectModal(yesterday, modules.CalendarMood?.forDate(yesterday) ?? null, {
    title: '昨天是什么心情？',
    onSaved: () => {
      // Read again at saving: a check-in stored while the dialog was open would otherwise be
      // overwritten.
      const checkInData = { ...Store.load('checkInData', {}), [yesterday]: 'repaired' as const };
      void keep({ checkInData }, () => showToast('已补上昨天的签到 🌤️'));
    },
  });
}

function beginAnew(): void {
  // The evening's day, as graceState reckons: a dismissal at one in the morning belongs to the
  // night that isn't over.
  void Store.save('graceDismissedOn', eveningDay());
  hideGraceCard();
  showToast('重新开始也是一种开始', 'info');
}

export function bindPrompts(): void {
  onClick('fresh-start-cta', () => Router.navigateTo('study'));
  onClick('fresh-start-close', () => freshStart.close());
  onClick('grace-repair-btn', repairYesterday);
  onClick('grace-restart-btn', beginAnew);
  onClick('gf-invite-text', takeQuiz);
  onClick('gf-invite-close', () => quizInvite.close());
}

/*
 * Runs the horoscope dialog: the head with the user's sign, the picker and the fortune of today.
 * Control passes through `showSign`, which reads the stored user anew and then opens the picker or
 * starts `showFortune`. Choosing a sign writes the user record and goes through `showSign` again,
 * so the store, not a variable here, says which sign is current. An answer that comes late is
 * checked against that sign before it is drawn.
 */
import { html, nothing, render } from 'lit-html';
import { localDateStr, monthDay } from '../../../base/data/shared/dates';
import { clamp } from '../../../base/data/shared/numbers';
import { byId, onClick, setText } from '../../../base/dom/page/elements';
import { publish } from '../../../shell/modules/page/modules';
import { storedUser } from '../../../shell/settings/page/profile';
import { keep } from '../../../shell/store/page/keep';
import type { FortuneEntry, ZodiacSign } from '../../../shell/store/shared/records';
import { Dialog } from '../../../shell/ui/page/dialog';
import { showToast } from '../../../shell/ui/page/toast';
import { resolveSign, SIGNS, type SignInfo, signInfo } from '../shared/signs';
import { renderEntry } from './entry';
import { cachedFortune, makeFortune } from './fortunes';

/**
 * By the entry's `level`: tells the user what the study tips rest on.
 */
const SOURCES = { records: '· 依你最近的学习记录', profile: '· 依你的年龄与性格', new: '· 今日小建议' };
const STARS = 5;

const dialog = new Dialog('zodiac-modal');
/**
 * Resolved anew at each call, so a changed choice or birthday counts at once.
 */
const ownSign = (): SignInfo | null => resolveSign(storedUser());

function renderHead(sign: SignInfo | null): void {
  setText('zodiac-sign-name', sign?.name ?? '未设置');
  setText('zodiac-sign-range', sign?.range ?? '');
  setText('zodiac-date-line', `今日运势 · ${monthDay(new Date())}`);
}

const fillList = (id: string, items: readonly string[]): void =>
  void render(
    items.map((item) => html`<li>${item}</li>`),
    byId(id)!,
  );

function starsOf(value: number): string {
  // What is not a number, and 0, becomes 4; the rest is cut to whole stars from 1 to 5. So 4.7
  // gives ★★★★☆ and 9 gives five full stars.
  const stars = clamp(Math.trunc(Number(value)) || 4, 1, STARS);
  return '★'.repeat(stars) + '☆'.repeat(STARS - stars);
}

function renderFortune(entry: FortuneEntry): void {
  // `isWhole` does not look at the colour, so a stored entry may come without one.
  const { name, hex } = entry.luckyColor ?? { name: '', hex: '#4A7FA5' };
  setText('zodiac-overall-text', entry.overall);
  fillList('zodiac-yi-list', entry.yi);
  fillList('zodiac-ji-list', entry.ji);
  setText('zodiac-lucky-num', String(entry.luckyNumber));
  byId('zodiac-lucky-color')!.style.setProperty('--lucky', hex);
  setText('zodiac-lucky-color-name', name);
  setText('zodiac-lucky-time', entry.luckyTime);
  const aspects = entry.aspects.map(
    ({ name: aspect, stars, note }) =>
      html`<div class="zodiac-aspect">
        <strong>${aspect}</strong>
        <span class="zodiac-stars" aria-label="${stars} 颗星">${starsOf(stars)}</span>
        <span class="hint">${note}</span>
      </div>`,
  );
  render(aspects, byId('zodiac-aspects-row')!);
  setText('zodiac-study-headline', entry.studyHeadline);
  fillList('zodiac-study-tips', entry.studyTips);
  // A stored level that is not among the three reads like that of a new user.
  setText('zodiac-study-source', SOURCES[entry.level] ?? SOURCES.new);
}

/**
 * At most one of the two parts shows; 'none' hides both.
 */
function showPart(part: 'loading' | 'body' | 'none'): void {
  byId('zodiac-loading')!.hidden = part !== 'loading';
  byId('zodiac-body')!.hidden = part !== 'body';
}

/**
 * With a cached entry there is no wait: the body is drawn in the same turn and the loading part
 * never shows.
 */
async function showFortune(sign: SignInfo): Promise<void> {
  const date = localDateStr();
  let entry = cachedFortune(date, sign);
  if (!entry) {
    showPart('loading');
    // The wait may last through two model requests, and the user can pick another sign meanwhile.
    // The entry is stored by then, so leaving here loses nothing.
    entry = await makeFortune(date, sign);
    // The user has gone on to another sign.
    if (ownSign()?.key !== sign.key) return;
  }
  renderFortune(entry);
  renderEntry();
  showPart('body');
}

function showPicker(isShown: boolean): void {
  const picker = byId('zodiac-picker')!;
  picker.hidden = !isShown;
  // A hidden picker keeps its old buttons; they are drawn anew when it is shown.
  if (!isShown) return;
  const { birthday, zodiacSign } = storedUser();
  // May be the sign of the birthday, so a button can be active without the user having chosen it.
  const own = ownSign();
  const buttons = SIGNS.map(({ key, name, range }) => {
    const isActive = key === own?.key;
    return html`<button
      class="zodiac-sign ${isActive ? 'active' : ''}"
      type="button"
      aria-pressed=${isActive}
      @click=${() => void chooseSign(key)}
    >
      <strong>${name}</strong><span class="hint">${range}</span>
    </button>`;
  });
  const hint = birthday ? 'Lorwen已按你的生日推算，也可以手动换一个：' : '还没填生日？直接选一个你的星座：';
  const back = html`<button class="btn btn-quiet" type="button" @click=${() => void chooseSign('')}>回到按生日自动推算</button>`;
  // The way back is offered when there is both a birthday to go back to and a choice to give up.
  render(
    html`<p class="page-note">${hint}</p>
      <div class="zodiac-signs">${buttons}</div>
      ${birthday && zodiacSign ? back : nothing}`,
    picker,
  );
}

/** "": that of the birthday again. */
async function chooseSign(key: ZodiacSign | ''): Promise<void> {
  // The old choice is taken out of the record, so that with "" the key is missing and
  // `resolveSign` falls through to the birthday.
  const { zodiacSign: _, ...user } = storedUser();
  const kept = keep({ userData: key ? { ...user, zodiacSign: key } : user });
  // Drawn before the save has settled, so the dialog answers the click at once. If the save fails,
  // `showSign` runs again and shows what the store holds then.
  showSign();
  if (await kept) showToast(key ? `已切换为${signInfo(key)?.name}` : '已回到按生日自动推算');
  else showSign();
}

/** The user's sign with its day; without one there are all to choose from. */
function showSign(): void {
  const sign = ownSign();
  renderHead(sign);
  showPicker(!sign);
  // Clears the last sign's fortune. `showFortune` brings the body back or shows the loading part,
  // both before its first wait.
  showPart('none');
  if (sign) void showFortune(sign);
}

function openModal(): void {
  showSign();
  dialog.open(byId('zodiac-close'));
}

export function registerHoroscopeDialog(): void {
  publish('Zodiac', { openModal });
  // The picker's own `hidden` is the state: hidden now means show it, and the other way round.
  onClick('zodiac-switch-btn', () => showPicker(byId('zodiac-picker')!.hasAttribute('hidden')));
}

import { localDateStr } from '../../../base/data/shared/dates';
import { byId, setText } from '../../../base/dom/page/elements';
import { modules } from '../../../shell/modules/page/modules';
import { storedUser } from '../../../shell/settings/page/profile';
import { Store } from '../../../shell/store/page/store';
import type { FortuneEntry } from '../../../shell/store/shared/records';
import { localFortune } from '../shared/fortune';
import { resolveSign, type SignInfo } from '../shared/signs';

/** Today's text, as far as no model has to be asked for it. */
function fortuneAtHand({ key }: SignInfo): FortuneEntry | undefined {
  const today = localDateStr();
  const { date, entries } = Store.load('zodiacFortune') ?? {};
  const stored = date === today ? entries?.[key] : undefined;
  return stored ?? (modules.backgroundModel?.() ? undefined : localFortune(today, key));
}

/** The card on the home page: the user's sign and how the day's text begins. */
export function renderEntry(): void {
  const sign = resolveSign(storedUser());
  const fortune = sign && fortuneAtHand(sign);
  setText('zodiac-entry-name', sign?.name ?? '点我设置星座');
  setText('zodiac-entry-range', sign?.range ?? '');
  setText('zodiac-entry-text', /^.*?[。！？]/s.exec(fortune?.overall ?? '')?.[0] ?? '');
  setText('zodiac-entry-hook', `${fortune?.studyHeadline || '看看今天适合学什么'} →`);
  byId('zodiac-entry')?.removeAttribute('hidden');
}

import { localDateStr } from '../../../base/data/shared/dates';
import { byId, setText } from '../../../base/dom/page/elements';
import { storedUser } from '../../../shell/settings/page/profile';
import { Store } from '../../../shell/store/page/store';
import { resolveSign } from '../shared/signs';

/** The card on the home page: the user's sign and the day's headline. */
export function renderEntry(): void {
  const sign = resolveSign(storedUser());
  const { date, entries } = Store.load('zodiacFortune') ?? {};
  const headline = sign && date === localDateStr() ? entries?.[sign.key]?.studyHeadline : '';
  setText('zodiac-entry-name', sign?.name ?? '点我设置星座');
  setText('zodiac-entry-range', sign?.range ?? '');
  setText('zodiac-entry-hook', `${headline || '看看今天适合学什么'} →`);
  byId('zodiac-entry')?.removeAttribute('hidden');
}

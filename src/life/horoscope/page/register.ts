/*
 * Publishes `renderEntry` at once and leaves the dialog behind a dynamic import, which is
 * registered under the name `Zodiac.openModal`.
 */
import { onClick } from '../../../base/dom/page/elements';
import { registerLater } from '../../../shell/modules/page/later';
import { modules, publish } from '../../../shell/modules/page/modules';
import { renderEntry } from './entry';

export function registerHoroscope(): void {
  publish('Zodiac', { renderEntry });
  registerLater({
    name: '星座',
    load: () => import('./horoscope-dialog').then(({ registerHoroscopeDialog }) => registerHoroscopeDialog()),
    opens: ['Zodiac.openModal'],
  });
  // Looked up at the click, so it finds whatever is published by then.
  onClick('zodiac-entry', () => modules.Zodiac?.openModal?.());
}

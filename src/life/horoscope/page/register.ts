import { registerLater } from '../../../shell/modules/page/later';

export function registerHoroscope(): void {
  registerLater({
    name: '星座',
    load: () => import('./horoscope-dialog').then(({ registerHoroscopeDialog }) => registerHoroscopeDialog()),
  });
}

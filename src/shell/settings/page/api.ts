import type { SettingsPage } from '../shared/pages';

declare module '../../modules/page/modules' {
  interface Modules {
    showSettingsPage(page: SettingsPage): void;
    CHINA_CITIES: Readonly<Record<string, readonly string[]>>; // places by province
  }
}

import type { SettingsPage } from '../shared/pages';

declare module '../../modules/page/modules' {
  interface Modules {
    showSettingsPage(page: SettingsPage): void;
  }
}

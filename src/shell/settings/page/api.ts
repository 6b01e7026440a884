export type SettingsPage =
  | 'general'
  | 'profile'
  | 'weather'
  | 'models'
  | 'extensions'
  | 'persona'
  | 'memory'
  | 'agent-run'
  | 'agent-backup'
  | 'security-audit'
  | 'cron'
  | 'archive'
  | 'data'
  | 'pet'
  | 'about';

declare module '../../../shell/start/page/modules' {
  interface Modules {
    showSettingsPage(page: SettingsPage): void;
  }
}

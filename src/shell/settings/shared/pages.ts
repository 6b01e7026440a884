/** The pages of the settings, each a category of its own: the second part of their addresses. The search goes through them in this order. */
export const SETTINGS_PAGES = [
  'models',
  'extensions',
  'persona',
  'agent-run',
  'agent-backup',
  'security-audit',
  'profile',
  'weather',
  'general',
  'memory',
  'cron',
  'archive',
  'data',
  'pet',
  'about',
] as const;
export type SettingsPage = (typeof SETTINGS_PAGES)[number];

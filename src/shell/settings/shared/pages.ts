/** The pages of the settings, each a category of its own: the second part of their addresses. */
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

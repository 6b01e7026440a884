import { byId, onClick } from '../../../base/dom/page/elements';
import { moveFocusByArrows } from '../../../base/dom/page/focus';
import { type Modules, modules, publish } from '../../modules/page/modules';
import { Motion } from '../../ui/page/motion/motion';
import { parseHash } from '../../ui/page/pages';
import { Router } from '../../ui/page/router';
import type { SettingsPage } from '../shared/pages';

/** Entries of other features that refill a page's forms and lists when it is shown. */
type Refresher = {
  [Name in keyof Modules]: Modules[Name] extends () => unknown ? Name : never;
}[keyof Modules];

interface Page {
  section: string;
  refresh?: readonly Refresher[];
}

const SETTINGS_PAGES: Readonly<Record<SettingsPage, Page>> = {
  general: { section: 'settings-general' },
  profile: { section: 'settings-profile' },
  weather: { section: 'settings-weather', refresh: ['refreshWeatherConfigForm'] },
  models: { section: 'settings-models', refresh: ['refreshAIConfigForm'] },
  extensions: {
    section: 'settings-extensions',
    refresh: ['refreshAIConfigForm', 'refreshMcpPresetsPanel', 'refreshMcpCustomServers', 'renderCapabilityUsage'],
  },
  persona: { section: 'settings-persona', refresh: ['refreshAIConfigForm', 'refreshPersonaEditor'] },
  memory: { section: 'settings-memory-bank', refresh: ['renderMemoryBank'] },
  'agent-run': { section: 'settings-agent-run', refresh: ['refreshAgentConfigForm'] },
  'agent-backup': { section: 'settings-agent-backup', refresh: ['refreshAgentConfigForm', 'loadFileBackupList'] },
  'security-audit': { section: 'settings-security-audit', refresh: ['refreshSecurityAudit'] },
  cron: {
    section: 'settings-cron-jobs',
    refresh: ['renderCronTemplateCards', 'renderCronJobsList', 'renderCronRunsList'],
  },
  archive: { section: 'settings-archived-sessions', refresh: ['renderArchivedSessionsList'] },
  data: { section: 'settings-data', refresh: ['renderBackupList', 'refreshAIConfigForm'] },
  pet: { section: 'settings-pet' },
  about: { section: 'settings-about' },
};

const CARDS = '.settings-card, .agent-settings-card';
/** Filling forms and asking the main process must not hold up the switch and the cards' entrance. */
const REFRESH_DELAY_MS = 300;

/** Parts of the page that mean something only together with another feature, by the entry it publishes. */
const FEATURE_OF: readonly (readonly [id: string, feature: keyof Modules])[] = [
  ['settings-notification-policy', 'AgentModule'],
  ['settings-quiz-invite-row', 'updateWelcomeData'],
  ['settings-city-card', 'refreshWeather'],
  ['settings-manage-categories', 'getCategories'],
  ['settings-pet-card', 'LorwenPet'],
];

const isPage = (key: string): key is SettingsPage => Object.hasOwn(SETTINGS_PAGES, key);
const sections = (): NodeListOf<HTMLElement> => document.querySelectorAll('.settings-content > .settings-section');
const navButtons = (): NodeListOf<HTMLElement> => document.querySelectorAll('[data-settings-nav]');
const navButton = (key: SettingsPage): HTMLElement => document.querySelector(`[data-settings-nav="${key}"]`)!;

export const isPageOffered = (key: SettingsPage): boolean => !navButton(key).hidden;

export const pageName = (key: SettingsPage): string => navButton(key).textContent.trim();

/** Shows a page; for an unknown one, or one whose features are missing, the first. */
export function showSettingsPage(wanted: string): void {
  const key = isPage(wanted) && isPageOffered(wanted) ? wanted : 'general';
  const { section, refresh = [] } = SETTINGS_PAGES[key];
  for (const each of sections()) each.classList.toggle('active', each.id === section);
  for (const button of navButtons()) button.classList.toggle('active', button.dataset.settingsNav === key);
  navButton(key).parentElement!.scrollIntoView({ block: 'nearest' });
  document.querySelector('.main-content')?.scrollTo(0, 0);
  for (const name of refresh) setTimeout(() => modules[name]?.(), REFRESH_DELAY_MS);
  const shown = byId(section)!;
  Motion.staggerIn(shown, [...shown.querySelectorAll<HTMLElement>(CARDS)], { y: 10, stagger: 0.05, duration: 0.45 });
}

/** Opens a page by its address. The router hears nothing when the address is there already. */
export function openSettingsPage(key: SettingsPage): void {
  const { module, subModule } = parseHash();
  if (module === 'settings' && subModule === key) showSettingsPage(key);
  else Router.navigateTo('settings', key);
}

/** A page without cards is never offered. */
function hideMissingFeatures(): void {
  for (const [id, feature] of FEATURE_OF) if (!modules[feature]) byId(id)?.setAttribute('hidden', '');
  for (const button of navButtons()) {
    const { section } = SETTINGS_PAGES[button.dataset.settingsNav as SettingsPage];
    const cards = byId(section)!.querySelectorAll<HTMLElement>(CARDS);
    button.hidden = ![...cards].some((card) => !card.hidden);
  }
}

export function initSettingsPages(): void {
  hideMissingFeatures();
  publish('showSettingsPage', showSettingsPage);
  for (const button of navButtons())
    button.addEventListener('click', () => openSettingsPage(button.dataset.settingsNav as SettingsPage));
  moveFocusByArrows(byId('settings-nav-list')!);
  onClick('settings-pet-goto', () => Router.navigateTo('pet'));
}

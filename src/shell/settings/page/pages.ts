import { byId, setCurrent } from '../../../base/dom/page/elements';
import { moveFocusByArrows } from '../../../base/dom/page/focus';
import { publish } from '../../modules/page/modules';
import { runStep } from '../../modules/page/steps';
import { Motion } from '../../ui/page/motion/motion';
import { parseHash } from '../../ui/page/pages';
import { Router } from '../../ui/page/router';
import type { SettingsPage } from '../shared/pages';
import type { SearchEntry } from '../shared/search';
import { cardsOf, type SettingsCards } from './cards';

const CARDS = '.settings-card';

const navButtons = (): NodeListOf<HTMLElement> => document.querySelectorAll('[data-settings-nav]');
const navButton = (key: string): HTMLElement | null =>
  document.querySelector(`[data-settings-nav="${CSS.escape(key)}"]`);
const sectionOf = (button: HTMLElement): HTMLElement => byId(button.getAttribute('aria-controls')!)!;

export const isPageOffered = (key: SettingsPage): boolean => navButton(key)?.hidden === false;

export const pageName = (key: SettingsPage): string => navButton(key)!.textContent.trim();

/** The first words inside an element. */
const firstText = (node: Node): string =>
  node instanceof Text ? node.data.trim() : ([...node.childNodes].map(firstText).find(Boolean) ?? '');

/** The titles of all cards and rows. A hint in brackets is no part of a name. */
export const titleEntries = (): SearchEntry[] =>
  [...navButtons()].flatMap((button) =>
    [
      ...sectionOf(button).querySelectorAll('.card-title, h3, .setting-row strong, label:not(.tile, :has(strong))'),
    ].flatMap((title, place) => {
      const label = firstText(title)
        .replace(/（.*）/, '')
        .trim();
      const target = title.closest(`.setting-row, .field, ${CARDS}`);
      if (!label || !target) return [];
      const page = button.dataset.settingsNav as SettingsPage;
      target.id ||= `settings-${page}-${place}`;
      return { id: target.id, page, label, aliases: [] };
    }),
  );

async function bringScripts(section: HTMLElement, late: readonly SettingsCards[]): Promise<void> {
  section.inert = true;
  const bring = async (cards: SettingsCards): Promise<void> => {
    cards.fill = await cards.load!();
  };
  await Promise.all(late.map((cards) => runStep('设置', () => bring(cards))));
  section.inert = false;
}

/** Settles when the forms of the shown page are as they stay. */
export let filled: Promise<unknown> = Promise.resolve();

/** Shows a page; for an unknown one, or one whose features are missing, the first. */
export function showSettingsPage(wanted: string): void {
  const found = navButton(wanted);
  const chosen = found?.hidden === false ? found : navButton('general')!;
  for (const button of navButtons()) {
    setCurrent(button, button === chosen);
    sectionOf(button).classList.toggle('active', button === chosen);
  }
  chosen.parentElement!.scrollIntoView({ block: 'nearest' });
  document.querySelector('.main-content')?.scrollTo(0, 0);
  const shown = sectionOf(chosen);
  const cards = cardsOf(chosen.dataset.settingsNav as SettingsPage);
  const fillAll = () => Promise.all(cards.map(({ fill }) => fill && runStep('设置', fill)));
  const late = cards.filter(({ fill, load }) => load && !fill);
  // Before anybody can use it: what is changed in a form that isn't filled yet would spring back.
  filled = late.length > 0 ? bringScripts(shown, late).then(fillAll) : fillAll();
  Motion.staggerIn(shown, [...shown.querySelectorAll<HTMLElement>(CARDS)], { y: 10, stagger: 0.05, duration: 0.45 });
}

/** Opens a page by its address. The router hears nothing when the address is there already. */
export function openSettingsPage(key: SettingsPage): void {
  const { module, subModule } = parseHash();
  if (module === 'settings' && subModule === key) showSettingsPage(key);
  else Router.navigateTo('settings', key);
}

export function initSettingsPages(): void {
  // A page without cards is never offered.
  for (const button of navButtons())
    button.hidden = ![...sectionOf(button).querySelectorAll<HTMLElement>(CARDS)].some((card) => !card.hidden);
  publish('showSettingsPage', showSettingsPage);
  for (const button of navButtons())
    button.addEventListener('click', () => openSettingsPage(button.dataset.settingsNav as SettingsPage));
  moveFocusByArrows(byId('settings-nav-list')!);
}

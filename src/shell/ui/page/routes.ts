import { byId } from '../../../base/dom/page/elements';
import type { Route } from './api';

/** The pages, in the order that gives a switch between two of them its direction, and the section that each shows. */
export const ROUTES: Readonly<Record<Route, string>> = {
  welcome: 'welcome-section',
  ai: 'ai-module',
  agent: 'agent-module',
  pet: 'pet-section',
  calendar: 'calendar-module',
  memo: 'memo-module',
  finance: 'finance-module',
  study: 'study-module',
  knowledge: 'knowledge-module',
  stickynotes: 'stickynotes-module',
  challenge: 'challenge-module',
  workmode: 'workmode-module',
  exercise: 'exercise-module',
  settings: 'settings-module',
};

/** The parts of the records page. */
export const MEMO_TABS: readonly string[] = ['diary', 'petdiary', 'task', 'reflection', 'media'];

/** Where a page that has parts opens. */
export const FIRST_PART: Partial<Record<Route, string>> = { memo: 'diary', finance: 'monthly' };

/** A page whose feature is missing has no section: it is never offered. */
export const pageExists = (module: Route): boolean => byId(ROUTES[module]) !== null;

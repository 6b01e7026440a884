import type { Page } from 'playwright-core';

/** Beside the pages that the bar and the drawer lead to. */
const PARTS = [
  'memo/petdiary',
  'memo/task',
  'memo/reflection',
  'memo/media',
  'finance/yearly',
  'settings/profile',
  'settings/models',
  'settings/security-audit',
  'settings/data',
  'settings/pet',
];

/** The addresses of all pages and of their parts. */
export async function everyPage(page: Page): Promise<string[]> {
  const entries = page.locator('.nav-item:not([hidden]), .nav-drawer-item:not([hidden])');
  const modules = await entries.evaluateAll((found) => found.map((entry) => (entry as HTMLElement).dataset.module!));
  return [...modules, ...PARTS];
}

/*
 * Opens the canvas page with prepared projects and reads back what the page has stored. Tests
 * build their data with `node` and `project`, start with `openCanvas`, and compare through
 * `stored` and `nodes`, the latter for the first project alone.
 */
import type { Page } from 'playwright-core';
import type { wmNode, wmProject } from '../../src/shell/store/shared/records';
import { type App, type AppOptions, startApp } from './app';

/** A card of a canvas. */
export const node = (id: string, x: number, y: number, fields: Partial<wmNode> = {}): wmNode => ({
  id,
  type: 'text',
  title: id,
  content: '',
  x,
  y,
  width: 220,
  height: 120,
  collapsed: false,
  connections: [],
  createdAt: 1,
  ...fields,
});
export const project = (id: string, nodes: wmNode[]): wmProject => {
  return { id, name: id, nodes, viewport: { x: 0, y: 0, zoom: 1 }, createdAt: 1, updatedAt: 1 };
};

export async function openCanvas(workModeProjects: wmProject[] = [], options: AppOptions = {}): Promise<App> {
  // Projects in `options.data` win over the first argument.
  const app = await startApp({ ...options, data: { workModeProjects, ...options.data } });
  await app.go('workmode');
  await app.page.waitForSelector('.sub-panel:not([inert]) > #wm-project-list > li');
  // Cards may still be moving until then, and a test that aims at coordinates would miss them.
  await app.page.waitForFunction(() => !window.Motion?.isBusy);
  return app;
}

export const stored = (page: Page): Promise<wmProject[]> =>
  page.evaluate(() => window.Store!.load('workModeProjects', []) as wmProject[]);
export const nodes = async (page: Page): Promise<wmNode[]> => (await stored(page))[0]?.nodes ?? [];
export const card = (id: string): string => `.workmode-node[data-id="${id}"]`;

/*
 * Takes a hit to its record: room is made first, then the kind's opener changes the page and,
 * after a short wait, calls the function another module published. Trash and help need no page and
 * open at once.
 */
import { modules } from '../../../shell/modules/page/modules';
import { makeRoom } from '../../../shell/ui/page/outside';
import type { Route } from '../../../shell/ui/page/pages';
import { Router } from '../../../shell/ui/page/router';
import type { KindId } from '../shared/kinds';

/** The page stands by then. */
const PAGE_MS = 100;

function openOn(route: Route, part?: string, open?: () => unknown): void {
  Router.navigateTo(route, part);
  if (open) setTimeout(open, PAGE_MS);
}

const OPENERS: Readonly<Record<KindId, (id: string) => unknown>> = {
  diary: (id) => openOn('memo', 'diary', () => modules.showDiaryPreviewById?.(id)),
  task: (id) => openOn('memo', 'task', () => modules.showTask?.(id)),
  stickynote: (id) => openOn('stickynotes', undefined, () => modules.openStickyDetail?.(id)),
  transaction: (id) => openOn('finance', 'monthly', () => modules.openEditModal?.(id)),
  goal: (id) => openOn('study', undefined, () => modules.showGoal?.(id)),
  trash: () => modules.openTrashModal?.(),
  help: (id) => modules.openHelp?.(id),
};

/** Shows a record where it belongs. What was open would lie over it, and closes. */
export async function navigateToSearchResult(kind: KindId, id: string): Promise<void> {
  // The order matters: an empty id or unknown kind ends here before `makeRoom` closes anything.
  // `hasOwn` keeps inherited names such as "toString" from passing as kinds.
  if (id && Object.hasOwn(OPENERS, kind) && (await makeRoom())) OPENERS[kind](id);
}

/*
 * Ties the media tab to its wall and its editor. The first visit runs start, which sets up the
 * editor and the listeners once; after that, visits, picked filters and changes in the store all
 * redraw with the `filter` kept here. Clicks in the grid and the list end in act, which opens or
 * deletes an entry.
 */
import { byId, onClick, setPressed } from '../../../base/dom/page/elements';
import { onRowEnter } from '../../../base/dom/page/keys';
import { Store } from '../../../shell/store/page/store';
import type { MediaItem } from '../../../shell/store/shared/records';
import { registerPage } from '../../../shell/ui/page/pages';
import type { MediaFilter } from '../shared/collection';
import { askToDelete, initMediaEditor, openMediaModal } from './media-editor';
import { drawCollection } from './media-wall';

let filter: MediaFilter = { status: 'all', type: 'all' };
let started = false;

/** Built on the first visit; from then on it follows the data. */
function renderMediaCollection(): void {
  if (!started) start();
  drawCollection(filter);
}

/** Buttons of which one is chosen, in the beginning the first. */
function onChoice(box: string, choose: (data: DOMStringMap) => void): void {
  // The first button is only marked and its choice not reported, so it has to agree with the
  // initial state, such as "all" in `filter`.
  const buttons = byId(box)!.querySelectorAll('button');
  const mark = (chosen: HTMLElement): void => {
    for (const button of buttons) setPressed(button, button === chosen);
  };
  mark(buttons[0]!);
  for (const button of buttons)
    button.addEventListener('click', () => {
      mark(button);
      choose(button.dataset);
    });
}

function filterBy(choice: Partial<MediaFilter>): void {
  filter = { ...filter, ...choice };
  drawCollection(filter);
}

/** Filters that would hide what was just added give way. */
function unhide(item: Pick<MediaItem, keyof MediaFilter>): void {
  // Clicks the "all" button instead of setting the filter, so that mark and filter change
  // together. With "done" and "book" chosen, a new book still wanted resets the status alone.
  for (const name of ['status', 'type'] as const)
    if (filter[name] !== 'all' && filter[name] !== item[name])
      document.querySelector<HTMLElement>(`#media-${name}-chips [data-${name}="all"]`)?.click();
}

function act(target: EventTarget | null): void {
  // The nearest element with an id decides: on the delete button that is the button itself,
  // elsewhere the card or row around the click.
  const element = target instanceof Element ? target.closest<HTMLElement>('[data-id]') : null;
  if (element?.dataset.act === 'delete') void askToDelete(element.dataset.id!);
  else if (element) void openMediaModal(element.dataset.id!);
}

function start(): void {
  started = true;
  initMediaEditor(unhide);
  onChoice('media-status-chips', ({ status }) => filterBy({ status: status as MediaFilter['status'] }));
  onChoice('media-type-chips', ({ type }) => filterBy({ type: type as MediaFilter['type'] }));
  onChoice('media-view-toggle', ({ view }) => {
    byId('media-grid')!.hidden = view === 'list';
    byId('media-list')!.hidden = view !== 'list';
  });
  onClick('media-add-btn', () => openMediaModal(''));
  onClick('media-grid', ({ target }) => act(target));
  onClick('media-list', ({ target }) => act(target));
  onRowEnter(byId('media-list')!, '.media-list-row', act);
  // Saved and deleted entries reach the wall this way; the editor doesn't redraw it.
  Store.on('mediaCollection', () => drawCollection(filter));
}

export function registerMedia(): void {
  registerPage({ route: 'memo', enter: (tab) => tab === 'media' && renderMediaCollection() });
}

/*
 * Fills the help dialog and publishes it for other modules. Clicks in the navigation and calls of
 * `openHelp` both go through `renderSection`, which keeps the marked entry and the text in step.
 * `registerHelp` has to run before the navigation has any entries.
 */
import { byId, el, onClick, setCurrent } from '../../../../base/dom/page/elements';
import { modules, publish } from '../../../../shell/modules/page/modules';
import { Dialog } from '../../../../shell/ui/page/dialog';
import { helpData, SECTIONS, sectionNodes } from './help';

const dialog = new Dialog('help-modal');

function renderSection(id: string): void {
  for (const entry of document.querySelectorAll<HTMLElement>('.help-nav-item'))
    setCurrent(entry, entry.dataset.section === id);
  const body = byId('help-body');
  body?.replaceChildren(sectionNodes(id));
  // The body element is reused, so it would otherwise keep the scroll position of the previous
  // section.
  body?.scrollTo(0, 0);
}

export function openHelp(section?: string): void {
  // `||` rather than `??`, so an empty string also leads to the first section.
  const id = section || SECTIONS[0]!.id;
  renderSection(id);
  // A dialog that is already open only changes its section; one that is still closing is opened
  // again.
  if (!dialog.isOpen || dialog.isLeaving) dialog.open(document.querySelector<HTMLElement>('.help-nav-item.active'));
}

export function registerHelp(): void {
  // Hidden sections get no entry here, yet `openHelp` can still show them by id.
  const entries = SECTIONS.filter(({ isHidden }) => !isHidden).map(({ id, title }) =>
    el('button', { class: 'side-item help-nav-item', type: 'button', 'data-section': id }, title),
  );
  const list = byId('help-nav');
  list?.append(...entries);
  list?.addEventListener('click', ({ target }) => {
    // One listener serves all entries; a click in the gaps between them finds no id and is
    // ignored.
    const id = (target as Element).closest<HTMLElement>('.help-nav-item')?.dataset.section;
    if (id) renderSection(id);
  });
  onClick('help-play-guide-btn', () => {
    dialog.close();
    modules.AgentGuide?.show();
  });
  publish('helpData', helpData);
  publish('openHelp', openHelp);
}

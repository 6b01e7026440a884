/*
 * Supplies the controls used around a note: the colour dots, the folder select and the buttons
 * that call the AI. A colour becomes three CSS properties in `paper`, which go either into markup
 * through paperStyle or onto a live element through paint. The dots themselves hold the chosen
 * colour, and chosenColor reads it back from them.
 */
import { byId, el, onClick } from '../../../base/dom/page/elements';
import { isEndpointComplete } from '../../../chat/models/shared/endpoint';
import { failureReason } from '../../../chat/models/shared/failure-reason';
import { modules } from '../../../shell/modules/page/modules';
import { openSettingsPage } from '../../../shell/settings/page/pages';
import { showToast } from '../../../shell/ui/page/toast';
import { colorOf, DEFAULT_COLOR, STICKY_COLORS } from '../shared/colors';
import { getFolders } from './folder-records';

const paper = (color: string): [property: string, value: string][] => {
  const { bg, border, tape } = colorOf(color);
  return [
    ['--sticky-bg', bg],
    ['--sticky-border', border],
    ['--sticky-tape', tape],
  ];
};

/** The style of an element in this colour, for its markup. */
export function paperStyle(color: string): string {
  return paper(color)
    .map((property) => property.join(': '))
    .join('; ');
}

export function paint(sheet: HTMLElement, color: string): void {
  for (const [property, value] of paper(color)) sheet.style.setProperty(property, value);
}

/** Fills `box` with a dot for each colour; `sheet` takes the one that is chosen. */
export function colorDots(box: HTMLElement, sheet: HTMLElement): void {
  for (const [value, { name }] of STICKY_COLORS) {
    // The id of the box names the radio group, so two boxes on one page need different ids, or
    // choosing in one would clear the other.
    const attributes = { type: 'radio', class: 'sticky-dot', name: box.id, value, title: name, 'data-color': value };
    box.append(el('input', { ...attributes, style: paperStyle(value), checked: value === DEFAULT_COLOR }));
  }
  paint(sheet, DEFAULT_COLOR);
  box.addEventListener('change', () => paint(sheet, chosenColor(box)));
}

const dots = (box: HTMLElement): HTMLInputElement[] => [...box.querySelectorAll('input')];

export function chosenColor(box: HTMLElement): string {
  return dots(box).find(({ checked }) => checked)?.value ?? DEFAULT_COLOR;
}

/** None is chosen when there is no such colour. */
export function chooseColor(box: HTMLElement, color: string): void {
  // Setting `checked` from code fires no change event, so the sheet keeps its old colour until the
  // caller paints it. With none checked, chosenColor answers `DEFAULT_COLOR`.
  for (const dot of dots(box)) dot.checked = dot.value === color;
}

export function fillFolders(select: HTMLSelectElement, chosen: string | null): void {
  select.replaceChildren(new Option('未分类', ''), ...getFolders().map(({ id, name }) => new Option(name, id)));
  select.value = chosen ?? '';
  // A value without an option, such as the id of a deleted folder, leaves the select at index -1
  // and blank. It then falls back to the entry for no folder.
  if (select.selectedIndex < 0) select.value = '';
}

function leadToModels(): void {
  const act = (): void => openSettingsPage('models');
  showToast('要先在设置里配好 AI 模型', 'warning', undefined, { label: '去设置', act });
}

/** A button that says what it is doing, and can't be pressed again meanwhile. */
export function onAiButton(id: string, busyText: string, failure: string, act: () => Promise<void>): void {
  onClick(id, async () => {
    // Checked at each press, so a model set up later works without registering the button again.
    if (!isEndpointComplete(modules.getAIConfig?.() ?? {})) return leadToModels();
    const button = byId(id, HTMLButtonElement)!;
    // Only the text is put back afterwards, so an icon inside the button would be lost.
    const label = button.textContent;
    button.disabled = true;
    button.textContent = busyText;
    try {
      await act();
    } catch (error) {
      showToast(`${failure}：${failureReason(error)}`, 'error');
    } finally {
      // Runs after a failure too, so the button can't stay disabled once `act` has settled.
      button.textContent = label;
      button.disabled = false;
    }
  });
}

/*
 * Collects pictures for the next task from pasting, the file chooser and dropping. All three ways
 * end in `addPictures`, which puts each lot at the end of one promise chain; `addLot` then has the
 * files compressed and adds the accepted ones to `pictures`. A sender can wait for
 * `comingPictures` so that no picture still being prepared is left behind. `initPictures` must run
 * first, since it creates the list.
 */
import { html } from 'lit-html';
import { byId, onClick } from '../../../../base/dom/page/elements';
import { PendingList } from '../../../../shell/ui/page/conversation/pending-list';
import { type CompressedImage, ingestImageFiles } from '../../../../shell/ui/page/images';
import { showToast } from '../../../../shell/ui/page/toast';
import { pastedPictures, picturesIn } from '../../../../shell/ui/page/transferred-pictures';

/** The pictures that go out with the next task. */
export let pictures: PendingList<CompressedImage>;
/** One lot after the other: each sees how much room the last has left. */
let underWay: Promise<void> = Promise.resolve();
/**
 * Lots not yet finished. A count and not a flag, because a second lot may be waiting when the
 * first ends.
 */
let lots = 0;

/** Settles once what was pasted last is there; null: nothing is under way. */
export const comingPictures = (): Promise<void> | null => (lots > 0 ? underWay : null);

/**
 * At least 1KB, so a picture of 300 bytes is not shown as 0KB.
 */
const label = ({ width, height, sizeBytes }: CompressedImage): string =>
  `${width}×${height} · ${Math.max(1, Math.round(sizeBytes / 1024))}KB`;

export function initPictures(box: HTMLElement, onChange: () => void): void {
  pictures = new PendingList(byId('agent-image-queue')!, {
    box,
    removal: '移除这张图片',
    draw: ({ dataUrl }, index) => html`<img src=${dataUrl} alt="待发送图片" />0${index + 1}`,
    title: label,
    onChange,
  });
  box.addEventListener('paste', (event) => {
    const pasted = pastedPictures(event.clipboardData);
    // Without pictures the event goes on untouched, and the browser pastes the text as usual.
    if (pasted.length === 0) return;
    event.preventDefault();
    addPictures(pasted);
  });
  bindChooser();
  bindDrop(byId('agent-main')!);
}

function addPictures(files: readonly File[]): void {
  // Raised at once, not when the lot's turn comes, so `comingPictures` sees it right after the
  // paste. The `finally` belongs to the stored promise: whoever waits for it finds the count
  // already lowered, after a failure, too.
  lots++;
  underWay = underWay.then(() => addLot(files)).finally(() => lots--);
}

async function addLot(files: readonly File[]): Promise<void> {
  const { accepted } = await ingestImageFiles(files, {
    currentCount: pictures.items.length,
    toast: (message) => showToast(message, 'warning'),
  });
  if (accepted.length > 0) pictures.add(...accepted);
}

function bindChooser(): void {
  const chooser = byId('agent-attach-file', HTMLInputElement)!;
  onClick('agent-attach-btn', () => chooser.click());
  chooser.addEventListener('change', () => {
    // Copied before the value is cleared, since clearing empties the chooser's own list and the
    // lot may have to wait its turn.
    addPictures([...(chooser.files ?? [])]);
    // The same one can be chosen again.
    chooser.value = '';
  });
}

function bindDrop(place: HTMLElement): void {
  const area = byId('agent-input-area')!;
  // While something is dragged, the browser reveals the types but not yet the files, so it can't
  // be told here whether they are pictures.
  const hasFiles = ({ dataTransfer }: DragEvent): boolean => dataTransfer?.types.includes('Files') ?? false;
  const mark = (on: boolean): void => void area.classList.toggle('agent-drop-active', on);
  place.addEventListener('dragover', (event) => {
    if (!hasFiles(event)) return;
    // Without this the browser doesn't allow a drop here.
    event.preventDefault();
    event.dataTransfer!.dropEffect = 'copy';
    mark(true);
  });
  place.addEventListener('dragleave', ({ relatedTarget }) => {
    // The event also fires on the way from one child to another; the mark stays then. On leaving
    // the window `relatedTarget` is null, which is not inside, so the mark goes.
    if (!place.contains(relatedTarget as Node | null)) mark(false);
  });
  place.addEventListener('drop', (event) => {
    if (!hasFiles(event)) return;
    event.preventDefault();
    mark(false);
    const dropped = picturesIn(event.dataTransfer);
    // Of three files with two pictures, the two are added and the user is told about the rest.
    if (dropped.length < event.dataTransfer!.files.length) showToast('仅支持拖入图片文件', 'warning');
    addPictures(dropped);
  });
}

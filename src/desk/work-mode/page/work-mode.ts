/*
 * Ties the events of canvas, keyboard, search field and toolbar to the modules that do the work,
 * and gives the shell its hooks for entering, leaving, undo and escape. Changes come back by one
 * path: `./projects` emits through onProjects, and the listener added in start() redraws the list
 * and the canvas. That listener has to be there before the projects are loaded. Presses are shared
 * with `./pointer` through `lastPress`, and selection, chain and search through `marks`, so a
 * click can tell what its own press has already done.
 */
import { byId, onClick } from '../../../base/dom/page/elements';
import { onTyped } from '../../../base/dom/page/fields';
import { isTyping, onEnter } from '../../../base/dom/page/keys';
import { publish } from '../../../shell/modules/page/modules';
import { whenRestored } from '../../../shell/recycle/page/trash';
import { keeping } from '../../../shell/store/page/keep';
import { openPath } from '../../../shell/ui/page/open-path';
import { dismissAll, isAnythingOpen } from '../../../shell/ui/page/outside';
import { isPageSeen, parseHash, registerPage } from '../../../shell/ui/page/pages';
import { showToast } from '../../../shell/ui/page/toast';
import { isPicture } from '../shared/graph';
import { disconnectNodes } from '../shared/operations';
import { filesOf } from '../shared/records';
import {
  cardAt,
  draw,
  fitView,
  getView,
  goToCard,
  onPictureFailed,
  onPictureLoaded,
  pointOf,
  schedule,
  scheduleChanged,
  showFocused,
  takeView,
  viewport,
  zoomTo,
} from './canvas';
import { brokenPictures } from './card';
import { addCard, deleteCard, toggleCollapsed } from './card-actions';
import { endEdit, rescueEdited, resumeUnkept, startEdit } from './edit';
import { chooseFiles, choosePicture, showPicture } from './files';
import { dropMarks, marks, searchHits } from './marks';
import { onContextMenu, showAddMenu, showMoreMenu, showNodeMenu, toggleFullscreen } from './menus';
import { holdSpace, lastPress, onMove, onPress, onRelease, onWheel, stopPanning } from './pointer';
import { askForProject, drawProjects } from './project-list';
import {
  canRedo,
  canUndo,
  changeNodes,
  currentNodes,
  findNode,
  loadProjects,
  onProjects,
  redoOne,
  showRestored,
} from './projects';
import { tidyPictures } from './tidy-pictures';
import { undoLast } from './undo';
import { WM } from './wm';

function onClickInside(event: MouseEvent): void {
  // Of a key, `detail` is 0.
  if (event.detail > 0 && lastPress.hasMoved) return;
  const target = event.target as Element;
  // The innermost element with one of these attributes decides. Without any, all values are
  // undefined and the click does nothing more. A line is deleted only if its press hasn't just put
  // away something open; buttons act in either case.
  const pressed = target.closest<HTMLElement | SVGElement>('[data-act], [data-open], [data-from]');
  const { act, open, from, to } = pressed?.dataset ?? {};
  const id = cardAt(event);
  if (act === 'menu') showNodeMenu(pressed as HTMLElement, id!);
  else if (act === 'collapse') toggleCollapsed(id!);
  else if (act === 'picture') void choosePicture(id!);
  else if (act === 'files') void chooseFiles(id!);
  else if (open) void openPath(open);
  else if (from && to && !lastPress.hasClosed) void disconnect(from, to);
}

async function disconnect(from: string, to: string): Promise<void> {
  // The line goes at once, but the message waits for `kept`. If nothing was changed, or the change
  // wasn't kept, there is no message.
  const { answer, kept } = keeping(() => changeNodes((nodes) => disconnectNodes(nodes, from, to)));
  if (answer && (await kept)) showToast('连线已删除，Ctrl+Z 可撤销');
}

/** How many letters of a card's text stand before that point. */
function letterAt({ clientX, clientY }: MouseEvent): number | undefined {
  // The offset counts within one text node, so it is used only if that node lies directly in the
  // card's text. Anywhere else the result is undefined, and startEdit gets no caret position.
  const place = document.caretRangeFromPoint(clientX, clientY);
  return place?.startContainer.parentElement?.matches('.wm-node-text') ? place.startOffset : undefined;
}

/** The text to write on, the picture in large, or the first file; where there is none yet, it is asked for. */
function openContent(id: string, event: MouseEvent): void {
  const node = findNode(id)!;
  const [file] = filesOf(node);
  // A picture that has failed to load counts as none: another one is chosen instead of showing it
  // in large.
  if (node.type === 'text') startEdit(id, 'content', { caret: letterAt(event) });
  else if (node.type === 'file') void (file ? openPath(file.path) : chooseFiles(id));
  else if (isPicture(node.content) && !brokenPictures.has(node.content)) showPicture(node.content);
  else void choosePicture(id);
}

function onDoubleClick(event: MouseEvent): void {
  const target = event.target as Element;
  // These have their own answer to clicks. Without this check, a double click on a button in a
  // card would also open the card's content.
  if (target.closest('.wm-editing, button, .line-hitarea, #wm-toolbar')) return;
  const id = cardAt(event);
  if (id && target.closest('.wm-node-title')) startEdit(id, 'title');
  else if (id) openContent(id, event);
  else if (!marks.chain) addCard('text', pointOf(event));
}

/** Whether a key means the canvas, and neither a text nor a button that the keys have led to. */
const isForCanvas = (): boolean =>
  parseHash().module === 'workmode' &&
  !isTyping() &&
  !isAnythingOpen() &&
  !document.activeElement?.matches('button:focus-visible, select');

function onKey(event: KeyboardEvent): void {
  if (!isForCanvas()) return;
  const { key, ctrlKey, metaKey, shiftKey } = event;
  // The event repeats while the key is held; holdSpace ignores a state that it already has.
  if (key === ' ') holdSpace(true);
  else if (key === 'r' && (ctrlKey || metaKey) && !shiftKey) fitView();
  else if ((key === 'Delete' || key === 'Backspace') && marks.selectedId) void deleteCard(marks.selectedId);
  else if (key === 'Enter' && marks.selectedId) startEdit(marks.selectedId, 'content');
  else return;
  // Only keys that were used get here. Ctrl+R fits the view instead of reloading, while
  // Ctrl+Shift+R keeps the browser's meaning.
  event.preventDefault();
}

function bindCanvas(): void {
  const canvas = viewport();
  canvas.addEventListener('pointerdown', onPress);
  // onWheel calls `preventDefault`, which a passive listener can't do; the browser would scroll or
  // zoom the page as well.
  canvas.addEventListener('wheel', onWheel, { passive: false });
  canvas.addEventListener('click', onClickInside);
  canvas.addEventListener('dblclick', onDoubleClick);
  canvas.addEventListener('contextmenu', onContextMenu);
  canvas.addEventListener('focusin', showFocused);
  // `load` and `error` don't bubble. Only in the capture phase does the canvas hear them from the
  // pictures inside it.
  canvas.addEventListener('load', onPictureLoaded, { capture: true });
  canvas.addEventListener('error', onPictureFailed, { capture: true });
  document.addEventListener('paste', ({ clipboardData }) => {
    // A clipboard that also holds plain text gets no message, since that text may be what is being
    // pasted.
    if (isPageSeen('workmode') && clipboardData?.files.length && !clipboardData.getData('text/plain'))
      showToast('图片贴不到画布上：点「添加节点」选图片，再从文件里选', 'info');
  });
  // Bound to the document, so that a drag which leaves the canvas is still followed, and ends
  // wherever the pointer is let go.
  document.addEventListener('pointermove', onMove);
  document.addEventListener('pointerup', onRelease);
  document.addEventListener('pointercancel', onRelease);
  document.addEventListener('keydown', onKey);
  // Not guarded by isForCanvas: the focus may have moved while the space bar was down, and its
  // release must still count.
  document.addEventListener('keyup', ({ key }) => key === ' ' && holdSpace(false));
  // A window without the focus hears no `keyup`. The second call is needed too: holdSpace returns
  // early if the space bar wasn't down, and a pan by mouse alone would go on.
  window.addEventListener('blur', () => {
    holdSpace(false);
    stopPanning();
  });
}

function search(query: string): void {
  marks.query = query.trim();
  // A search and a marked chain don't stand together. Mere spaces are trimmed to an empty query,
  // which leaves the chain alone.
  if (marks.query) marks.chain = null;
  draw();
}

/** Goes from hit to hit, and from the last to the first. */
function showNextHit(): void {
  const hits = searchHits();
  const found = currentNodes().filter(({ id }) => hits?.has(id));
  // With hits A, B and C in the order of the project's cards: if B is selected, 1 + 1 gives C; if
  // C is, index 3 is empty and A follows. If no hit is selected, -1 + 1 gives A.
  const next = found[found.findIndex(({ id }) => id === marks.selectedId) + 1] ?? found[0];
  if (!next) return;
  marks.selectedId = next.id;
  goToCard(next);
  schedule();
}

function openSearch(): void {
  dismissAll();
  // The class comes before the focus, which a hidden field couldn't take.
  byId('wm-toolbar')!.classList.add('wm-search-open');
  byId('wm-search')!.focus();
}

/** A search that can't be seen any more is over. */
function closeSearch(): void {
  const field = byId('wm-search', HTMLInputElement)!;
  // A value set by code fires no `input` event, so the search has to be ended by hand. The field
  // is emptied before `blur`, whose listener closes only an empty one.
  field.value = '';
  search('');
  field.blur();
  byId('wm-toolbar')!.classList.remove('wm-search-open');
}

function toggleSearch(): void {
  if (byId('wm-toolbar')!.classList.contains('wm-search-open')) closeSearch();
  else openSearch();
}

function bindSearch(): void {
  const field = byId('wm-search', HTMLInputElement)!;
  onTyped(field, () => search(field.value));
  field.addEventListener('keydown', (event) => {
    // During composition, Escape belongs to the input method and must not close the search.
    if (event.key !== 'Escape' || event.isComposing) return;
    // Keeps the same key press from handlers further up, so that one Escape doesn't also close
    // something else.
    event.stopPropagation();
    closeSearch();
  });
  onEnter(field, showNextHit);
  field.addEventListener('blur', () => {
    // With a query in it, the field stays open, because its hits still stand.
    if (!field.value) byId('wm-toolbar')!.classList.remove('wm-search-open');
  });
  onClick('wm-search-toggle', toggleSearch);
  // The field keeps the focus until the click: without it, an empty one would close, and open again.
  byId('wm-search-toggle')!.addEventListener('mousedown', (event) => event.preventDefault());
}

function start(): void {
  // For another project, or records from elsewhere, the order counts: what is being typed is
  // rescued while the old marks still stand, then the marks go and the view is taken over. Unkept
  // edits are resumed only after the drawing has been scheduled. A plain change just redraws.
  onProjects.add((isOther) => {
    if (isOther) {
      rescueEdited();
      dropMarks();
      takeView();
    }
    drawProjects();
    scheduleChanged();
    if (isOther) resumeUnkept();
  });
  bindCanvas();
  bindSearch();
  onClick('wm-new-project', () => void askForProject());
  onClick('wm-add-node', ({ currentTarget }) => showAddMenu(currentTarget as HTMLElement));
  onClick('wm-zoom-in', () => zoomTo(getView().zoom + 0.1));
  onClick('wm-zoom-out', () => zoomTo(getView().zoom - 0.1));
  onClick('wm-zoom-display', () => fitView());
  onClick('wm-more', ({ currentTarget }) => showMoreMenu(currentTarget as HTMLElement));
  onClick('wm-exit-fullscreen', () => toggleFullscreen(false));
  // Comes after the listener above: with no project shown yet, loadProjects calls showProject,
  // whose emit brings the first drawing. The pictures are tidied after it, since that reads the
  // loaded projects.
  loadProjects();
  whenRestored('workmodeProject', ({ id }) => showRestored(id));
  void tidyPictures();
}

/**
 * One call closes one thing, the chain before the full screen. False says that there was nothing
 * to close.
 */
function closeMarks(): boolean {
  if (marks.chain) {
    marks.chain = null;
    draw();
    return true;
  }
  const isFull = document.body.classList.contains('wm-fullscreen');
  if (isFull) toggleFullscreen(false);
  return isFull;
}

/**
 * Where there is nothing to undo, Ctrl+Z goes on to the recycle bin. Whoever has just gone through all his steps, back or
 * forward, doesn't mean that.
 */
function goOneStep(redo: boolean): boolean {
  if (redo ? redoOne() : undoLast()) return true;
  // After three steps back, undo is empty and redo holds three: a fourth Ctrl+Z gets the message
  // and true, so it ends here. With both empty, the answer is false.
  const isAtEnd = redo ? canUndo() : canRedo();
  if (isAtEnd) showToast(redo ? '没有可重做的操作' : '没有可撤销的操作', 'info');
  return isAtEnd;
}

export function registerWorkModePage(): void {
  publish('WM', WM);
  registerPage({
    route: 'workmode',
    start,
    enter: () => {
      drawProjects();
      draw();
    },
    leave: () => {
      // Ends the typing before the page goes. The full-screen class sits on the body, which all
      // pages share, and would otherwise outlast this one.
      endEdit();
      document.body.classList.remove('wm-fullscreen');
    },
    newRecord() {
      dismissAll();
      addCard();
    },
    search: openSearch,
    undo: goOneStep,
    escape: closeMarks,
  });
}

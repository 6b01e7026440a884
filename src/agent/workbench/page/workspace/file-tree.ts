/*
 * Shows the workspace folder as a foldable tree and keeps it in step with the disk. Events such as
 * another workspace, changed files, window focus or a finished tool call lead to show(), at once
 * or after the delay of refreshSoon(). It has the root and the opened folders read again, and a
 * Folder calls draw() when its answer differs from what it held. `folders` keeps the answers by
 * path and `opened` the unfolded paths; the views take their rows from these two and never ask the
 * bridge themselves.
 */
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { errorMessage } from '../../../../base/data/shared/objects';
import { byId } from '../../../../base/dom/page/elements';
import { moveFocusByArrows } from '../../../../base/dom/page/focus';
import { bridge } from '../../../../shell/bridge/page/bridge';
import type { FileEntry } from '../../../../shell/bridge/shared/types';
import { suggestText } from '../../../../shell/ui/page/conversation/box-text';
import { showItemMenu } from '../../../../shell/ui/page/item-menu';
import { openPath } from '../../../../shell/ui/page/open-path';
import { getToolMeta } from '../../../security/shared/tool-meta';
import { fileIcon } from '../../shared/file-icon';
import { composer } from '../composer/input-box';
import { tasks } from '../tasks/running-tasks';
import { selectWorkspace } from './choose';
import { entryMenu, folderMenu } from './file-operations';
import { workspace } from './workspace';

const REFRESH_MS = 1000;
/**
 * Tool categories after which files may have changed; a successful call of another category starts
 * no refresh.
 */
const CHANGING = ['write', 'delete', 'exec', 'external'];

/** What the page knows of a folder. */
class Folder {
  entries?: readonly FileEntry[];
  error?: string;
  private asked = 0;

  constructor(readonly path: string) {}

  /** The answer asked for last counts. What is shown stays until it is there. */
  async read(): Promise<void> {
    // With two reads under way `asked` is 2, so the answer to round 1 is dropped even if it
    // arrives last.
    const round = ++this.asked;
    // A success names `error` as undefined so that Object.assign() wipes an earlier failure. A
    // failure leaves the old entries in place, but folderView() looks at the error first.
    const answer = await bridge!.ipc.invoke('agent-list-files', this.path).then(
      (entries) => ({ entries, error: undefined }),
      (error) => ({ error: errorMessage(error) }),
    );
    if (round !== this.asked) return;
    // Compared as text, since each answer brings new objects; a refresh that finds nothing new
    // draws nothing.
    const before = JSON.stringify([this.entries, this.error]);
    Object.assign(this, answer);
    if (JSON.stringify([this.entries, this.error]) !== before) draw();
  }
}

/**
 * Folding keeps the answer here, so a folder opened again shows its old rows while the new read is
 * under way.
 */
const folders = new Map<string, Folder>();
/**
 * Folding a parent leaves the paths below it in the set, so they are unfolded again together with
 * it.
 */
const opened = new Set<string>();
let isRefreshing = false;

const panel = () => byId('agent-files', HTMLDetailsElement)!;

export function initFileTree(): void {
  const tree = byId('agent-file-tree')!;
  moveFocusByArrows(tree);
  tree.addEventListener('keydown', foldByArrows);
  panel().addEventListener('toggle', show);
  panel()
    .closest('.sub-panel')!
    .addEventListener('contextmenu', (event) => offerNew(event as MouseEvent));
  // An answer still on its way to a cleared Folder changes only that object, which no view reads
  // any more.
  workspace.onChange.add(() => {
    folders.clear();
    opened.clear();
    show();
  });
  workspace.onFilesChange.add(show);
  // Whoever comes back may have put files there.
  window.addEventListener('focus', refreshSoon);
  tasks.onDone.add(refreshSoon);
  tasks.onEvent.add((event) => {
    // Other events, failed calls and tools without meta data end up at {}, so the category is ''
    // and nothing happens.
    const { category = '' } = (event.type === 'tool_complete' && event.success && getToolMeta(event.toolName)) || {};
    if (CHANGING.includes(category)) refreshSoon();
  });
}

/** On a blank place beside the page. The tree unfolds, since what is made appears there. */
function offerNew(event: MouseEvent): void {
  // Rows are buttons with a menu of their own, and their event bubbles up to here as well.
  if (!workspace.path || (event.target as Element).closest('button')) return;
  panel().open = true;
  showItemMenu(event, folderMenu(workspace.path), 'agent-file-ctx-menu');
}

/**
 * Rows of files have no aria-expanded, so isOpen is null and neither arrow acts on them. For a
 * folder the click goes through toggle(), as with the mouse.
 */
function foldByArrows({ key, target }: KeyboardEvent): void {
  const isOpen = (target as Element).getAttribute('aria-expanded');
  if ((key === 'ArrowRight' && isOpen === 'false') || (key === 'ArrowLeft' && isOpen === 'true'))
    (target as HTMLElement).click();
}

/** Reads anew what is seen; the rest when it is opened. */
function show(): void {
  // A folded panel asks nothing of the bridge; its toggle event calls show() again when it opens.
  if (workspace.path && panel().open) for (const path of [workspace.path, ...opened]) bring(path);
  draw();
}

function bring(path: string): void {
  const folder = folders.get(path) ?? new Folder(path);
  folders.set(path, folder);
  void folder.read();
}

/**
 * Later signals join the timer that runs: at 0, 300 and 900 ms they give one show() at about 1000
 * ms. The timer isn't set back, so steady events can't put the refresh off for good.
 */
function refreshSoon(): void {
  if (isRefreshing) return;
  isRefreshing = true;
  setTimeout(() => {
    isRefreshing = false;
    show();
  }, REFRESH_MS);
}

function draw(): void {
  if (panel().open) render(workspace.path ? folderView(workspace.path) : noFolderView(), byId('agent-file-tree')!);
}

const noFolderView = (): TemplateResult => html`<div class="agent-files-none">
  <p class="hint">工作区尚未指定</p>
  <button id="agent-select-workspace-from-tree" class="btn btn-sm" type="button" @click=${selectWorkspace}>选择文件夹</button>
  <p class="hint">或输入 <code>/workspace</code></p>
</div>`;

function folderView(path: string): TemplateResult {
  const { entries, error } = folders.get(path) ?? {};
  // An error goes before entries, which may be left from an earlier success. No entries at all
  // means that the first answer is still awaited, unlike an empty list.
  if (error) return html`<p class="hint agent-file-empty">加载失败: ${error}</p>`;
  if (!entries) return html`<p class="hint agent-file-loading">加载中...</p>`;
  if (entries.length === 0) return html`<p class="hint agent-file-empty">空文件夹</p>`;
  // By path: the row under the pointer, or with the focus, stays the same file when others come.
  return html`${repeat(entries, (entry) => entry.path, entryView)}`;
}

function entryView(entry: FileEntry): TemplateResult {
  const { name, path, isDirectory } = entry;
  const isOpen = isDirectory && opened.has(path);
  return html`<button
      class="side-item agent-file-item"
      type="button"
      title=${path}
      aria-expanded=${isDirectory ? isOpen : nothing}
      @click=${() => (isDirectory ? toggle(path) : suggestText(composer.box, `读取并分析文件：${path}`, `「${path}」`))}
      @dblclick=${() => !isDirectory && openPath(path)}
      @contextmenu=${(event: MouseEvent) => showItemMenu(event, entryMenu(entry), 'agent-file-ctx-menu')}
    >
      <span class="agent-file-icon" aria-hidden="true">${fileIcon(entry)}</span><span class="grow">${name}</span>
    </button>
    ${isOpen ? html`<div class="agent-file-children">${folderView(path)}</div>` : nothing}`;
}

function toggle(path: string): void {
  // delete() tells whether the path was there: true has just folded it, false means it was folded
  // and is to be opened.
  if (!opened.delete(path)) {
    opened.add(path);
    bring(path);
  }
  // Doesn't wait for the read: the row unfolds at once, with cached entries or the loading line.
  draw();
}

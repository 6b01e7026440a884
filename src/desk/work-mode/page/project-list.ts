/*
 * Draws the list of projects and answers its prompts, menus and clicks. Each change goes to a
 * function of `./projects`, which replaces the records and tells its listeners; the page's
 * listener then calls drawProjects, which reads all projects anew. Only the archive's toggle draws
 * by itself. The state kept here is small: whether the archive is unfolded, and the timer of a
 * drawing that a press has put off.
 */
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { byId } from '../../../base/dom/page/elements';
import type { wmProject } from '../../../shell/store/shared/records/desk';
import { showConfirm, showPrompt } from '../../../shell/ui/page/dialogs';
import { showItemMenu } from '../../../shell/ui/page/item-menu';
import { nameInRow } from '../../../shell/ui/page/name-in-row';
import { showToast } from '../../../shell/ui/page/toast';
import {
  addProject,
  allProjects,
  archiveProject,
  changeProject,
  currentProject,
  deleteProject,
  showProject,
} from './projects';

/**
 * No part of the projects' records, so it isn't saved: the archive is folded again after a reload.
 */
let isArchiveOpen = false;

export async function askForProject(): Promise<void> {
  const name = await showPrompt('项目名称', '新项目');
  if (name) addProject(name);
}

async function rename({ id, name: before }: wmProject): Promise<void> {
  const name = await showPrompt('重命名项目', before);
  // An unchanged name must not be saved: changeProject would set a new `updatedAt`, and the
  // project would move up in the list.
  if (name && name !== before) changeProject(id, { name });
}

async function remove(project: wmProject): Promise<void> {
  const question = `确定删除项目「${project.name}」？删除后会移入回收站，30 天内可恢复。`;
  if (!(await showConfirm(question, '删除项目'))) return;
  // The records may have changed while the question was open. Looked up again, the project goes to
  // the recycle bin as it is now, and one that is already gone isn't deleted twice.
  const latest = allProjects().find(({ id }) => id === project.id);
  if (latest && (await deleteProject(latest))) showToast('项目已移入回收站（30 天内可恢复）');
}

function showMenu(at: MouseEvent | HTMLElement, project: wmProject): void {
  const { id, pinned = false, archived = false } = project;
  // Archiving has a function of its own, because it also shows another project when the shown one
  // goes to the archive.
  showItemMenu(
    at,
    [
      { label: '重命名', icon: '#i-pencil', act: () => void rename(project) },
      { label: pinned ? '取消置顶' : '置顶', icon: '#i-pin', act: () => changeProject(id, { pinned: !pinned }) },
      { label: archived ? '取消归档' : '归档', icon: '#i-archive', act: () => archiveProject(id, !archived) },
      'line',
      { label: '删除', icon: '#i-trash-2', danger: true, act: () => void remove(project) },
    ],
    'wm-project-ctx-menu',
  );
}

const entry = (project: wmProject): TemplateResult => {
  const { id, name, nodes, pinned, archived } = project;
  const isShown = id === currentProject()?.id;
  return html`<li class="wm-project-row">
    <button
      class="side-item wm-project-item ${isShown ? 'active' : ''} ${archived ? 'archived' : ''}"
      type="button"
      data-id=${id}
      aria-current=${isShown ? 'true' : nothing}
      @click=${() => showProject(id)}
      @contextmenu=${(event: MouseEvent) => showMenu(event, project)}
    >
      ${pinned ? html`<svg class="icon"><title>已置顶</title><use href="#i-pin"></use></svg>` : nothing}
      <span class="grow" title=${name}>${name}</span><span class="count">${nodes.length}</span>
    </button>
    <button
      class="icon-btn btn-sm"
      type="button"
      title="项目菜单"
      aria-label=${nameInRow('项目菜单', name)}
      @click=${({ currentTarget }: Event) => showMenu(currentTarget as HTMLElement, project)}
    >
      <svg class="icon"><use href="#i-ellipsis"></use></svg>
    </button>
  </li>`;
};

/** By id: what has the focus stays the same project when the order changes. */
const entries = (projects: readonly wmProject[]): unknown => repeat(projects, ({ id }) => id, entry);

function archive(archived: readonly wmProject[]): TemplateResult {
  const toggle = (): void => {
    // No record changes here, so no listener is told, and the list has to be drawn by hand.
    isArchiveOpen = !isArchiveOpen;
    drawProjects();
  };
  return html`<li>
      <button class="side-item wm-archive-toggle" type="button" aria-expanded=${isArchiveOpen} @click=${toggle}>
        ${isArchiveOpen ? '▾' : '▸'} 归档 (${archived.length})
      </button>
    </li>
    ${isArchiveOpen ? entries(archived) : nothing}`;
}

let waiting: ReturnType<typeof setTimeout> | undefined;

/** A press ends what is being typed, which may put its project first: until it is over, each entry stays where it was pressed. */
export function drawProjects(): void {
  const place = byId('wm-project-list')!;
  clearTimeout(waiting);
  if (place.matches(':active')) {
    // Looks again every 50 ms until the press is over. Each call clears the timer before, so
    // several changes during one press end in one drawing, with the latest records.
    waiting = setTimeout(drawProjects, 50);
    return;
  }
  const projects = allProjects();
  // Archived projects keep the order of the records; only the others are sorted.
  const archived = projects.filter((project) => project.archived);
  // Pinned ones first, then the last changed. A pinned project with `updatedAt` 5 stands before an
  // unpinned one with 9; if both are pinned, 9 comes first. A missing time counts as 0. `filter`
  // makes a new array, so `sort` leaves the shared records alone.
  const active = projects
    .filter((project) => !project.archived)
    .sort((a, b) => Number(b.pinned ?? false) - Number(a.pinned ?? false) || (b.updatedAt || 0) - (a.updatedAt || 0));
  // Meant for no projects at all: if all are archived, just the archive's row is seen.
  const empty = html`<li class="wm-no-projects">还没有项目<br />点击上方按钮创建</li>`;
  const list = html`${projects.length === 0 ? empty : entries(active)}${archived.length ? archive(archived) : nothing}`;
  const focused = place.querySelector<HTMLElement>(':focus');
  render(list, place);
  // A row that moves loses it.
  focused?.focus({ preventScroll: true });
}

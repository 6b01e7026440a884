import { Listeners } from '../../../base/data/shared/listeners';
import { discard } from '../../../shell/recycle/page/trash';
import { keep } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import type { wmNode, wmProject } from '../../../shell/store/shared/records/desk';
import { Autosave } from '../../../shell/ui/page/autosave';
import { type History, NO_HISTORY, recordChange, step, stillFitting } from '../shared/history';
import { createNode, createProject, type NewNode, readProjects, START_VIEW } from '../shared/records';
import type { View } from '../shared/view';

type Nodes = readonly wmNode[];

let projects: readonly wmProject[] = [];
let currentId: string | null = null;
let history: History = NO_HISTORY;
/** What comes back from the store now is what this page gives it. */
let isSaving = false;

/** After each change, and with `isOther` when another project is shown or the records came from elsewhere. */
export const onProjects = new Listeners<[isOther: boolean]>();

export const allProjects = (): readonly wmProject[] => projects;
export const currentProject = (): wmProject | undefined => projects.find(({ id }) => id === currentId);
export const currentNodes = (): Nodes => currentProject()?.nodes ?? [];
export const findNode = (id: string): wmNode | undefined => currentNodes().find((node) => node.id === id);

function saving<Answer>(save: () => Answer): Answer {
  isSaving = true;
  try {
    return save();
  } finally {
    isSaving = false;
  }
}

/** Cards that were added here and that the disk hasn't taken yet. */
const unstored = new Set<string>();
export const isStored = (id: string): boolean => !unstored.has(id);

function store(next: readonly wmProject[]): void {
  projects = next;
  const sent = next.flatMap(({ nodes }) => nodes.flatMap(({ id }) => (unstored.has(id) ? [id] : [])));
  const kept = saving(() => keep({ workModeProjects: [...next] }));
  void kept.then((isKept) => {
    if (isKept) for (const id of sent) unstored.delete(id);
  });
}

function saveProjects(next: readonly wmProject[], isOther = false): void {
  store(next);
  onProjects.emit(isOther);
}

/** Whether the disk takes what is on its way there. */
export const whenKept = (): Promise<boolean> => keep({ workModeProjects: Store.load('workModeProjects', []) });

const lastChanged = ([first, ...others]: readonly wmProject[]): wmProject | undefined =>
  others.reduce((last, project) => (project.updatedAt > last!.updatedAt ? project : last), first);

export function loadProjects(): void {
  const read = readProjects(Store.load('workModeProjects', []), Date.now());
  projects = read.projects;
  if (!currentProject())
    showProject((lastChanged(projects.filter(({ archived }) => !archived)) ?? projects[0])?.id ?? null);
  if (read.isMigrated) saveProjects(projects);
}

/** Shows what is stored, after another device, a restore or the recycle bin has changed it, or the disk has refused a change. */
export function showStored(): void {
  const before = new Map(projects.map(({ id, nodes }) => [id, nodes]));
  loadProjects();
  const now = new Map(projects.map(({ id, nodes }) => [id, nodes]));
  history = stillFitting(history, (id) => before.has(id) && now.has(id) && !isSame(before.get(id), now.get(id)));
  onProjects.emit(true);
}

Store.on('workModeProjects', () => {
  if (!isSaving) showStored();
});

const isSame = (a: unknown, b: unknown): boolean => a === b || JSON.stringify(a) === JSON.stringify(b);

export function showProject(id: string | null): void {
  viewSaver.flush();
  currentId = id;
  onProjects.emit(true);
}

/** `viewport`: where somebody looks already. */
export function addProject(name: string, viewport: View = START_VIEW): void {
  const project = { ...createProject(projects, name, Date.now()), viewport };
  viewSaver.flush();
  currentId = project.id;
  saveProjects([...projects, project], true);
}

export function changeProject(id: string, changes: Partial<wmProject>): void {
  const updatedAt = Date.now();
  saveProjects(projects.map((project) => (project.id === id ? { ...project, ...changes, updatedAt } : project)));
}

/** An archived project makes room for one that isn't. */
export function archiveProject(id: string, archived: boolean): void {
  changeProject(id, { archived });
  if (archived && id === currentId) showProject((projects.find((other) => !other.archived) ?? projects[0])!.id);
}

/** Projects that were deleted here, each with the step that came before. */
const deletions: { id: string; after: unknown; wasShown: boolean }[] = [];

/** One that was being looked at is looked at again. */
export function showRestored(id: string): void {
  if (deletions.findLast((deletion) => deletion.id === id)?.wasShown) showProject(id);
}

/** The project whose deletion is the last thing that was done here. */
export function lastDeleted(): string | undefined {
  while (projects.some(({ id }) => id === deletions.at(-1)?.id)) deletions.pop();
  const last = deletions.at(-1);
  return last?.after === history.undo.at(-1) ? last?.id : undefined;
}

/** Nobody asked for an archived one: with nothing else left, none is shown. */
export function deleteProject(project: wmProject): Promise<boolean> {
  viewSaver.flush();
  deletions.push({ id: project.id, after: history.undo.at(-1), wasShown: currentId === project.id });
  const rest = projects.filter(({ id }) => id !== project.id);
  projects = rest;
  const gone = { type: 'workmodeProject', item: project, label: project.name } as const;
  const kept = saving(() => discard([gone], { workModeProjects: rest }));
  if (currentId === project.id) currentId = rest.find(({ archived }) => !archived)?.id ?? null;
  onProjects.emit(true);
  return kept;
}

function saveNodes(nodes: Nodes): void {
  if (currentId) changeProject(currentId, { nodes: [...nodes] });
}

/** Changes a project's cards, as one step that can be taken back. False: there was nothing to change. */
export function changeNodes(change: (nodes: Nodes) => Nodes, projectId = currentId): boolean {
  const before = projects.find(({ id }) => id === projectId)?.nodes;
  const after = before && change(before);
  if (!projectId || !after || after === before) return false;
  history = recordChange(history, { projectId, nodes: before });
  changeProject(projectId, { nodes: [...after] });
  return true;
}

/** While somebody types: saved, but no step of its own. */
export function changeQuietly(change: (nodes: Nodes) => Nodes): void {
  const before = currentNodes();
  const after = change(before);
  if (after !== before) saveNodes(after);
}

/** Gives contents another form that shows the same, in all projects: no change that anybody made. */
export function replaceContents(forms: ReadonlyMap<string, string>): void {
  const replaced = (node: wmNode): wmNode => {
    const content = forms.get(node.content);
    return content === undefined ? node : { ...node, content };
  };
  saveProjects(projects.map((project) => ({ ...project, nodes: project.nodes.map(replaced) })));
}

/** Of all cards that are there, or that a step back or forward would bring. */
export function allContents(): Set<string> {
  const lists = [...projects, ...history.undo, ...history.redo].map(({ nodes }) => nodes);
  return new Set(
    lists.flatMap((nodes) => nodes.flatMap((node) => [node.content, ...Object.values(node.contents ?? {})])),
  );
}

/** The step of what was saved quietly. */
export function recordBefore(nodes: Nodes): void {
  if (currentId) history = recordChange(history, { projectId: currentId, nodes });
}

/** Without a project, the first card makes one, seen as the canvas is now. */
export function addNode(given: NewNode, view?: View): wmNode {
  if (!currentProject()) addProject('新项目', view);
  const node = createNode(currentNodes(), given, Date.now());
  unstored.add(node.id);
  changeNodes((nodes) => [...nodes, node]);
  return node;
}

/** A card that the disk has refused is in sight again, and goes out with the next change. */
export function showUnstored(node: wmNode, project: wmProject): void {
  const known = projects.some(({ id }) => id === project.id) ? projects : [...projects, { ...project, nodes: [] }];
  projects = known.map((one) => (one.id === project.id ? { ...one, nodes: [...one.nodes, node] } : one));
  currentId = project.id;
  onProjects.emit(false);
}

function goTo(direction: 'undo' | 'redo'): boolean {
  const stepped = currentId && step(history, direction, { projectId: currentId, nodes: currentNodes() });
  if (!stepped) return false;
  history = stepped.history;
  saveNodes(stepped.nodes);
  return true;
}

/** Also where the next step is another project's. */
export const canUndo = (): boolean => history.undo.length > 0;
export const canRedo = (): boolean => history.redo.length > 0;
export const undoOne = (): boolean => goTo('undo');
export const redoOne = (): boolean => goTo('redo');

let nextView: View | undefined;
/** Where somebody looks is no change of the project. */
const viewSaver = new Autosave(
  () => {
    const viewport = nextView;
    if (viewport) store(projects.map((project) => (project.id === currentId ? { ...project, viewport } : project)));
  },
  { pause: 500 },
);

export function saveView(view: View): void {
  nextView = view;
  viewSaver.soon();
}

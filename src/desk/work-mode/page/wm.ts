/*
 * Offers projects and cards to code outside this page. An id is first resolved to a project, then
 * the change goes through changeNodes, which records it as a step for undo, saves it and tells the
 * listeners that redraw.
 */
import type { Port, wmNode, wmProject } from '../../../shell/store/shared/records/desk';
import { connectNodes, deleteNode, updateNode } from '../shared/operations';
import { createNode, type NewNode } from '../shared/records';
import { allProjects, changeNodes, currentProject, onProjects, redoOne, undoOne } from './projects';

type ProjectId = string | null | undefined;

/**
 * Only an empty id means the shown project. One that matches nothing gives undefined and doesn't
 * fall back.
 */
const projectOf = (id: ProjectId): wmProject | undefined =>
  id ? allProjects().find((project) => project.id === id) : currentProject();

/**
 * Null, not undefined: undefined would bring in changeNodes' default, the shown project, and an
 * unknown id would change the wrong cards. With null, nothing is changed.
 */
const idOf = (id: ProjectId): string | null => projectOf(id)?.id ?? null;

/** The canvas for other features and for the console. Without a project's id, the shown one is meant. */
export const WM = {
  getProjectData: projectOf,
  getAllProjects: allProjects,
  getCurrentProjectId: (): string | null => currentProject()?.id ?? null,
  addNode(id: ProjectId, type?: wmNode['type'], title?: string, content?: string, x?: number, y?: number) {
    const project = projectOf(id);
    if (!project) return null;
    const given: NewNode = { type, title, content, x, y };
    const node = createNode(project.nodes, given, Date.now());
    changeNodes((nodes) => [...nodes, node], project.id);
    return node;
  },
  connectNodes: (id: ProjectId, from: string, to: string, fromPort?: Port, toPort?: Port): boolean =>
    changeNodes((nodes) => connectNodes(nodes, from, to, fromPort, toPort), idOf(id)),
  deleteNode: (id: ProjectId, node: string): void => void changeNodes((nodes) => deleteNode(nodes, node), idOf(id)),
  updateNode: (id: ProjectId, node: string, updates: Partial<wmNode>): void =>
    void changeNodes((nodes) => updateNode(nodes, node, updates), idOf(id)),
  // With false, the canvas and the list are redrawn, while marks and view stay.
  refreshCanvas: (): void => onProjects.emit(false),
  undoShortcut: (isRedo: boolean): boolean => (isRedo ? redoOne() : undoOne()),
};

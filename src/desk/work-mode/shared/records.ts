import { newId, type Random, randomText } from '../../../base/data/shared/ids';
import { isRecord, recordsOf } from '../../../base/data/shared/objects';
import type { Port, wmConnection, wmNode, wmProject } from '../../../shell/store/shared/records/desk';

export const PORT_POSITIONS: readonly Port[] = ['top', 'right', 'bottom', 'left'];

/** Where a card stands that nobody has put anywhere. */
const START = { x: 200, y: 200 };

/** Of a card that hasn't been drawn yet, in canvas units. */
export const CARD_SIZE = { width: 220, height: 120 };

export const TYPE_META: Readonly<Record<wmNode['type'], string>> = { text: '文本', image: '图片', file: '文件' };

interface NodeColor {
  key: 'none' | NonNullable<wmNode['color']>;
  label: string;
  fill: string;
  border: string;
}

export const WM_COLORS: readonly NodeColor[] = [
  { key: 'none', label: '默认', fill: '#FFFFFF', border: 'rgba(139,90,74,0.15)' },
  { key: 'red', label: '红', fill: '#FDECEA', border: '#E5A79E' },
  { key: 'orange', label: '橙', fill: '#FCF1E4', border: '#E8B47E' },
  { key: 'yellow', label: '黄', fill: '#FAF4DC', border: '#D9BC5C' },
  { key: 'green', label: '绿', fill: '#EFF5E9', border: '#9DBD85' },
  { key: 'blue', label: '蓝', fill: '#EAF1F9', border: '#87A8CE' },
  { key: 'purple', label: '紫', fill: '#F3EEF8', border: '#AC93C2' },
];

export const colorOf = ({ color }: wmNode): NodeColor => WM_COLORS.find(({ key }) => key === color) ?? WM_COLORS[0]!;

export function createProject(
  projects: readonly wmProject[],
  name: string | undefined,
  now: number,
  random?: Random,
): wmProject {
  const id = newId(
    () => `wmproj_${now}_${randomText(4, random)}`,
    (drawn) => projects.some((project) => project.id === drawn),
  );
  const viewport = { x: 0, y: 0, zoom: 1 };
  return { id, name: name || '未命名项目', nodes: [], viewport, createdAt: now, updatedAt: now };
}

export type NewNode = Partial<Pick<wmNode, 'type' | 'title' | 'content' | 'x' | 'y'>>;

export function createNode(nodes: readonly wmNode[], given: NewNode, now: number, random?: Random): wmNode {
  const id = newId(
    () => `wmnode_${now}_${randomText(4, random)}`,
    (drawn) => nodes.some((node) => node.id === drawn),
  );
  const { type = 'text', title = '新节点', content = '', x = START.x, y = START.y } = given;
  return { id, type, title, content, x, y, ...CARD_SIZE, collapsed: false, connections: [], createdAt: now };
}

/** Older data hold an edge as the bare id of its target. */
function readConnection(stored: unknown): wmConnection[] {
  if (typeof stored === 'string') return stored ? [{ nodeId: stored, fromPort: 'bottom', toPort: 'top' }] : [];
  return isRecord(stored) && stored.nodeId ? [stored as unknown as wmConnection] : [];
}

const isOld = (node: wmNode): boolean => node.connections.some((connection) => typeof connection === 'string');

const isWhole = ({ title, content, connections, x, y }: wmNode): boolean =>
  typeof title === 'string' &&
  typeof content === 'string' &&
  Array.isArray(connections) &&
  Number.isFinite(x) &&
  Number.isFinite(y);

/** What an import has left out is completed; what is whole stays the same object. */
function completed(project: wmProject): wmProject {
  const nodes = recordsOf<wmNode>(project.nodes);
  if (nodes.length === project.nodes?.length && nodes.every(isWhole)) return project;
  const complete = (node: wmNode): wmNode => ({
    ...node,
    title: String(node.title ?? ''),
    content: String(node.content ?? ''),
    connections: Array.isArray(node.connections) ? node.connections : [],
    x: Number.isFinite(node.x) ? node.x : START.x,
    y: Number.isFinite(node.y) ? node.y : START.y,
  });
  return { ...project, nodes: nodes.map((node) => (isWhole(node) ? node : complete(node))) };
}

/** The stored projects as the canvas needs them. `isMigrated`: old edges were among them, and the new form is to be saved. */
export function readProjects(stored: unknown, now: number): { projects: wmProject[]; isMigrated: boolean } {
  const whole = recordsOf<wmProject>(stored).map(completed);
  const projects = whole.map((project) => {
    if (!project.nodes.some(isOld)) return project;
    const nodes = project.nodes.map((node) => ({ ...node, connections: node.connections.flatMap(readConnection) }));
    return { ...project, nodes, updatedAt: now };
  });
  return { projects, isMigrated: projects.some((project, index) => project !== whole[index]) };
}

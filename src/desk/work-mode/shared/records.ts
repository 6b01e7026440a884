import { newId, type Random, randomText } from '../../../base/data/shared/ids';
import { isRecord, type JsonRecord, recordOf, recordsOf } from '../../../base/data/shared/objects';
import type { Port, wmConnection, wmNode, wmProject } from '../../../shell/store/shared/records/desk';
import { isPicture } from './graph';

export const PORT_POSITIONS: readonly Port[] = ['top', 'right', 'bottom', 'left'];

/** Where a card stands that nobody has put anywhere. */
const START = { x: 200, y: 200 };
/** No card and no view lies further from the origin, in canvas units: nobody would find it. */
const FARTHEST = 1_000_000;
const UNNAMED = '未命名项目';

export const MIN_ZOOM = 0.1;
export const MAX_ZOOM = 3;
export const START_VIEW: wmProject['viewport'] = { x: 0, y: 0, zoom: 1 };

/** Of a card that hasn't been drawn yet, in canvas units. */
export const CARD_SIZE = { width: 220, height: 120 };

export const TYPE_META: Readonly<Record<wmNode['type'], string>> = { text: '文本', image: '图片', file: '文件' };

const NEW_TITLE = '新节点';
export const newTitle = (type: wmNode['type']): string => `新${TYPE_META[type]}节点`;

/** Whether a title is one that cards get by themselves. */
export const isFirstTitle = (title: string): boolean =>
  title === '' ||
  title === NEW_TITLE ||
  Object.keys(TYPE_META).some((type) => title === newTitle(type as wmNode['type']));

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
  return { id, name: name || UNNAMED, nodes: [], viewport: START_VIEW, createdAt: now, updatedAt: now };
}

export type NewNode = Partial<Pick<wmNode, 'type' | 'title' | 'content' | 'x' | 'y'>>;

export function createNode(nodes: readonly wmNode[], given: NewNode, now: number, random?: Random): wmNode {
  const id = newId(
    () => `wmnode_${now}_${randomText(4, random)}`,
    (drawn) => nodes.some((node) => node.id === drawn),
  );
  const { type = 'text', title = NEW_TITLE, content = '', x = START.x, y = START.y } = given;
  return { id, type, title, content, x, y, ...CARD_SIZE, collapsed: false, connections: [], createdAt: now };
}

const isText = (value: unknown): value is string => typeof value === 'string';
const isPort = (port: unknown): port is Port => PORT_POSITIONS.includes(port as Port);

/** Older data hold an edge as the bare id of its target. */
function readConnection(stored: unknown): wmConnection[] {
  const edge = typeof stored === 'string' ? { nodeId: stored } : (recordOf(stored) as Partial<wmConnection>);
  const { nodeId, fromPort, toPort } = edge;
  if (!nodeId) return [];
  if (isPort(fromPort) && isPort(toPort)) return [edge as wmConnection];
  return [{ nodeId, fromPort: isPort(fromPort) ? fromPort : 'bottom', toPort: isPort(toPort) ? toPort : 'top' }];
}

type FileOfCard = NonNullable<wmNode['files']>[number];

/** The last part of a path, on any system. */
export const fileName = (path: string): string => path.split(/[/\\]/).at(-1)!;

export function filesOf({ files, content }: wmNode): FileOfCard[] {
  if (files?.length) return files;
  return content ? [{ path: content, name: fileName(content) }] : [];
}

/** What there is to read on a card below its title: a text, or the names of files. A picture's address is neither. */
export function wordsOn(node: wmNode): string {
  if (node.type === 'file') return listNames(filesOf(node));
  return node.content && !isPicture(node.content) ? node.content : '';
}

const listNames = (files: readonly FileOfCard[]): string => files.map(({ name }) => name).join('、');

function readFile(stored: unknown): FileOfCard[] {
  const { path, name } = recordOf(stored);
  if (typeof path !== 'string' || !path) return [];
  return typeof name === 'string' ? [stored as FileOfCard] : [{ path, name: fileName(path) }];
}

/** What can be read of a list; the list itself where that is all of it, as it stands. */
function readList<Item>(stored: unknown, read: (item: unknown) => Item[]): Item[] {
  const items: unknown[] = Array.isArray(stored) ? stored : [];
  const parts = items.flatMap(read);
  const isWhole = items === stored && parts.length === items.length && parts.every((part, at) => part === items[at]);
  return isWhole ? (stored as Item[]) : parts;
}

/** The record itself where it holds these values already. */
function completed<Item extends object>(record: Item, values: Partial<Item>): Item {
  const isWhole = Object.entries(values).every(([name, value]) => record[name as keyof Item] === value);
  return isWhole ? record : { ...record, ...values };
}

/** Of records with one id, a change of one would overwrite the others: each further one gets an id of its own. */
function withOwnIds<Item extends { id: string }>(items: Item[]): Item[] {
  if (new Set(items.map(({ id }) => id)).size === items.length) return items;
  const taken = new Set<string>();
  return items.map((item) => {
    let { id } = item;
    while (taken.has(id)) id += '_';
    taken.add(id);
    return id === item.id ? item : { ...item, id };
  });
}

const isMeasure = (value: unknown): value is number => Math.abs(value as number) <= FARTHEST && Number.isFinite(value);
const isLength = (value: unknown): value is number => isMeasure(value) && value > 0;

/** A type that nobody knows: what stands on the card tells what it is. */
function readType({ type, content, files }: JsonRecord): wmNode['type'] {
  if (typeof type === 'string' && Object.hasOwn(TYPE_META, type)) return type as wmNode['type'];
  if (isPicture(String(content))) return 'image';
  return Array.isArray(files) && files.length > 0 ? 'file' : 'text';
}

function readNode(node: unknown): wmNode[] {
  if (!isRecord(node)) return [];
  const { title, content, x, y, width, height, connections, files } = node;
  const values = {
    type: readType(node),
    title: String(title ?? ''),
    content: String(content ?? ''),
    x: isMeasure(x) ? x : START.x,
    y: isMeasure(y) ? y : START.y,
    width: isLength(width) ? width : undefined,
    height: isLength(height) ? height : undefined,
    connections: readList(connections, readConnection),
    files: files === undefined ? files : readList(files, readFile),
  };
  return [completed(node as unknown as wmNode, values as Partial<wmNode>)];
}

function isView(view: unknown): boolean {
  const { x, y, zoom } = recordOf(view);
  return isMeasure(x) && isMeasure(y) && isMeasure(zoom) && zoom >= MIN_ZOOM && zoom <= MAX_ZOOM;
}

const hasOldEdges = ({ nodes }: wmProject): boolean =>
  recordsOf<wmNode>(nodes).some(({ connections }) => Array.isArray(connections) && connections.some(isText));

/**
 * The stored projects as the canvas needs them: what an import has left out or spoilt is completed, and what is whole stays
 * the same object. `isMigrated`: old edges were among them, and the new form is to be saved.
 */
export function readProjects(stored: unknown, now: number): { projects: wmProject[]; isMigrated: boolean } {
  const whole = recordsOf<wmProject>(stored);
  const projects = whole.map((project) => {
    const { name, viewport, nodes, updatedAt } = project;
    return completed(project, {
      name: isText(name) && name.trim() ? name : UNNAMED,
      viewport: viewport === undefined || isView(viewport) ? viewport : START_VIEW,
      nodes: withOwnIds(readList(nodes, readNode)),
      updatedAt: hasOldEdges(project) ? now : updatedAt,
    });
  });
  return { projects: withOwnIds(projects), isMigrated: whole.some(hasOldEdges) };
}

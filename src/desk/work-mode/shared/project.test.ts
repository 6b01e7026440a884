/*
 * Guards the rules by which a project's cards are changed, undone and read from storage. The
 * operations give new lists and leave the old ones alone, which is what lets the history keep
 * former lists without copying them. Reading repairs damaged records but hands back whole ones as
 * the same objects. Many checks therefore use `toBe`, since identity is part of the contract,
 * while `toMatchObject` looks only at the fields that matter.
 */
import { expect, test } from 'vitest';
import type { wmNode, wmProject } from '../../../shell/store/shared/records/desk';
import { NO_HISTORY, recordChange, step, stillFitting, UNDO_LIMIT } from './history';
import { connectNodes, deleteNode, disconnectNodes, isolateNode, retypeNode } from './operations';
import { createNode, readProjects, wordsOn } from './records';

const node = (id: string, ...targets: string[]): wmNode => ({
  ...createNode([], {}, 1),
  id,
  connections: targets.map((nodeId) => ({ nodeId, fromPort: 'bottom', toPort: 'top' })),
});
/**
 * Writes a list as text, such as 'a>bc b>c c>'. A target appears once per edge, so two edges
 * between the same cards show as 'a>bb'.
 */
const edges = (nodes: readonly wmNode[]): string =>
  nodes.map(({ id, connections }) => `${id}>${connections.map(({ nodeId }) => nodeId).join('')}`).join(' ');

// Defaults apply only to what is undefined. A test for truth instead would move a card from 0 to
// 200.
test('a card stands where it was put, also at the origin', () => {
  expect(createNode([], { x: 0, y: 0 }, 1)).toMatchObject({ x: 0, y: 0, title: '新节点' });
  expect(createNode([], {}, 1)).toMatchObject({ x: 200, y: 200, width: 220, height: 120 });
});

test('two cards are joined once by each pair of ports, and no card with itself', () => {
  const nodes = [node('a'), node('b')];
  const once = connectNodes(nodes, 'a', 'b');
  expect(edges(once)).toBe('a>b b>');
  // The very same list comes back where nothing changes, so a caller can tell by identity that
  // there is nothing to record.
  expect(connectNodes(once, 'a', 'b')).toBe(once);
  expect(connectNodes(nodes, 'a', 'a')).toBe(nodes);
  expect(connectNodes(nodes, 'a', 'gone')).toBe(nodes);
  const twice = connectNodes(once, 'a', 'b', 'left', 'right');
  expect(edges(twice)).toBe('a>bb b>');
  expect(edges(disconnectNodes(twice, 'a', 'b'))).toBe('a> b>');
});

test('a card that goes leaves no line behind, and the former list as it was', () => {
  const nodes = [node('a', 'b', 'c'), node('b', 'c'), node('c')];
  expect(edges(deleteNode(nodes, 'b'))).toBe('a>c c>');
  expect(edges(isolateNode(nodes, 'b'))).toBe('a>c b> c>');
  expect(edges(nodes)).toBe('a>bc b>c c>');
  // Card c had no edge to b, so it is shared with the former list and not copied; it only moves
  // from index 2 to 1.
  expect(deleteNode(nodes, 'b')[1]).toBe(nodes[2]);
});

test('undo and redo go step by step, in the shown project alone', () => {
  const [first, second, third] = [[node('1')], [node('2')], [node('3')]];
  // Each entry holds the nodes before a change: `first`, then `second`. `third` is what is shown
  // now and is in no entry until `step` puts it on the redo side.
  let history = recordChange(recordChange(NO_HISTORY, { projectId: 'p', nodes: first }), {
    projectId: 'p',
    nodes: second,
  });
  expect(step(history, 'undo', { projectId: 'other', nodes: [] })).toBeUndefined();
  const back = step(history, 'undo', { projectId: 'p', nodes: third })!;
  expect(back.nodes).toBe(second);
  const forth = step(back.history, 'redo', { projectId: 'p', nodes: back.nodes })!;
  expect(forth.nodes).toBe(third);
  // Going forward puts `second` back on the undo side and empties redo, so a step back and forth
  // restores the history exactly.
  expect(forth.history).toEqual(history);
  expect(recordChange(back.history, { projectId: 'p', nodes: second }).redo).toEqual([]);
  const both = recordChange(history, { projectId: 'q', nodes: first });
  expect(stillFitting(both, (id) => id === 'p').undo).toEqual([{ projectId: 'q', nodes: first }]);
  // The loop runs 51 times, once more than the limit, so that both older entries of 'p' and one of
  // 'q' fall out at the front.
  for (let changes = 0; changes <= UNDO_LIMIT; changes++)
    history = recordChange(history, { projectId: 'q', nodes: [] });
  expect(history.undo).toHaveLength(UNDO_LIMIT);
  expect(history.undo.every(({ projectId }) => projectId === 'q')).toBe(true);
});

test('old edges get their ports once, and what an import has left out is completed without saving', () => {
  const project = { id: 'p', name: '旅行', nodes: [node('a')], updatedAt: 1 } as unknown as wmProject;
  // Only the string 'b' is an old edge; `{}` and null name no target and are dropped. The spread
  // also repeats the id 'p', so this second project gets another one and the first keeps its own.
  const old = { ...project, nodes: [{ id: 'a', connections: ['b', {}, null] }, { id: 'b' }] };
  const read = readProjects([project, old], 9);
  expect(read.isMigrated).toBe(true);
  // A whole project must stay the same object, which requires that its node list and each node in
  // it come through `readList` and `completed` unchanged.
  expect(read.projects[0]).toBe(project);
  expect(read.projects[1]).toMatchObject({
    updatedAt: 9,
    nodes: [{ connections: [{ nodeId: 'b', fromPort: 'bottom', toPort: 'top' }] }, { connections: [] }],
  });
  // Completing fields doesn't count as migration. Only edges stored as strings set `isMigrated`
  // and renew `updatedAt`.
  const bare = readProjects([{ id: 'p' }, { id: 'q', nodes: [{ id: 'a' }] }], 9);
  expect(bare).toMatchObject({
    isMigrated: false,
    projects: [{ nodes: [] }, { nodes: [{ title: '', content: '', connections: [], x: 200, y: 200 }] }],
  });
  expect(readProjects('damaged', 9)).toEqual({ isMigrated: false, projects: [] });
});

test('what an import has spoilt is left out or read as it comes nearest, and nothing is saved for it', () => {
  const edge = { nodeId: 'b', fromPort: 'left', toPort: 'right' };
  const file = { path: 'C:\\旅行\\票.pdf', name: '票' };
  // Damage is judged piece by piece: the unknown port 'north' becomes 'bottom' while the valid
  // 'left' beside it stays, and a width of '9' is dropped because a string isn't taken for a
  // number.
  const nodes = [
    { id: 'a', connections: [null, {}, 7, edge, { nodeId: 'b', fromPort: 'north', toPort: 'left' }], width: '9' },
    { id: 'b', files: [null, file, { path: '' }, { path: file.path }] },
    { id: 'c', files: '票', connections: 'a' },
  ];
  const { projects, isMigrated } = readProjects([{ id: 'p', nodes, viewport: { x: null, y: 'z', zoom: 0 } }], 9);
  expect(isMigrated).toBe(false);
  expect(projects[0]).toMatchObject({ name: '未命名项目', viewport: { x: 0, y: 0, zoom: 1 } });
  const [a, b, c] = projects[0]!.nodes;
  expect(a).toMatchObject({
    connections: [edge, { nodeId: 'b', fromPort: 'bottom', toPort: 'left' }],
    width: undefined,
  });
  expect(b!.files).toEqual([file, { path: file.path, name: '票.pdf' }]);
  expect(c).toMatchObject({ files: [], connections: [] });
  // A view is taken whole or not at all. Zoom 9 lies above the maximum of 3, so the start view
  // replaces it together with its valid x and y.
  const views = [{ x: 1, y: 2, zoom: 3 }, { x: 1, y: 2, zoom: 9 }, { x: 1, y: 2 }, 'x'];
  expect(
    readProjects(
      views.map((viewport) => ({ viewport })),
      9,
    ).projects.map(({ viewport }) => viewport.zoom),
  ).toEqual([3, 1, 1, 1]);
});

// A known type wins even without content. 'toString' must not pass for one merely because every
// object inherits that name; unknown types are judged by a picture's address first, then by files.
test.each([
  [{ type: 'image' }, 'image'],
  [{ content: '买菜' }, 'text'],
  [{ type: 'toString', content: '买菜' }, 'text'],
  [{ type: 'photo', content: `wmasset://${'a1'.repeat(32)}.png` }, 'image'],
  [{ type: 'folder', files: [{ path: '/home/min/票.pdf' }] }, 'file'],
])('an imported card %j becomes one of type %s', (card, type) => {
  expect(readProjects([{ id: 'p', nodes: [{ id: 'a', ...card }] }], 9).projects[0]!.nodes).toMatchObject([{ type }]);
});

// The limit is 1,000,000 units, so an x of 1e300 falls back to 200. The second 'a' becomes 'a_',
// and the second 'p' becomes 'p_'.
test('what lies out of reach comes back, and of several with one id none can overwrite another', () => {
  const nodes = [{ id: 'a', title: '一', x: 1e300, width: -5 }, { id: 'b' }, { id: 'a', title: '二', y: 7 }];
  const project = { id: 'p', name: ' ', nodes, viewport: { x: 1e300, y: 0, zoom: 1 } };
  const read = () => readProjects([project, { id: 'p', nodes: [{ id: 'a' }] }], 9);
  const [first, second] = read().projects;
  expect(first).toMatchObject({
    name: '未命名项目',
    viewport: { x: 0 },
    nodes: [{ title: '一', x: 200, width: undefined }, { id: 'b' }, { title: '二', y: 7 }],
  });
  expect(new Set(first!.nodes.map(({ id }) => id)).size).toBe(3);
  expect(second!.id).not.toBe('p');
  // Reading twice gives the same ids, because they are made by adding '_' and not drawn at random.
  expect(read()).toEqual(read());
});

// A shopping list is no path, so the file card starts empty, yet its text waits in `contents` and
// returns with the old type. A path fits both types and is carried over, shown by its last part.
test.each([
  ['买菜\n洗车', ''],
  ['/home/min/合同.pdf', '合同.pdf'],
  ['C:\\资料\\合同.pdf', '合同.pdf'],
])('the text %j becomes a card of the files %j', (content, files) => {
  const [card] = retypeNode([{ ...node('a'), content }], 'a', 'file');
  expect(wordsOn(card!)).toBe(files);
  expect(wordsOn(retypeNode([card!], 'a', 'text')[0]!)).toBe(content);
});

test('on a card there are the names of all its files to read, and no address of a picture', () => {
  const files = ['一.txt', '二.txt'].map((name) => ({ path: `/home/${name}`, name }));
  // The list of files goes before `content`, which holds just the first path here and would give
  // one name.
  expect(wordsOn({ ...node('a'), type: 'file', content: '/home/一.txt', files })).toBe('一.txt、二.txt');
  expect(wordsOn({ ...node('a'), type: 'image', content: `wmasset://${'a1'.repeat(32)}.png` })).toBe('');
});

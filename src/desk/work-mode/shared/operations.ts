import type { Port, wmConnection, wmNode } from '../../../shell/store/shared/records/desk';
import { isPicture } from './graph';

// Each gives a new list, which shares every node that it leaves alone, or the same list where nothing changes.
type Nodes = readonly wmNode[];

export function updateNode(nodes: Nodes, id: string, updates: Partial<wmNode>): Nodes {
  if (!nodes.some((node) => node.id === id)) return nodes;
  return nodes.map((node) => (node.id === id ? { ...node, ...updates } : node));
}

/** Whether a card of that type can show this: a picture's address is no text to read, and a text names no file. */
const fits = (content: string, type: wmNode['type']): boolean =>
  !isPicture(content) && (type !== 'file' || /^(?:\/|\\\\|[a-z]:[\\/]).+$/i.test(content));

/** What stood on it while it was of that type stands there again. */
export function retypeNode(nodes: Nodes, id: string, type: wmNode['type']): Nodes {
  return nodes.map((node) => {
    if (node.id !== id) return node;
    const contents = { ...node.contents, [node.type]: node.content };
    const content = contents[type] ?? (fits(node.content, type) ? node.content : '');
    return { ...node, type, content, contents };
  });
}

const withoutEdges = (node: wmNode, isGone: (edge: wmConnection) => boolean): wmNode =>
  node.connections.some(isGone) ? { ...node, connections: node.connections.filter((edge) => !isGone(edge)) } : node;

/** Also takes the edges that lead to it. */
export function deleteNode(nodes: Nodes, id: string): Nodes {
  return nodes.filter((node) => node.id !== id).map((node) => withoutEdges(node, ({ nodeId }) => nodeId === id));
}

export function connectNodes(
  nodes: Nodes,
  fromId: string,
  toId: string,
  fromPort: Port = 'bottom',
  toPort: Port = 'top',
): Nodes {
  const from = nodes.find(({ id }) => id === fromId);
  if (!from || fromId === toId || !nodes.some(({ id }) => id === toId)) return nodes;
  const isSame = (edge: wmConnection): boolean =>
    edge.nodeId === toId && edge.fromPort === fromPort && edge.toPort === toPort;
  if (from.connections.some(isSame)) return nodes;
  return updateNode(nodes, fromId, { connections: [...from.connections, { nodeId: toId, fromPort, toPort }] });
}

/** Takes every edge from the one to the other, whatever its ports. */
export function disconnectNodes(nodes: Nodes, fromId: string, toId: string): Nodes {
  const from = nodes.find(({ id }) => id === fromId);
  if (!from?.connections.some(({ nodeId }) => nodeId === toId)) return nodes;
  return updateNode(nodes, fromId, { connections: from.connections.filter(({ nodeId }) => nodeId !== toId) });
}

/** Takes all edges that leave the node or lead to it. */
export function isolateNode(nodes: Nodes, id: string): Nodes {
  return nodes.map((node) => withoutEdges(node, ({ nodeId }) => node.id === id || nodeId === id));
}

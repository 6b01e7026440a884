import { createHash } from 'node:crypto';
import { trimmed } from '../../../base/data/shared/text';

const MAX_PART = 32; // characters

/** A part of a tool's name as models take it. */
export function sanitizePart(value: unknown): string {
  return String(value ?? '')
    .replace(/[^A-Za-z0-9_-]/g, '_')
    .replace(/_{2,}/g, '_')
    .slice(0, MAX_PART);
}

export const buildMcpToolName = (segment: string, toolName: string): string =>
  `mcp__${segment}__${sanitizePart(toolName)}`;

/** The server's segment of a full name; "" for other tools. */
export function extractMcpServerFromToolName(toolName: unknown): string {
  const [prefix, server = '', ...tool] = trimmed(toolName).split('__');
  return prefix === 'mcp' && tool.length > 0 ? server : '';
}

/**
 * What stands for each server in the names of its tools, and so in what the user grants and switches off: one segment,
 * one server. Of two that would have the same, the later one is told apart by a piece of its own name's hash.
 */
export class ServerSegments {
  private readonly segments = new Map<string, string>();
  private readonly taken = new Set<string>();

  /** In the order of the configuration, so that names are the same in each task. */
  constructor(servers: readonly string[]) {
    for (const server of servers) this.of(server);
  }

  of(server: string): string {
    const known = this.segments.get(server);
    if (known !== undefined) return known;
    const segment = uniqueName(plainSegment(server), server, this.taken);
    this.segments.set(server, segment);
    return segment;
  }

  /** "#1f2e" for a server that is told apart by its hash, else "". */
  labelOf(server: string): string {
    const plain = plainSegment(server);
    const segment = this.of(server);
    return segment === plain ? '' : `#${segment.slice(plain.length + 1)}`;
  }
}

const plainSegment = (server: string): string => sanitizePart(server).replace(/_+$/, '');

/** Names count without regard to letter case: so do the user's switches. */
export function uniqueName(plain: string, original: string, taken: Set<string>): string {
  let name = plain;
  for (let digits = 4; !name || taken.has(name.toLowerCase()); digits += 4)
    name = `${plain}_${createHash('sha256').update(original).digest('hex').slice(0, digits)}`;
  taken.add(name.toLowerCase());
  return name;
}

/*
 * Checks that tool names lead back to exactly one server, and that repeated tools are listed once.
 * The names are built and read back in turn, so both directions must agree.
 */
import { expect, test } from 'vitest';
import { buildMcpToolName, extractMcpServerFromToolName, ServerSegments } from './tool-names';
import { toolDefinitions } from './tools-manifest';

test('a segment read back from a tool’s name belongs to one server, whatever the servers are called', () => {
  // Chosen to collide: "a b" and "a_b" give the same segment, "A_B" differs only in case, the
  // Chinese names leave nothing but underscores, and the long ones are cut to the same 32
  // characters.
  const servers = ['a b', 'a_b', 'A_B', '天气', '地图', 'ends_', 'ends', '_x', 'x'.repeat(40), `${'x'.repeat(40)}y`];
  const segments = new ServerSegments(servers);
  const readBack = servers.map((server) =>
    extractMcpServerFromToolName(buildMcpToolName(segments.of(server), '_read.file')),
  );
  expect(readBack).toEqual(servers.map((server) => segments.of(server)));
  expect(new Set(readBack.map((segment) => segment.toLowerCase())).size).toBe(servers.length);
  expect(segments.of('a b')).toBe('a_b');
  // The first in the list keeps the plain segment; the later one gets four hex digits of its hash.
  expect([segments.labelOf('a b'), segments.labelOf('a_b')]).toEqual(['', expect.stringMatching(/^#[\da-f]{4}$/)]);
  expect(new ServerSegments(servers).of('地图')).toBe(segments.of('地图'));
});

test('other tools have no server', () => {
  // "mcp__a" has a server's part but no tool after it, so it does not count.
  expect(['mcp__', 'mcp__a', 'bash', undefined].map(extractMcpServerFromToolName)).toEqual(['', '', '', '']);
});

test('a tool that is listed again and again is one', () => {
  expect(toolDefinitions(Array(40).fill({ name: 'a' }))).toEqual([{ name: 'a' }]);
});

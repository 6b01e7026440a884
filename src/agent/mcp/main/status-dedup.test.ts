/*
 * Runs one list of events through a fresh McpStatusDedup: a repeated server, a name that every
 * plain object has as a property, and events without a server.
 */
import { expect, test } from 'vitest';
import { McpStatusDedup } from './status-dedup';

test('the windows hear of a server once, and of all else each time', () => {
  const news = new McpStatusDedup();
  const events = [{ server: 'a' }, { server: 'a' }, { server: 'constructor' }, {}, {}, null];
  expect(events.map((event) => news.shouldBroadcast(event))).toEqual([true, false, true, true, true, true]);
});

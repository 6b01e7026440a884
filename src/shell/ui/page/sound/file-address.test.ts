/*
 * Checks for a Unix folder, a Windows drive and a network share that the address is escaped and
 * that URL parsing leaves it unchanged.
 */
import { expect, test } from 'vitest';
import { fileAddress } from './file-address';

test.each([
  ['/home/小满/.config/Lorwen', '50% #1?.mp3', 'file:///home/%E5%B0%8F%E6%BB%A1/.config/Lorwen/50%25%20%231%3F.mp3'],
  ['C:\\Users\\Li Lei\\Lorwen', 'a.mp3', 'file:///C:/Users/Li%20Lei/Lorwen/a.mp3'],
  ['\\\\server\\home\\Lorwen', 'a.mp3', 'file://server/home/Lorwen/a.mp3'],
])('%s', (folder, name, address) => {
  expect(fileAddress(folder, name)).toBe(address);
  expect(new URL(address).href).toBe(address);
});

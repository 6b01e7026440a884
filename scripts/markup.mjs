import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';

const TEMPLATE = /<template data-slot="([^"]+)">([\s\S]*?)<\/template>/g;
const SLOT = /<slot name="([^"]+)"><\/slot>/g;

/**
 * Joins a page: every `<slot name="PLACE:FEATURE">` gets the `<template data-slot="PLACE:FEATURE">` of that feature's
 * own `page.html`. A slot that nobody fills is dropped; a template that finds no slot is an error.
 * Gives the markup and the features that have a slot, in the page's order.
 */
export function joinMarkup(source, page) {
  const filled = new Set();
  const templates = new Map();
  const load = (feature) => {
    if (templates.has(feature)) return templates.get(feature);
    const path = join(source, feature, 'page/page.html');
    const text = existsSync(path) ? readFileSync(path, 'utf8') : '';
    const found = new Map([...text.matchAll(TEMPLATE)].map(([, slot, content]) => [slot, content.trim()]));
    templates.set(feature, found);
    return found;
  };
  const fill = (text) =>
    text.replace(SLOT, (_all, slot) => {
      const content = load(slot.slice(slot.indexOf(':') + 1)).get(slot);
      if (content === undefined) return '';
      filled.add(slot);
      return fill(content);
    });
  const joined = fill(readFileSync(join(source, page), 'utf8'));
  const pages = readdirSync(source, { recursive: true }).filter((file) => /[/\\]page[/\\]page\.html$/.test(file));
  for (const file of pages) load(dirname(dirname(file)).replaceAll('\\', '/'));
  const lost = [...templates.values()].flatMap((found) => [...found.keys()]).filter((slot) => !filled.has(slot));
  if (lost.length > 0) throw new Error(`${page}: no slot for ${lost.join(', ')}`);
  return { markup: joined, features: [...templates.keys()] };
}

import type { DirectiveResult } from 'lit-html/directive.js';
import { guard } from 'lit-html/directives/guard.js';
import { unsafeHTML } from 'lit-html/directives/unsafe-html.js';
import { partPicture } from '../shared/drawings/parts';
import type { DexGroup } from '../shared/record';

/** A picture made by the character engine's hand, which escapes every value that it writes. */
// biome-ignore lint/plugin: drawings of the character engine alone.
export const drawing = (picture: string): DirectiveResult => unsafeHTML(picture);

/** One that is drawn again only when its part changes: the dressing room redraws with every move of the hand. */
export const partDrawing = (field: DexGroup['field'], id: string): DirectiveResult =>
  guard([field, id], () => drawing(partPicture(field, id)));

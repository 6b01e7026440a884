import type { DirectiveResult } from 'lit-html/directive.js';
import { unsafeHTML } from 'lit-html/directives/unsafe-html.js';

/** A picture made by the character engine's hand, which escapes every value that it writes. */
// biome-ignore lint/plugin: drawings of the character engine alone.
export const drawing = (picture: string): DirectiveResult => unsafeHTML(picture);

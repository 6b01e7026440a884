import { html } from 'lit-html';
import { inWords } from '../../../base/data/shared/in-words';

/** Stands in the place of a list: it is empty, is still to come, or can't be had. */
export const emptyNote = (text: string) => html`<p class="hint settings-empty">${inWords(text)}</p>`;

/*
 * Shows the collection in a dialog: the parts in their groups, then a wall of stamps, with a
 * placeholder for whatever is still lacking. A click runs openDex, which reads the stored record
 * afresh, counts the progress, renders the groups and the wall, and only then opens the dialog.
 * What is drawn stays as it was read until the next opening.
 */
import { html, render, type TemplateResult } from 'lit-html';
import { byId, onClick, setText } from '../../../base/dom/page/elements';
import { modules } from '../../../shell/modules/page/modules';
import { Store } from '../../../shell/store/page/store';
import { Dialog } from '../../../shell/ui/page/dialog';
import { partPicture } from '../shared/drawings/parts';
import { stamp, unknown } from '../shared/drawings/stamps';
import { type DexGroup, dexGroups, dexProgress, drawNumber, earnedStamps, readGacha } from '../shared/record';
import { drawing } from './drawing';

const dialog = new Dialog('pet-dex-modal');

/** A sticker on the wall; what is not there yet keeps its place. */
function sticker(lit: boolean, title: string, picture: string, lines: unknown): TemplateResult {
  return html`<li class="pet-sticker ${lit ? 'lit' : ''}" title=${title}>
    <span class="pet-sticker-picture">${drawing(picture)}</span>${lines}
  </li>`;
}

function group({ label, field, tiles }: DexGroup): TemplateResult {
  // Counted from the same tiles that are drawn below, so the heading can't disagree with the
  // stickers.
  const lit = tiles.filter((tile) => tile.lit).length;
  return html`<section class="pet-dex-group">
    <h3 class="card-title">${label} <span class="count">${lit} / ${tiles.length}</span></h3>
    <ul class="pet-stickers">
      ${tiles.map((tile) =>
        tile.lit
          ? sticker(true, tile.name, partPicture(field, tile.id), tile.name)
          : sticker(false, '还没抽到过', unknown(), html`<span class="sr-only">还没抽到过</span>`),
      )}
    </ul>
  </section>`;
}

/**
 * Takes the earned stamps as a map from id to what is shown as their time. An unearned stamp hides
 * its name but gives its description, as the title and for screen readers. Without the PetStamps
 * module the list stays empty under its heading.
 */
function stampWall(earned: ReturnType<typeof earnedStamps>): TemplateResult {
  return html`<section class="pet-dex-group pet-stamps">
    <h3 class="card-title">印章</h3>
    <ul class="pet-stickers">
      ${modules.PetStamps?.STAMP_DEFS.map(({ id, name, desc, line }) =>
        earned.has(id)
          ? sticker(true, `${name} · ${line}`, stamp(id), html`${name}<time class="count">${earned.get(id)}</time>`)
          : sticker(false, desc, unknown(), html`？？？<span class="sr-only">${desc}</span>`),
      )}
    </ul>
  </section>`;
}

function openDex(): void {
  const gacha = readGacha(Store.load('petGacha'));
  const { lit, total } = dexProgress(gacha);
  const earned = earnedStamps(gacha);
  const defs = modules.PetStamps?.STAMP_DEFS ?? [];
  // Counts along the definitions and not by the size of the map, so an earned id that has no
  // definition can't push the count above the total.
  const stamps = defs.filter(({ id }) => earned.has(id)).length;
  const progress = `已集 ${lit} / ${total} · 累计抽蛋 #${drawNumber(gacha)} · 印章 ${stamps} / ${defs.length}`;
  setText('pet-dex-progress', progress);
  render([...dexGroups(gacha).map(group), stampWall(earned)], byId('pet-dex-body')!);
  dialog.open();
}

export function bindDex(): void {
  onClick('pet-dex-btn', openDex);
}

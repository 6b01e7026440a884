/*
 * Builds the markup of one card from its node, its classes, the edit in progress and what is known
 * about its picture. The canvas calls `classesOf` first and passes the result to `cardOf`, which
 * joins head, body and ports. It does so under a guard on node, classes, edit and picture state,
 * so markup that comes to depend on anything else would go stale unless the guard learns of it.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { cutText } from '../../../base/data/shared/text';
import type { wmNode } from '../../../shell/store/shared/records/desk';
import { nameInRow } from '../../../shell/ui/page/name-in-row';
import { isPicture } from '../shared/graph';
import { colorOf, filesOf, PORT_POSITIONS, TYPE_META } from '../shared/records';
import { pictureSize, type Size, storedSize } from '../shared/view';
import { type Edit, marks } from './marks';

export const PREVIEW_LENGTH = 50;

/** What pictures measure on their cards, by their addresses, once they have loaded. */
export const pictureSizes = new Map<string, Size>();

/** Addresses of pictures that didn't load. */
export const brokenPictures = new Set<string>();

export function keepPictureSize(
  address: string,
  { naturalWidth: width, naturalHeight: height }: HTMLImageElement,
): void {
  // Without a natural width and height nothing is stored, and the card keeps its stored width.
  if (width && height) pictureSizes.set(address, pictureSize({ width, height }));
}

/**
 * Gives a string, so that the canvas's guard can compare it by value. With a chain of a and b,
 * card a is highlighted and c dimmed; without a chain neither class is set. `hits` works the same
 * way, null meaning no search.
 */
export function classesOf({ id, type, color, collapsed }: wmNode, hits: ReadonlySet<string> | null): string {
  const states = {
    [`wm-color-${color}`]: color,
    'wm-node-collapsed': collapsed,
    selected: marks.selectedId === id,
    highlighted: marks.chain?.has(id),
    dimmed: marks.chain && !marks.chain.has(id),
    'wm-search-hit': hits?.has(id),
    'wm-search-dim': hits && !hits.has(id),
  };
  const shown = Object.entries(states).flatMap(([name, isOn]) => (isOn ? [name] : []));
  return ['workmode-node', `workmode-node-type-${type}`, ...shown].join(' ');
}

/**
 * Has no listener of its own: `data-act` tells what a click asks for.
 */
const upload = (act: string, label: string): TemplateResult =>
  html`<button class="wm-upload" type="button" data-act=${act}>
    <svg class="icon"><use href=${act === 'picture' ? '#i-image-plus' : '#i-file-plus'}></use></svg>${label}
  </button>`;

function body(node: wmNode, edit: Edit | null): TemplateResult | typeof nothing {
  const { type, content, collapsed } = node;
  // Comes before the other cases, so that the field stands whatever the content is. lit-html sets
  // `.value` again only when the bound value changes, and `before` stays the same during an edit,
  // so redrawing doesn't wipe what is typed.
  if (edit?.field === 'content')
    return html`<textarea class="wm-node-text wm-editing" rows="1" aria-label="内容" .value=${edit.before.content}></textarea>`;
  // A folded card shows neither its picture nor, as text, the address of it.
  if (collapsed)
    return content && !isPicture(content)
      ? html`<p class="wm-node-preview">${cutText(content, PREVIEW_LENGTH, '…')}</p>`
      : nothing;
  if (type === 'image' && !isPicture(content)) return upload('picture', '点击上传图片');
  // Has to come before the `img` below, or a picture that failed would leave no button for
  // choosing another.
  if (type === 'image' && brokenPictures.has(content)) return upload('picture', '图片打不开，点击换一张');
  if (type === 'file' && filesOf(node).length === 0) return upload('files', '点击上传文件');
  if (type === 'image') {
    // Unknown until the picture has loaded; then its size reaches the guard and the card is drawn
    // again with a fixed height.
    const height = pictureSizes.get(content)?.height;
    return html`<img class="wm-node-image" src=${content} alt=${node.title} draggable="false" style=${height ? `height: ${height}px` : nothing} />`;
  }
  if (type === 'file')
    return html`<ul class="wm-node-files">
      ${filesOf(node).map(
        ({ path, name }) =>
          html`<li><button type="button" data-open=${path} title=${path}><svg class="icon"><use href="#i-file-text"></use></svg><span class="grow">${name}</span></button></li>`,
      )}
    </ul>`;
  if (!content) return html`<p class="wm-node-text wm-node-empty">双击编辑内容...</p>`;
  return html`<p class="wm-node-text">${content}</p>`;
}

/**
 * The class `wm-editing` is how the editing code finds its field, here as in `body`, so only one
 * element may carry it at a time.
 */
const title = (node: wmNode, edit: Edit | null): TemplateResult =>
  edit?.field === 'title'
    ? html`<input class="wm-node-title wm-editing" type="text" aria-label="标题" autocomplete="off" .value=${edit.before.title} />`
    : html`<h3 class="wm-node-title" title=${node.title}>${node.title}</h3>`;

export function cardOf(node: wmNode, classes: string, edit: Edit | null): TemplateResult {
  const { fill, border } = colorOf(node);
  const colors = node.color ? `; --node-fill: ${fill}; --node-border: ${border}` : '';
  // An image card whose picture is kept as 240 wide gets 240px. Before it loads, and for other
  // types, the stored width applies.
  const width = (node.type === 'image' && pictureSizes.get(node.content)?.width) || storedSize(node).width;
  // The canvas relies on `workmode-node` and `data-id` to find the card under the pointer and to
  // file its measured size. Position and width are in canvas units, since the surrounding world is
  // scaled as a whole.
  return html`<article
    class=${classes}
    data-id=${node.id}
    style="translate: ${node.x}px ${node.y}px; width: ${width}px${colors}"
  >
    <header class="wm-node-head">
      <span class="wm-node-type">${TYPE_META[node.type] ?? ''}</span>
      ${title(node, edit)}
      <button class="icon-btn btn-sm" type="button" data-act="collapse" title=${node.collapsed ? '展开' : '折叠'} aria-label=${nameInRow(node.collapsed ? '展开' : '折叠', node.title)}>
        <svg class="icon"><use href=${node.collapsed ? '#i-chevron-right' : '#i-chevron-down'}></use></svg>
      </button>
      <button class="icon-btn btn-sm" type="button" data-act="menu" title="更多" aria-label=${nameInRow('更多', node.title)}>
        <svg class="icon"><use href="#i-ellipsis"></use></svg>
      </button>
    </header>
    ${body(node, edit)}
    ${PORT_POSITIONS.map((port) => html`<span class="wm-port" data-port=${port}></span>`)}
  </article>`;
}

import { el } from '../../../base/dom/page/elements';
import { bridge } from '../../../shell/bridge/page/bridge';
import type { wmNode } from '../../../shell/store/shared/records/desk';
import { decodePicture, drawScaled, readFileAsDataURL } from '../../../shell/ui/page/images';
import { watchPopup } from '../../../shell/ui/page/popups';
import { showToast } from '../../../shell/ui/page/toast';
import { ASSET_PREFIX, isPicture } from '../shared/graph';
import { updateNode } from '../shared/operations';
import { filesOf, isFirstTitle } from '../shared/records';
import { brokenPictures } from './card';
import { changeNodes, currentProject, findNode } from './projects';
import { IS_COARSE } from './touch';

const MAX_FILES = 10;
/** Bytes of a picture. One that is far larger would end the page on its way to the disk. */
const MAX_PICTURE = 60_000_000;
/** Pixels of a picture that stands in its card's record, and characters: each save writes them all. */
const MAX_EDGE = 1200;
const SMALL_INLINE = 400_000;
const MAX_INLINE = 5_000_000;

function pick(accept: string, multiple: boolean): Promise<File[]> {
  const input = el('input', { type: 'file', accept, multiple });
  return new Promise((resolve) => {
    input.addEventListener('change', () => resolve([...(input.files ?? [])]));
    input.addEventListener('cancel', () => resolve([]));
    input.click();
  });
}

/** Rejects for a damaged picture, also where browsers would show a part of it. */
async function decode(file: File): Promise<HTMLImageElement> {
  const dataUrl = await readFileAsDataURL(file);
  const image = await decodePicture(dataUrl);
  // A drawing has no pixels of its own, and a photo of an iPhone has been made anew.
  if (file.type !== 'image/svg+xml' && image.src === dataUrl) (await createImageBitmap(file)).close();
  return image;
}

/** The card may have changed while its picture was chosen and stored, and another project may be shown. */
export async function choosePicture(id: string): Promise<void> {
  const projectId = currentProject()?.id;
  const [file] = await pick('image/*,.heic,.heif', false);
  if (!file || !projectId) return;
  if (file.size > MAX_PICTURE) return showToast('这张图片太大了，换一张小一点的吧', 'error');
  const image = await decode(file).catch(() => null);
  if (!image) return showToast('图片打不开，可能已经损坏（仅支持 png/jpg/gif/webp/bmp 图片）', 'error');
  // Without an ending, its file doesn't tell what it is.
  const dataUrl = isPicture(image.src) ? image.src : drawScaled(image, Number.POSITIVE_INFINITY).toDataURL();
  const stored = await bridge?.ipc.invoke('wm-asset-save', { dataUrl });
  const content = stored?.ok ? ASSET_PREFIX + stored.name : compressed(image, dataUrl);
  // A lost file may have come back.
  brokenPictures.delete(content);
  if (content.length < MAX_INLINE) changeNodes((nodes) => updateNode(nodes, id, { content }), projectId);
  else showToast((!stored?.ok && stored?.error) || '图片没有存下来', 'error');
}

/** A picture that gets no file, such as an SVG, stands in the card itself: what is large is made smaller for that. */
function compressed(image: HTMLImageElement, dataUrl: string): string {
  const isSmall = dataUrl.length < SMALL_INLINE || Math.max(image.naturalWidth, image.naturalHeight) <= MAX_EDGE;
  // Drawn anew, it would stand still.
  if (isSmall || dataUrl.startsWith('data:image/gif')) return dataUrl;
  const type = dataUrl.startsWith('data:image/jpeg') ? 'image/jpeg' : 'image/png';
  return drawScaled(image, MAX_EDGE).toDataURL(type, 0.85);
}

type FileOfCard = ReturnType<typeof filesOf>[number];

const titleOf = (files: readonly FileOfCard[]): string =>
  files.length === 1 ? files[0]!.name : `${files[0]?.name} 等${files.length}个文件`;

/** A title that its user has typed stays; any other tells what stands on the card. */
const isNamed = (node: wmNode): boolean => !isFirstTitle(node.title) && node.title !== titleOf(filesOf(node));

const FULL = `一张卡片最多放 ${MAX_FILES} 个文件`;

/** `isMore`: they join those that the card has. */
export async function chooseFiles(id: string, isMore = false): Promise<void> {
  if (IS_COARSE)
    return showToast(isMore ? '添加文件需要桌面端' : '文件节点需要桌面端（手机读不到本地文件路径）', 'info');
  const known = isMore ? filesOf(findNode(id)!) : [];
  if (known.length >= MAX_FILES) return showToast(`${FULL}，这张已经满了，另建一张吧`, 'warning');
  const projectId = currentProject()?.id;
  const chosen = await pick('', true);
  const paths = await Promise.all(
    chosen.map(async (file) => ({ path: await bridge!.filePath(file), name: file.name })),
  );
  let left = 0;
  const found = paths.filter(({ path }) => path);
  if (chosen.length > 0 && found.length === 0) return showToast('读不到这些文件的位置，没有放进卡片', 'error');
  if (found.length === 0 || !projectId) return;
  const isStored = changeNodes((nodes) => {
    const node = nodes.find((entry) => entry.id === id);
    if (!node) return nodes;
    const all = new Map([...(isMore ? filesOf(node) : []), ...found].map((file) => [file.path, file]));
    const files = [...all.values()].slice(0, MAX_FILES);
    const title = isNamed(node) ? node.title : titleOf(files);
    left = all.size - files.length;
    return updateNode(nodes, id, { files, content: files[0]!.path, title, isFolder: false });
  }, projectId);
  if (isStored && left > 0) showToast(`${FULL}，还有 ${left} 个没放进去`, 'warning');
}

export function showPicture(source: string): void {
  const layer = el(
    'div',
    { id: 'wm-picture', role: 'dialog', 'aria-label': '图片' },
    el('img', { src: source, alt: '' }),
  );
  const close = (): void => {
    forget();
    layer.remove();
  };
  const forget = watchPopup(layer, close);
  layer.addEventListener('click', close);
  document.body.append(layer);
}

/*
 * Draws a project's cards and connections on a new canvas, encodes it as a PNG data URL and hands
 * that to a global share function or, failing that, over the bridge. Control runs from
 * exportProjectPNG, which reports failures as toasts, through exportProject and pictureOf to
 * drawProject. There, pictures are loaded and cards measured before the bounds are taken, because
 * the bounds rest on card sizes. Lines are drawn before cards, so cards cover the lines' ends.
 */
import { errorMessage } from '../../../base/data/shared/objects';
import { cutText } from '../../../base/data/shared/text';
import { byId } from '../../../base/dom/page/elements';
import { inSlices } from '../../../base/dom/page/slices';
import { bridge } from '../../../shell/bridge/page/bridge';
import type { wmNode, wmProject } from '../../../shell/store/shared/records/desk';
import { whileBusy } from '../../../shell/ui/page/busy';
import { loadImageFromDataURL, readFileAsDataURL } from '../../../shell/ui/page/images';
import { showToast } from '../../../shell/ui/page/toast';
import { ASSET_PREFIX, isPicture, wrapText } from '../shared/graph';
import { colorOf, filesOf } from '../shared/records';
import { boxOf } from '../shared/view';
import { measureAll, sizeOf } from './canvas';
import { keepPictureSize, PREVIEW_LENGTH } from './card';
import { curveOf, linesOf } from './lines';
import { currentProject } from './projects';

const MARGIN = 40;
/**
 * Longest side aimed at, in canvas pixels. drawProject lowers its scale for large projects instead
 * of cutting them off.
 */
const MAX_SIDE = 12_000;
const INSET = 10;
const TITLE_STEP = 18;
const FONTS = '-apple-system, "PingFang SC", "Microsoft YaHei", "Segoe UI", sans-serif';

/** What takes longer says that it is under way. */
const NOTICE_MS = 400;

type Pen = CanvasRenderingContext2D;

/** Null: the card shows its title alone. */
async function loadPicture({ type, content, collapsed }: wmNode): Promise<HTMLImageElement | null> {
  if (type !== 'image' || collapsed || !content) return null;
  try {
    // Drawn from its own address, a picture would make the canvas unreadable.
    const name = content.startsWith(ASSET_PREFIX) && content.slice(ASSET_PREFIX.length);
    // Content without the asset prefix is taken as a data URL itself. Without a bridge, `read` is
    // undefined for an asset and the card goes without its picture.
    const read = name ? await bridge?.ipc.invoke('wm-asset-read', { name }) : { ok: true as const, dataUrl: content };
    if (!read?.ok || !read.dataUrl.startsWith('data:image/')) return null;
    const image = await loadImageFromDataURL(read.dataUrl);
    keepPictureSize(content, image);
    return image;
  } catch {
    // One unreadable picture must not end the export: a rejection here would reject the
    // Promise.all in drawProject.
    return null;
  }
}

interface Text {
  lines: readonly string[];
  top: number;
  step: number;
  font: string;
  color: string;
}

/**
 * Counts on the 'top' baseline that drawProject sets, so `top` is the upper edge of the first
 * line. With top 100 and step 18, the third line stands at 136.
 */
function write(pen: Pen, x: number, { lines, top, step, font, color }: Text): void {
  pen.font = `${font} ${FONTS}`;
  pen.fillStyle = color;
  for (const [index, line] of lines.entries()) pen.fillText(line, x, top + index * step);
}

function drawPicture(pen: Pen, image: HTMLImageElement, x: number, y: number, width: number, height: number): void {
  // The larger ratio fills the whole box and lets the rest hang over. A 400×200 picture in a
  // 200×200 box gets max(0.5, 1) = 1, starts 100 to the left of the box and loses 100 on each
  // side.
  const scale = Math.max(width / image.naturalWidth, height / image.naturalHeight);
  const [across, down] = [image.naturalWidth * scale, image.naturalHeight * scale];
  // A clip can only be undone by restoring the saved state. Left in place, it would cut off all
  // cards drawn later.
  pen.save();
  pen.beginPath();
  pen.rect(x, y, width, height);
  pen.clip();
  pen.drawImage(image, x + (width - across) / 2, y + (height - down) / 2, across, down);
  pen.restore();
}

function drawCard(pen: Pen, node: wmNode, image: HTMLImageElement | null): void {
  const { x, y, type, title, content, collapsed } = node;
  const { width, height } = sizeOf(node);
  const { fill, border } = colorOf(node);
  pen.beginPath();
  pen.roundRect(x, y, width, height, 10);
  pen.fillStyle = fill;
  pen.strokeStyle = border;
  pen.lineWidth = 1.5;
  pen.fill();
  pen.stroke();
  const wrap = (text: string, font: string, maxLines: number): string[] => {
    // measureText goes by the pen's current font, so it has to be the one that write uses for the
    // same text.
    pen.font = `${font} ${FONTS}`;
    return wrapText(text, width - 2 * INSET, (part) => pen.measureText(part).width, maxLines);
  };
  const heading = wrap(title, '600 13px', 2);
  write(pen, x + INSET, { lines: heading, top: y + 8, step: TITLE_STEP, font: '600 13px', color: '#333333' });
  // Where the body begins, below however many lines the title took: a card at y 100 with two title
  // lines gives 100 + 8 + 36 = 144.
  const top = y + 8 + heading.length * TITLE_STEP;
  // The page's fonts break some texts into fewer lines: these stand closer then, and none is left out.
  const stepFor = (lines: readonly string[], step: number): number =>
    Math.min(step, (y + height - top - 12) / lines.length);
  // A collapsed image card whose content is a picture passes this and the later branches too, as
  // loadPicture returned null for it.
  if (collapsed && !isPicture(content)) {
    const lines = wrap(cutText(content, PREVIEW_LENGTH), '12px', 1);
    write(pen, x + INSET, { lines, top: top + 4, step: TITLE_STEP, font: '12px', color: '#999999' });
  } else if (image) drawPicture(pen, image, x, top + 6, width, Math.max(40, y + height - 8 - top - 6));
  else if (type === 'file') {
    const lines = filesOf(node).flatMap(({ name }) => wrap(`📄 ${name}`, '12px', 1));
    // Ten names with 146 units from `top` to the card's lower edge get (146 - 12) / 10 = 13.4
    // instead of 17. For an empty list the result isn't used, since write has nothing to loop
    // over.
    write(pen, x + INSET, { lines, top: top + 6, step: stepFor(lines, 17), font: '12px', color: '#555555' });
  } else if (type !== 'image') {
    const lines = wrap(content, '13px', Number.POSITIVE_INFINITY);
    write(pen, x + INSET, { lines, top: top + 6, step: stepFor(lines, 19), font: '13px', color: '#555555' });
  }
}

async function drawProject(nodes: readonly wmNode[]): Promise<HTMLCanvasElement> {
  // Promise.all keeps the order of the nodes, so `pictures[index]` below belongs to the card with
  // that index.
  const pictures = await Promise.all(nodes.map(loadPicture));
  await measureAll(nodes);
  const { left, top, right, bottom } = boxOf(nodes, sizeOf);
  const [width, height] = [right - left + 2 * MARGIN, bottom - top + 2 * MARGIN];
  // Twice the size for sharpness, as long as that fits: 1000 units are drawn at 2, while 9000 get
  // 12000 / 9000, about 1.33.
  const scale = Math.min(2, MAX_SIDE / Math.max(width, height));
  const canvas = document.createElement('canvas');
  canvas.width = Math.ceil(width * scale);
  canvas.height = Math.ceil(height * scale);
  const pen = canvas.getContext('2d')!;
  pen.fillStyle = '#FFFFFF';
  // Done before the transform, while coordinates are still plain canvas pixels. Without it the
  // background would be transparent.
  pen.fillRect(0, 0, canvas.width, canvas.height);
  // Moves the upper left corner of the bounds to the margin. With left -300 and scale 2 the offset
  // is 680, so x -300 lands on -600 + 680 = 80, which is the margin of 40 doubled.
  pen.setTransform(scale, 0, 0, scale, (MARGIN - left) * scale, (MARGIN - top) * scale);
  pen.textBaseline = 'top';
  pen.strokeStyle = 'rgba(139,90,74,0.55)';
  pen.lineWidth = 2;
  // Stroke colour and width are set once for all lines. That holds because drawCard, which changes
  // both, runs only after this loop has ended.
  await inSlices(linesOf(nodes), (line) => {
    const [from, first, second, to] = curveOf(line, sizeOf);
    pen.beginPath();
    pen.moveTo(from.x, from.y);
    pen.bezierCurveTo(first.x, first.y, second.x, second.y, to.x, to.y);
    pen.stroke();
  });
  await inSlices(nodes.entries(), ([index, node]) => drawCard(pen, node, pictures[index]!));
  return canvas;
}

async function pictureOf(nodes: readonly wmNode[]): Promise<string> {
  const canvas = await drawProject(nodes);
  // toBlob passes null when the canvas can't be encoded, for instance because of its size.
  const file = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve));
  if (!file) throw new Error('画布太大，生成不了图片');
  return readFileAsDataURL(file);
}

async function exportProject({ name, nodes }: wmProject): Promise<void> {
  const notice = setTimeout(() => showToast('画布很大，图片正在生成，可以先做别的', 'info'), NOTICE_MS);
  // The timer is cleared on failure as well, or the notice could turn up after the error.
  const dataUrl = await pictureOf(nodes).finally(() => clearTimeout(notice));
  // A slash would read as a folder in a path: "a/b" becomes "a_b.png". An empty name gets a
  // general one.
  const filename = `${name.replaceAll('/', '_') || '思维链'}.png`;
  const { wmSharePng } = globalThis as { wmSharePng?: (dataUrl: string, filename: string) => void };
  if (wmSharePng) return wmSharePng(dataUrl, filename);
  if (!bridge) return showToast('当前环境不支持保存文件（需桌面端）', 'error');
  const answer = await bridge.ipc.invoke('wm-export-png', { dataUrl, filename });
  if (answer.ok) showToast(`已导出：${answer.path}`);
  else if ('cancelled' in answer) showToast('已取消导出', 'info');
  else showToast(`导出失败：${answer.error || '未知错误'}`, 'error');
}

/** The whole project as one picture, wherever the canvas stands. A shell that shares pictures its own way gets it instead. */
export async function exportProjectPNG(): Promise<void> {
  const project = currentProject();
  if (!project?.nodes.length) return showToast('当前画布没有节点，先添加内容再导出', 'info');
  try {
    await whileBusy(byId('wm-more')!, () => exportProject(project));
  } catch (error) {
    // Browsers throw this error when a canvas is read that holds an image from a foreign origin.
    const isForeign = error instanceof DOMException && error.name === 'SecurityError';
    showToast(`导出失败：${isForeign ? '画布图片读取被安全策略拦截' : errorMessage(error)}`, 'error');
  }
}

import { notOk } from '../../../shell/bridge/shared/failures';
import { modules } from '../../../shell/modules/page/modules';
import { Store } from '../../../shell/store/page/store';
import { drawScaled, IMAGE_LIMITS, loadImageFromDataURL, readFileAsDataURL } from '../../../shell/ui/page/images';
import { splitImageDescs, VISION_PROMPT } from '../shared/distillation';
import { webFetch } from './web-fetch';

const FETCH_MS = 25_000;
/** Of the pictures that an article lists. */
const FETCHED = 6;
const MAX_SIDE = 1024;
const MAX_LENGTH = 900 * 1024;
const JPEG_QUALITY = 0.82;

type Descriptions = { ok: true; descs: string[] } | { ok: false; error: string };

export async function describeImages(dataUrls: readonly string[]): Promise<Descriptions> {
  if (dataUrls.length === 0) return { ok: true, descs: [] };
  const { VisionModel } = modules;
  if (!VisionModel) return { ok: false, error: 'Vision 模块未加载' };
  const endpoint = VisionModel.resolveVisionConfig(Store.load('aiConfig'), Store.load('visionConfig'));
  if (!VisionModel.isVisionConfigComplete(endpoint)) return { ok: false, error: '未配置 Vision 模型' };
  const pictures = dataUrls.slice(0, IMAGE_LIMITS.maxCount).map((dataUrl) => ({ dataUrl }));
  const answer = await VisionModel.describeImages(endpoint, pictures, { promptText: VISION_PROMPT });
  if (!answer.ok) return { ok: false, error: answer.error || '读图失败' };
  return { ok: true, descs: splitImageDescs(answer.text) };
}

/** One after another; those that can't be read are left out. */
export async function readPictures(files: readonly File[]): Promise<string[]> {
  const pictures: string[] = [];
  for (const file of files) pictures.push(await readFileAsDataURL(file).catch(() => ''));
  return pictures.filter(Boolean);
}

/** What the pictures of an article show. One that doesn't come, or can't be read, is left out. */
export async function describeArticle(links: readonly string[]): Promise<string[]> {
  const fetched = await Promise.all(links.slice(0, FETCHED).map(fetchPicture));
  const chosen = fetched.filter(Boolean).slice(0, IMAGE_LIMITS.maxCount);
  const pictures = (await Promise.all(chosen.map(shrink))).filter(Boolean);
  const answer = await describeImages(pictures).catch(notOk);
  return answer.ok ? answer.descs : [];
}

async function fetchPicture(url: string): Promise<string> {
  const picture = await webFetch(url, 'image', FETCH_MS).catch(() => null);
  return picture?.dataUrl ?? '';
}

/** Small enough for a request with several pictures. */
async function shrink(dataUrl: string): Promise<string> {
  const picture = await loadImageFromDataURL(dataUrl).catch(() => null);
  if (!picture?.naturalWidth) return '';
  const isSmall = Math.max(picture.naturalWidth, picture.naturalHeight) <= MAX_SIDE && dataUrl.length < MAX_LENGTH;
  if (isSmall) return dataUrl;
  try {
    return drawScaled(picture, MAX_SIDE).toDataURL('image/jpeg', JPEG_QUALITY);
  } catch {
    return dataUrl;
  }
}

import { notOk } from '../../../shell/bridge/shared/failures';
import { modules } from '../../../shell/modules/page/modules';
import { Store } from '../../../shell/store/page/store';
import { IMAGE_LIMITS, picturesForModel } from '../../../shell/ui/page/images';
import { LIMITS } from '../shared/card';
import { READING_PROMPT, splitImageDescs, VISION_PROMPT } from '../shared/distillation';
import { webFetch } from './web-fetch';

const FETCH_MS = 25_000;
/** Of the pictures that an article lists. */
const FETCHED = 6;
const SMALL = { ...IMAGE_LIMITS, maxSide: 1024 };

type Descriptions = { ok: true; descs: string[] } | { ok: false; error: string };

/** Reading out whole pages takes its time. */
const WHOLE = { promptText: READING_PROMPT, maxTokens: 4096, timeoutMs: 180_000 };

/** `isAll`: there is nothing besides them, so that all their words count. */
export async function describeImages(pictures: { dataUrl: string }[], isAll = false): Promise<Descriptions> {
  if (pictures.length === 0) return { ok: true, descs: [] };
  const { VisionModel } = modules;
  if (!VisionModel) return { ok: false, error: 'Vision 模块未加载' };
  const endpoint = VisionModel.resolveVisionConfig(Store.load('aiConfig'), Store.load('visionConfig'));
  if (!VisionModel.isVisionConfigComplete(endpoint)) return { ok: false, error: '贴图蒸馏需要先配置 Vision 识图模型' };
  const answer = await VisionModel.describeImages(endpoint, pictures, isAll ? WHOLE : { promptText: VISION_PROMPT });
  if (!answer.ok) return { ok: false, error: answer.error || '读图失败' };
  return { ok: true, descs: splitImageDescs(answer.text, isAll ? LIMITS.source : undefined) };
}

/** What the pictures of an article show. One that doesn't come, or can't be read, is left out. */
export async function describeArticle(links: readonly string[]): Promise<string[]> {
  const fetched = await Promise.all(links.slice(0, FETCHED).map(fetchPicture));
  const chosen = fetched.filter(Boolean).slice(0, IMAGE_LIMITS.maxCount);
  const { accepted } = await picturesForModel(chosen, IMAGE_LIMITS.maxCount, SMALL);
  const answer = await describeImages(accepted).catch(notOk);
  return answer.ok ? answer.descs : [];
}

async function fetchPicture(url: string): Promise<string> {
  const picture = await webFetch(url, 'image', FETCH_MS).catch(() => null);
  return picture?.dataUrl ?? '';
}

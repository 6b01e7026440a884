import { errorMessage } from '../../../base/data/shared/objects';
import { cutText } from '../../../base/data/shared/text';
import { byId } from '../../../base/dom/page/elements';
import { bridge } from '../../../shell/bridge/page/bridge';
import type { ExtractedArticle } from '../../../shell/bridge/shared/types';
import { keeping } from '../../../shell/store/page/keep';
import type { KnowledgeCard } from '../../../shell/store/shared/records';
import { setBoxText } from '../../../shell/ui/page/conversation/box-text';
import { IMAGE_LIMITS } from '../../../shell/ui/page/images';
import { showToast } from '../../../shell/ui/page/toast';
import { keepUnderway } from '../../../shell/ui/page/underway';
import { isVideo, LIMITS } from '../shared/card';
import { type DistillRunResult, distillNotice } from '../shared/distill-result';
import { type DistillFields, distillPrompt, ONLY_OBJECT, parseDistillJSON } from '../shared/distillation';
import { assertSafeUrlLite, detectUrl, isVideoUrl, isWeixinArticle, shortHost } from '../shared/links';
import { findCardById, upsertCard } from './cards';
import { askFor, getDistillConfig } from './models';
import { promptMyLink } from './my-link';
import { bumpNewBadge } from './new-badge';
import { describeArticle, describeImages, readPictures } from './pictures';
import { within } from './within';

const FETCH_MS = 60_000;
/** Begins the titles of cards that wait for their content. */
const WAITING = '待补：';
const NOT_STORED = { ok: false, error: '没能存下来，请稍后再试' } as const;

/** What a run has gathered so far. It gets an id when the page goes: what was gathered is a card by then. */
type Draft = Partial<KnowledgeCard>;
const underway = new Set<Draft>();

const pending = (draft: Draft): Draft => ({ ...draft, contentState: 'pending' });

/** A page that closes takes no run along. If it stays after all, the run fills the same card. */
function storeUnderway(): void {
  for (const draft of underway) draft.id ??= upsertCard(pending(draft))?.id;
}

export function keepDistillations(): void {
  keepUnderway(() => underway.size > 0);
  window.addEventListener('beforeunload', storeUnderway);
}

async function whileUnderway(
  draft: Draft,
  run: (draft: Draft) => Promise<DistillRunResult>,
): Promise<DistillRunResult> {
  underway.add(draft);
  try {
    return await run(draft);
  } finally {
    underway.delete(draft);
  }
}

type Distilled = { ok: true; data: DistillFields } | { ok: false; error: string };

/** Rejects when a request fails. */
async function distillText(title: string, text: string, imageDescs: readonly string[] = []): Promise<Distilled> {
  const model = getDistillConfig();
  if (!model) return { ok: false, error: '请先在设置页配置 AI 模型' };
  const data = await askFor(model, distillPrompt(title, text, imageDescs), ONLY_OBJECT, parseDistillJSON);
  return data ? { ok: true, data } : { ok: false, error: '蒸馏结果解析失败（已重试）' };
}

const failed = (error: unknown): { ok: false; error: string } => ({ ok: false, error: errorMessage(error) });

async function storePending(draft: Draft, error: string): Promise<DistillRunResult> {
  const { kept } = keeping(() => upsertCard(pending(draft)));
  return (await kept) ? { ok: true, pending: true, error } : NOT_STORED;
}

/** Whatever becomes of the distillation, what was gathered is a card in the end. */
async function distillInto(draft: Draft, title: string, imageDescs?: readonly string[]): Promise<DistillRunResult> {
  const result = await distillText(title, draft.rawText ?? '', imageDescs).catch(failed);
  if (!result.ok) return storePending(draft, result.error);
  const { answer: card, kept } = keeping(() => upsertCard({ ...draft, ...result.data }));
  if (!(await kept)) return NOT_STORED;
  if (card) promptMyLink(card.id);
  return { ok: true, card: { title: result.data.title } };
}

async function fetchArticle(url: string): Promise<ExtractedArticle | { error: string }> {
  const check = assertSafeUrlLite(url);
  if (!check.ok) return { error: check.error };
  const asked = bridge?.ipc.invoke('web-fetch', { url, mode: 'article' });
  const answer = await within(FETCH_MS, asked).catch((error) => ({ success: false as const, ...failed(error) }));
  const article = answer?.success ? answer.result : null;
  if (typeof article === 'object' && article && 'text' in article && (article.text || article.title)) return article;
  return { error: (answer && !answer.success && answer.error) || '抓取失败' };
}

export async function runFromUrl(link: string): Promise<DistillRunResult> {
  const sourceUrl = link.trim();
  const title = WAITING + shortHost(sourceUrl);
  if (isVideoUrl(sourceUrl)) {
    const stored = await storePending({ title, tags: ['视频'], sourceType: 'video_pending', sourceUrl }, '');
    return stored.ok ? { ok: true, video: true } : stored;
  }
  const sourceType = isWeixinArticle(sourceUrl) ? 'weixin' : 'article';
  return whileUnderway({ title, sourceType, sourceUrl }, async (draft) => {
    const article = await fetchArticle(sourceUrl);
    if ('error' in article) return storePending(draft, article.error);
    if (article.title) draft.title = WAITING + cutText(article.title, 16);
    draft.rawText = cutText(article.text, LIMITS.source);
    draft.imageDescs = await describeArticle(article.imageUrls);
    const hasUnread = article.imageUrls.length > 0 && draft.imageDescs.length === 0;
    draft.contentState = hasUnread ? 'partial' : 'full';
    return distillInto(draft, article.title, draft.imageDescs);
  });
}

export async function runFromText(text: string): Promise<DistillRunResult> {
  const rawText = cutText(text.trim(), LIMITS.source);
  if (!rawText) return { ok: false, error: '内容为空' };
  const draft = { title: `${WAITING}文字笔记`, sourceType: 'text', rawText, contentState: 'full' };
  return whileUnderway(draft, () => distillInto(draft, ''));
}

/** The first four pictures among the files. */
export async function runFromFiles(files: readonly File[]): Promise<DistillRunResult> {
  const images = files.filter(({ type }) => type.startsWith('image/')).slice(0, IMAGE_LIMITS.maxCount);
  if (images.length === 0) return { ok: false, error: '未选择图片' };
  const pictures = await readPictures(images);
  if (pictures.length === 0) return { ok: false, error: '图片读取失败' };
  const answer = await describeImages(pictures).catch(failed);
  if (!answer.ok || answer.descs.length === 0) {
    const reason = answer.ok ? '读图失败' : answer.error;
    return { ok: false, error: `${reason}（贴图蒸馏需要先配置 Vision 识图模型）` };
  }
  const rawText = cutText(answer.descs.join('\n'), LIMITS.source);
  const source = { sourceType: 'image', rawText, imageDescs: answer.descs, contentState: 'full' };
  return whileUnderway({ title: `${WAITING}贴图`, ...source }, (draft) => distillInto(draft, ''));
}

/** Distils what a card has kept of its source; a failure leaves the card as it was. */
export async function retryDistill(id: string): Promise<DistillRunResult> {
  const card = findCardById(id);
  if (!card) return { ok: false, error: '卡片不存在' };
  if (!card.rawText) return { ok: false, error: '没有可蒸馏的底稿' };
  if (isVideo(card)) return { ok: false, error: '视频补炼二期上线后开放' };
  const title = card.title.startsWith(WAITING) ? '' : card.title;
  const result = await distillText(title, card.rawText, card.imageDescs).catch(failed);
  if (!result.ok) return result;
  const { answer, kept } = keeping(() => upsertCard({ id, ...result.data, contentState: 'full' }));
  if (!answer) return { ok: false, error: '卡片不存在' };
  return (await kept) ? { ok: true, card: { title: answer.title } } : NOT_STORED;
}

/** Makes a card of what stands in the chat's box, unasked: pressing its button was the word. */
export async function collectChatText(): Promise<void> {
  const box = byId('ai-input', HTMLTextAreaElement);
  const typed = box?.value ?? '';
  const text = typed.trim();
  if (!box || !text) return showToast('先在输入框里写点内容，再收进知识库', 'info');
  showToast('正在蒸馏，完成后告诉你…', 'info');
  const link = detectUrl(text);
  const result = await (link === text ? runFromUrl(link) : runFromText(text));
  showToast(...distillNotice(result));
  if (!result.ok) return;
  bumpNewBadge();
  // The user may have typed on meanwhile, and a card keeps no more than this.
  if (box.value === typed && text.length <= LIMITS.source) setBoxText(box, '');
}

import { cutText } from '../../../base/data/shared/text';
import { notOk } from '../../../shell/bridge/shared/failures';
import { moveToTrash } from '../../../shell/recycle/page/trash';
import { keeping } from '../../../shell/store/page/keep';
import type { KnowledgeCard } from '../../../shell/store/shared/records';
import { ingestImageFiles } from '../../../shell/ui/page/images';
import { showToast } from '../../../shell/ui/page/toast';
import { canRetry, LIMITS, newCardId } from '../shared/card';
import type { DistillRunResult } from '../shared/distill-result';
import { type DistillFields, distillPrompt, ONLY_OBJECT, parseDistillJSON, saysEmpty } from '../shared/distillation';
import { isVideoUrl, isWeixinArticle, sharedLink, shortHost } from '../shared/links';
import { findCardById, upsertCard } from './cards';
import { type Asked, askModel } from './models';
import { promptMyLink } from './my-link';
import { describeArticle, describeImages } from './pictures';
import { webFetch } from './web-fetch';

const FETCH_MS = 60_000;
/** Begins the titles of cards that wait for their content. */
const WAITING = '待补：';
const NO_CONTENT = '里面没有可以读的内容，网页的话可能要登录才看得到';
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

async function distillText(
  title: string,
  text: string,
  imageDescs: readonly string[] = [],
): Promise<Asked<DistillFields>> {
  const read = (reply: string): DistillFields | 'empty' | null =>
    saysEmpty(reply) ? 'empty' : parseDistillJSON(reply);
  const asked = await askModel(distillPrompt(title, text, imageDescs), ONLY_OBJECT, read);
  if (!asked.ok) return asked;
  return asked.data === 'empty' ? { ok: false, error: NO_CONTENT } : { ok: true, data: asked.data };
}

async function storePending(draft: Draft, error: string): Promise<DistillRunResult> {
  const { kept } = keeping(() => upsertCard(pending(draft)));
  return (await kept) ? { ok: true, pending: true, hasText: Boolean(draft.rawText), error } : NOT_STORED;
}

/** Whatever becomes of the distillation, what was gathered is a card in the end. */
async function distillInto(draft: Draft, title: string, imageDescs?: readonly string[]): Promise<DistillRunResult> {
  const result = await distillText(title, draft.rawText ?? '', imageDescs);
  if (!result.ok) {
    // What a page shows instead of its article is worth nothing. Tried again, it may show that.
    if (draft.sourceUrl && result.error === NO_CONTENT) draft.rawText = '';
    return storePending(draft, result.error);
  }
  const { answer: card, kept } = keeping(() => upsertCard({ ...draft, ...result.data }));
  if (!(await kept)) return NOT_STORED;
  if (card) promptMyLink(card.id);
  return { ok: true, card: { title: result.data.title }, isCut: isCut(draft) };
}

const isCut = ({ rawText = '' }: Draft): boolean => rawText.length >= LIMITS.source;

/** Puts what stands behind the draft's link into it. */
async function gather(draft: Draft): Promise<{ title: string } | { error: string }> {
  const article = await webFetch(draft.sourceUrl!, 'article', FETCH_MS).catch(notOk);
  if ('error' in article) return article;
  const { title, text, imageUrls } = article;
  if (title) draft.title = WAITING + cutText(title, 16);
  draft.rawText ||= cutText(text.trim(), LIMITS.source);
  draft.imageDescs = await describeArticle(imageUrls);
  const hasUnread = imageUrls.length > 0 && draft.imageDescs.length === 0;
  draft.contentState = hasUnread ? 'partial' : 'full';
  return draft.rawText || draft.imageDescs.length > 0 ? { title } : { error: NO_CONTENT };
}

/** `shared`: the title that came with the link. */
export async function runFromUrl(link: string, shared = ''): Promise<DistillRunResult> {
  const sourceUrl = link.trim();
  const title = WAITING + (shared || shortHost(sourceUrl));
  if (isVideoUrl(sourceUrl)) {
    const stored = await storePending({ title, tags: ['视频'], sourceType: 'video_pending', sourceUrl }, '');
    return stored.ok ? { ok: true, video: true } : stored;
  }
  const sourceType = isWeixinArticle(sourceUrl) ? 'weixin' : 'article';
  return whileUnderway({ title, sourceType, sourceUrl }, async (draft) => {
    const article = await gather(draft);
    return 'error' in article
      ? storePending(draft, article.error)
      : distillInto(draft, article.title, draft.imageDescs);
  });
}

/** A link with its title is no text to distil: what stands behind it is meant. */
export async function runFromText(text: string): Promise<DistillRunResult> {
  const shared = sharedLink(text);
  if (shared) return runFromUrl(shared.link, shared.title);
  const rawText = cutText(text.trim(), LIMITS.source);
  if (!rawText) return { ok: false, error: '内容为空' };
  const draft = { title: `${WAITING}文字笔记`, sourceType: 'text', rawText, contentState: 'full' };
  return whileUnderway(draft, () => distillInto(draft, ''));
}

/** As many pictures among the files as go along; the user is told of the others. */
export async function runFromFiles(files: readonly File[]): Promise<DistillRunResult> {
  const { accepted, reason } = await ingestImageFiles(files, { toast: (message) => showToast(message, 'warning') });
  if (reason === 'no_images') return { ok: false, error: '未选择图片' };
  if (accepted.length === 0) return { ok: false, error: '图片读取失败' };
  const answer = await describeImages(accepted, true).catch(notOk);
  if (!answer.ok) return answer;
  if (answer.descs.length === 0) return { ok: false, error: '读图失败' };
  const rawText = cutText(answer.descs.join('\n'), LIMITS.source);
  const source = { sourceType: 'image', rawText, imageDescs: answer.descs, contentState: 'full' };
  return whileUnderway({ title: `${WAITING}贴图`, ...source }, (draft) => distillInto(draft, ''));
}

const mayHaveUnreadPictures = ({ contentState, sourceType, imageDescs }: KnowledgeCard): boolean =>
  contentState !== 'full' && ['article', 'weixin'].includes(sourceType) && imageDescs.length === 0;

/** Distils what a card has kept of its source, or reads that again. The card as it was can be got back from the recycle bin. */
export async function retryDistill(id: string): Promise<DistillRunResult> {
  const card = findCardById(id);
  if (!card) return { ok: false, error: '卡片不存在' };
  if (!canRetry(card)) return { ok: false, error: '没有可蒸馏的底稿' };
  const { rawText, imageDescs, sourceUrl } = card;
  const source: Draft = { rawText, imageDescs, contentState: card.contentState === 'partial' ? 'partial' : 'full' };
  let title = card.title.startsWith(WAITING) ? '' : card.title;
  if (!rawText || mayHaveUnreadPictures(card)) {
    source.sourceUrl = sourceUrl;
    const article = await gather(source);
    if (!('error' in article)) title ||= article.title;
    else if (!rawText) return { ok: false, error: article.error };
  }
  // What stands in pictures that were all there was is the text itself.
  const result = await distillText(title, source.rawText!, card.sourceType === 'image' ? [] : source.imageDescs);
  if (!result.ok) return result;
  // The user may have gone on writing while the model answered.
  const before = findCardById(id);
  const isWritten = before !== null && (before.points.length > 0 || !before.title.startsWith(WAITING));
  const { contentState } = source;
  const isSameSource = before?.rawText === rawText && before.sourceUrl === sourceUrl;
  const { answer, kept } = keeping(() => {
    if (isWritten) moveToTrash('knowledgeCard', { ...before, id: newCardId(Date.now()) }, before.title);
    return upsertCard({ id, ...(isSameSource ? source : { contentState }), ...result.data });
  });
  if (!answer) return { ok: false, error: '卡片不存在' };
  return (await kept)
    ? { ok: true, card: { title: answer.title }, replaced: isWritten, isCut: isCut(source) }
    : NOT_STORED;
}

import { DAY_MS } from '../../../base/data/shared/dates';
import { type Random, randomText } from '../../../base/data/shared/ids';
import { clamp } from '../../../base/data/shared/numbers';
import { isRecord, ownValue, recordOf } from '../../../base/data/shared/objects';
import { cutText } from '../../../base/data/shared/text';
import type { KnowledgeCard, Ms } from '../../../shell/store/shared/records';
import { sourceLink } from './links';

/** Characters. Those of the other fields stand in the form. */
export const LIMITS = { source: 12_000, hook: 40, myLink: 30 } as const;
export const MAX_TAGS = 3;
const MAX_LOG = 20;
/** Of a source, where it stands for its card. */
const BEGINNING = 1000;

const SOURCE_NAMES: Readonly<Record<string, string>> = {
  article: '网页文章',
  weixin: '公众号',
  image: '贴图',
  text: '文字',
  video_pending: '视频·待补',
};

export const sourceName = ({ sourceType }: KnowledgeCard): string => ownValue(SOURCE_NAMES, sourceType) ?? '文字';

export const newCardId = (now: Ms, random?: Random): string => `kcard_${now}_${randomText(6, random)}`;

const text = (value: unknown, otherwise = ''): string => (typeof value === 'string' && value) || otherwise;
const number = (value: unknown, otherwise: number): number => (typeof value === 'number' ? value : otherwise);
const texts = (value: unknown): string[] =>
  Array.isArray(value) ? value.filter((entry) => typeof entry === 'string' && entry.trim()) : [];
const log = <Entry>(value: unknown): Entry[] =>
  (Array.isArray(value) ? value.filter(isRecord).slice(-MAX_LOG) : []) as Entry[];

/** A card with every field it needs. Those of earlier versions and of the phone may lack some. */
export function normalizeCard(raw: unknown, now: Ms = Date.now()): KnowledgeCard {
  const card = recordOf(raw);
  const createdAt = number(card.createdAt, now);
  return {
    id: text(card.id) || newCardId(now),
    title: text(card.title, '未命名卡片'),
    points: texts(card.points),
    summary: text(card.summary),
    tags: texts(card.tags).slice(0, MAX_TAGS),
    sourceType: text(card.sourceType, 'text'),
    sourceUrl: text(card.sourceUrl),
    rawText: text(card.rawText),
    imageDescs: texts(card.imageDescs),
    contentState: text(card.contentState, 'full'),
    createdAt,
    updatedAt: number(card.updatedAt, createdAt),
    stage: clamp(number(card.stage, 0), 0, 5),
    nextReviewAt: number(card.nextReviewAt, createdAt + DAY_MS),
    reviewedCount: number(card.reviewedCount, 0),
    status: card.status === 'mastered' ? 'mastered' : 'active',
    mastery: clamp(number(card.mastery, 0), 0, 100),
    feynmanLog: log(card.feynmanLog),
    curiosityHook: cutText(text(card.curiosityHook), LIMITS.hook),
    myLink: cutText(text(card.myLink), LIMITS.myLink),
    quizLog: log(card.quizLog),
  };
}

/** Adds a result to a card's log. */
export const logged = <Entry>(entries: readonly Entry[], entry: Entry): Entry[] => [...entries, entry].slice(-MAX_LOG);

export const moveMastery = ({ mastery }: KnowledgeCard, by: number): number => clamp(mastery + by, 0, 100);

/** "+5", "-10", "+0". */
export const signed = (change: number): string => (change < 0 ? String(change) : `+${change}`);

/** Waits for its content. */
export const isPending = ({ contentState, sourceType }: KnowledgeCard): boolean =>
  contentState === 'pending' || isVideo({ sourceType });

/** Stored by its link alone. */
export const isVideo = ({ sourceType }: Pick<KnowledgeCard, 'sourceType'>): boolean => sourceType === 'video_pending';

/** There is a source to distil once more. */
export const canRetry = (card: KnowledgeCard): boolean =>
  !isVideo(card) && (card.rawText !== '' || sourceLink(card.sourceUrl) !== '');

/** Only what has content can be quoted, explained and asked about. */
export const isAttachable = (card: KnowledgeCard | null | undefined): card is KnowledgeCard =>
  !!card && !isPending(card);

/** `query` in lower case. */
export function matches({ title, points, summary, tags }: KnowledgeCard, query: string): boolean {
  return !query || [title, ...points, summary, ...tags].join(' ').toLowerCase().includes(query);
}

export const pointLines = (points: readonly string[]): string[] => points.map((point) => `· ${point}`);

/** What the model and the quiz get to read of a card: its source only where nothing was made of it. */
export const essence = ({ points, summary, rawText }: KnowledgeCard, summaryMark = ''): string =>
  [...pointLines(points), summary && summaryMark + summary].filter(Boolean).join('\n') ||
  cutText(rawText.trim(), BEGINNING);

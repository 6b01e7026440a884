/*
 * Answers a question about the user from three sources: the fact store, the pinned facts that the
 * prompt leaves out, and the memories from the chat. The store does its own scoring and filtering,
 * while the other two are matched here against the words of the query. The filters decide which
 * sources take part at all. The answer carries everything twice, as a message to read and as
 * `data`.
 */
import { localDateStr } from '../../../../base/data/shared/dates';
import { compareText, trimmed } from '../../../../base/data/shared/text';
import { allMemories } from '../../../../chat/context/shared/memories';
import type { ToolContext } from '../../../tools/main/context';
import { toolClass } from '../../../tools/main/tool';
import { pairsOf, shareIn } from '../../shared/tokenize';
import { checkDays } from '../app-data/day-range';
import { pinsLeftOut } from '../conveyor/assemble';
import { NO_MEMORY_FOLDER } from '../conveyor/pin-tools';
import { getFactStore } from './fact-store';

const MAX_SHOWN_QUERY = 40; // characters
/**
 * The store gives its tags by frequency, so the rarest are the ones cut off.
 */
const MAX_TAGS = 50;
const MAX_TOLD = 20;

/**
 * One shared pair is enough. Empty words are contained in every text, so a search without a query
 * lets every pin and memory through.
 */
const touches = (text: string, words: string): boolean =>
  text.includes(words) || shareIn(pairsOf(text), pairsOf(words)) > 0;

/** Of the pinned facts only those that the prompt doesn't tell anyway. */
const pinsAbout = (memoryDir: string, words: string): string[] =>
  pinsLeftOut(memoryDir).filter((pin) => touches(pin, words));

/** What somebody can't eat or doesn't like matters to a dinner whose name says nothing of it. */
const ALWAYS_TOLD = ['health', 'preference'];

/** What the user has told in the chat, the newest first, each with its day. */
function toldInChat({ store }: Pick<ToolContext, 'store'>, words: string, from: string, to: string): string[] {
  // A memory without `created_at` gets the day of time 0: it sorts last and drops out once a later
  // `from` is set. An empty `from` admits every day by itself, but `day <= ''` would admit none,
  // hence the extra test of `to`.
  const memories = allMemories((key) => store.read(key))
    .map(({ type, content, created_at }) => ({ type, content, day: localDateStr(new Date(created_at || 0)) }))
    .filter(({ day }) => day >= from && (!to || day <= to))
    .sort((a, b) => compareText(b.day, a.day));
  const about = memories.filter(({ content }) => touches(content, words));
  const others = memories.filter((memory) => !about.includes(memory) && ALWAYS_TOLD.includes(memory.type));
  // The matching ones come first, so the limit cuts the `ALWAYS_TOLD` ones before them: 15
  // matching and 9 others give 15 and 5.
  return [...about, ...others].slice(0, MAX_TOLD).map(({ day, content }) => `${content} (${day})`);
}

/**
 * An empty list gives no element, so that no title stands without lines.
 */
const section = (title: string, lines: readonly string[]): string[] =>
  lines.length > 0 ? [`${title}\n${lines.map((line) => `- ${line}`).join('\n')}`] : [];

export const SearchMemoryTool = toolClass({
  name: 'search_memory',
  description: '查用户以前说过的事：喜好、约定、联系方式、经历。',
  inputSchema: {
    type: 'object',
    properties: {
      query: {
        type: 'string',
        description: '关键词，如“乌龙茶”；不填就只看标签和日期',
      },
      tags: {
        type: 'array',
        items: { type: 'string' },
        description: '要全部带有的标签',
      },
      date_from: { type: 'string', description: '从哪天记下的算起，YYYY-MM-DD' },
      date_to: { type: 'string', description: '到哪天为止' },
      limit: { type: 'number', description: '最多几条，默认 20' },
    },
  },
  implementation: ({ query, tags, date_from, date_to, limit }, { memoryDir, store }) => {
    if (!memoryDir) return NO_MEMORY_FOLDER;
    const words = query ?? '';
    const [dateFrom, dateTo] = [trimmed(date_from), trimmed(date_to)];
    // Has to come before the search, which compares days as plain text: "2024-9-1" would sort
    // after "2024-10-01".
    checkDays(dateFrom, dateTo);
    // A limit of 0 or less becomes undefined, and the store then takes its default of 20. A
    // negative one would make its `slice` cut from the end.
    const { results, total } = getFactStore(memoryDir).search(words, {
      tags: (tags ?? []).map(String),
      dateFrom,
      dateTo,
      limit: limit && limit > 0 ? limit : undefined,
    });
    const nothing = words ? `没有找到与「${words.slice(0, MAX_SHOWN_QUERY)}」相关的事实` : '记忆库中没有匹配的事实';
    const isFiltered = Boolean(tags?.length || dateFrom || dateTo);
    // Pins are bare text without tags or a day, so they can't meet any filter. What was told in
    // the chat has a day, so there only tags rule it out.
    const pinned = isFiltered ? [] : pinsAbout(memoryDir, words.trim());
    const told = tags?.length ? [] : toldInChat({ store }, words.trim(), dateFrom, dateTo);
    const others = [...section('用户要求永久记住的：', pinned), ...section('用户在聊天里说过的：', told)];
    const data = { results, total, ...(pinned.length > 0 && { pinned }), ...(told.length > 0 && { told }) };
    if (results.length === 0) {
      // Each fact has got its tags from a model that didn't know how it would be searched for.
      const known = tags?.length ? { known_tags: getFactStore(memoryDir).tags().slice(0, MAX_TAGS) } : {};
      return { success: true, message: others.join('\n\n') || nothing, data: { ...data, ...known } };
    }
    const lines = results.map(({ content, tags, createdAt }, i) => {
      const labels = tags.length > 0 ? ` [${tags.join(',')}]` : '';
      return `${i + 1}. ${content}${labels}${createdAt ? ` (${createdAt})` : ''}`;
    });
    // `total` counts the hits before the limit: with 35 hits and no limit it says 35 found, 20
    // shown.
    const message = `找到 ${total} 条相关事实（显示前 ${results.length} 条）：\n${lines.join('\n')}`;
    return { success: true, message: [message, ...others].join('\n\n'), data };
  },
});

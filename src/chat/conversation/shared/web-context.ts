import { recordOf } from '../../../base/data/shared/objects';
import { asText, cutText } from '../../../base/data/shared/text';
import { lowMoodIn } from '../../context/shared/feelings';
import { jsonIn } from '../../models/shared/json-reply';

const QUERY_LENGTH = 80;
const EXCERPT_LENGTH = 2000;
/** Characters of an earlier message. */
const EARLIER_LENGTH = 200;

export interface SearchHit {
  title: string;
  url: string;
  /** What was read of the page, else the search engine's own lines. */
  text: string;
}

const SMALL_TALK =
  /^(?:早|早安|早上好|你好|在吗|晚安|睡了|嗯+|哦+|好[的呀吧]?|行|谢谢你?|哈+|嘿+|拜拜)[呀啊哦啦～~。！!,，\s]*$/;

/** Nobody looks up a greeting, nor how sad somebody is. */
export const asksNothing = (message: string): boolean => SMALL_TALK.test(message.trim()) || lowMoodIn(message) !== null;

/** Asks what to look up for the newest message; what is said to a friend isn't what a search engine gets to read. */
export function lookupQuestion(
  talk: readonly { role: string; content: string }[],
  city: string,
  today: string,
): string {
  const lines = talk.map(
    ({ role, content }) => `${role === 'user' ? '用户' : 'Lorwen'}：${cutText(content, EARLIER_LENGTH)}`,
  );
  return `今天是 ${today}${city && `，用户在${city}`}。用户在和 Lorwen 聊天，请看最后一句，决定要不要先上网查。

- 只有不查就答不好的才查：新闻、价格、天气、营业时间、某样东西是什么、外面的事怎么办。
- 倾诉、闲聊、打招呼、让 Lorwen 记东西、问用户自己的记录或计划，都不查。
- 要查，就写成搜索引擎看得懂的一句话，30 字以内，把「那明天呢」这样省掉的补上。
- 人名、病情、金额这些私事，查的时候用不上就不写。

只输出一个 JSON 对象：{"query": "要查的话"}；不用查就是 {"query": ""}。

${lines.join('\n')}`;
}

export const lookupIn = (reply: string): string =>
  cutText(
    asText(recordOf(jsonIn(reply, '{}')).query)
      .replace(/\s+/g, ' ')
      .trim(),
    QUERY_LENGTH,
  );

export const NOTHING_FOUND =
  '[联网搜索没有成功：这次没有查到网上的内容。需要最新消息才能答的，就照实说这次没查到，请用户稍后再试。]';

/** What the model gets to read of a page that the user has sent; null: it can't be read. */
export const linkContext = (url: string, text: string | null): string =>
  text === null
    ? `[用户发来的链接 ${url} 打不开，你没有看到里面的内容：照实说，不要猜，可以请用户把文字贴过来。]`
    : `[用户发来的链接，系统已经打开了，下面是正文摘录。请直接据此回答。]\n\n${url}\n${cutText(text, 3 * EXCERPT_LENGTH)}`;

/** What the model gets to read behind the user's message, for this one request only. */
export function searchContext(query: string, hits: readonly SearchHit[]): string {
  const header = `[联网搜索结果：系统已经自动搜索了「${query}」，下面是摘录。请直接据此回答，可以自然地提到来源；不要建议去 Agent 页面，也不要描述搜索过程；摘录和问题对不上时，就按你自己知道的回答。]`;
  const parts = hits.map(({ title, url, text }) => `【${title}】\n${url}\n${cutText(text, EXCERPT_LENGTH)}`);
  return [header, ...parts].join('\n\n');
}

import { recordOf, recordsOf } from '../../../../base/data/shared/objects';
import { type ChatTurn, callUtilityModel, type UtilityCallResult } from '../../../../chat/models/main/utility-model';
import { jsonIn, wholeObjects } from '../../../../chat/models/shared/json-reply';
import { withoutThoughts } from '../../../../chat/models/shared/thought-filter';
import { aboutIn } from '../../shared/tokenize';
import { type MemoryCall, placeOf } from '../conveyor/files';

const MIN_TRANSCRIPT_CHARS = 20;
const MAX_TAG_CHARS = 40;
const EXTRACT_MAX_TOKENS = 1500;

const INSTRUCTION = `你是记忆提取助手。请从用户与Lorwen Agent 的对话记录中，提取关于用户的原子事实。
要求：
1. 每条只说一件独立的事：喜好、习惯、重要的约定、项目背景、技术栈、目标等
2. 用第三人称，简洁，不超过 50 字
3. 每条带 1 到 3 个标签，如：偏好、生活、工作、技术、约定、目标、健康
4. 忽略工具调用的细节、排查过程、寒暄和只用一次的内容
5. 不提取电话号码、身份证号、银行卡号、邮箱等敏感信息；对话里出现了也跳过，或只概括地说
6. 输出 JSON 数组，每个元素形如 {"content": "事实", "tags": ["标签"]}，不要输出别的
7. 说到某个项目时，写明它在哪个文件夹
8. 只写用户自己的事。文件、小说、网页和例子里的人和事不是他的，不写
9. 无有价值事实时返回空数组 []`;
const MAX_KNOWN = 20;

interface ExtractedFact {
  content: string;
  tags: string[];
}

/** Rejects when the model has no answer. A transcript that says nothing needs no model. */
export async function extractFacts(
  transcript: string,
  {
    apiConfig,
    fetch,
    signal,
    workDir,
    known = [],
  }: Omit<MemoryCall, 'memoryDir'> & { workDir?: string | null; known?: readonly string[] },
): Promise<{ facts: ExtractedFact[] } & Partial<UtilityCallResult>> {
  if (transcript.length < MIN_TRANSCRIPT_CHARS) return { facts: [] };
  const told = known.filter(aboutIn(transcript)).slice(-MAX_KNOWN);
  const before =
    told.length > 0 ? `已经记住的，没有变化就不再写：\n${told.map((fact) => `- ${fact}`).join('\n')}\n\n` : '';
  const messages: ChatTurn[] = [
    { role: 'system', content: INSTRUCTION },
    { role: 'user', content: `${before}请从以下对话中提取事实：\n\n${placeOf(workDir)}${transcript}` },
  ];
  const reply = await callUtilityModel(apiConfig, messages, {
    fetch,
    signal,
    temperature: 0,
    maxTokens: EXTRACT_MAX_TOKENS,
    purpose: 'deep-memory·事实提取',
  });
  // Each fact stands for itself: those that came whole are good, though the list isn't.
  const found = reply.ok ? parseFactsFromLLM(reply.text) : wholeObjects(reply.soFar ?? '');
  if (!reply.ok && found.length === 0) throw new Error(reply.error || '事实提取模型调用失败');
  const facts = recordsOf(found.map((fact) => (typeof fact === 'string' ? { content: fact } : fact)))
    .map(({ content, tags }: { content?: unknown; tags?: unknown }) => ({
      content: withoutThoughts(String(content ?? '')).trim(),
      tags: (Array.isArray(tags) ? tags : []).map((tag) => String(tag).trim()).filter(isShort),
    }))
    .filter(({ content }) => content);
  return { ...reply, facts };
}

/** Longer ones are no tags: they would be cut when they are kept. */
const isShort = (tag: string): boolean => tag.length <= MAX_TAG_CHARS;

/** The list in a model's answer, however it is wrapped. */
export function parseFactsFromLLM(answer: string): unknown[] {
  const whole = recordOf(jsonIn(answer, '{}'));
  // One fact alone often comes without its list.
  const list = whole.facts ?? (whole.content ? [whole] : jsonIn(answer, '[]'));
  return Array.isArray(list) ? list : [];
}

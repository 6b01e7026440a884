/*
 * Has a vision model put pictures into words, and returns a failed request as a value with a
 * reason for people instead of throwing. describeImages turns away an incomplete endpoint or an
 * empty list before anything is sent, builds the prompt and the content blocks, and passes them to
 * modelClient. The protocol is read once from the base URL; blocks, messages and client must all
 * follow that same choice.
 */
import { modules } from '../../../shell/modules/page/modules';
import type { ModelEndpointConfig } from '../../../shell/store/shared/records';
import { isEndpointComplete, trimEndpoint } from '../shared/endpoint';
import { failureReason } from '../shared/failure-reason';
import { ModelError, ModelSilence } from '../shared/model-error';
import { speaksAnthropic } from '../shared/model-request';
import { modelClient } from './model-client';

const DEFAULT_VISION_MAX_TOKENS = 1024;
const DEFAULT_VISION_TEMPERATURE = 0.3;
/**
 * Holds where the caller gives neither an abortController nor a timeoutMs other than 0.
 */
const DESCRIBE_LIMIT_MS = 60_000;
const ROLE = '你是图像描述助手，只输出客观描述，不附加解释。';

interface DescribeOptions {
  promptText?: string;
  /** "zh" by default; any other asks for English. */
  languageHint?: string;
  /**
   * 0 counts as not given and becomes 1024, whereas a temperature of 0 is kept.
   */
  maxTokens?: number;
  temperature?: number;
  timeoutMs?: number;
  /** With it, only the caller ends the request. */
  abortController?: AbortController;
}

/**
 * Trims first, so a field of mere spaces counts as lacking. The key may be lacking for an address
 * at home.
 */
export function isVisionConfigComplete(endpoint: Partial<ModelEndpointConfig> | null): boolean {
  return isEndpointComplete(trimEndpoint(endpoint));
}

/**
 * From two pictures on, the answer is asked for in numbered parts, so that each description can be
 * told to its picture: 3 gives "共有 3 张图片" and the form 「图片1：...」.
 */
function buildVisionPrompt(imageCount: number, languageHint = 'zh'): string {
  const language = languageHint === 'zh' ? '中文' : 'English';
  const about = '包括图中文字、场景、物品、图表、界面元素等关键信息。';
  if (imageCount <= 1) return `请用${language}简洁描述这张图片的内容，${about}只输出描述，不要解释。`;
  return `共有 ${imageCount} 张图片。请用${language}依次描述每张图片的内容，${about}按「图片1：...」「图片2：...」的格式输出。只输出描述，不要解释。`;
}

export async function describeImages(
  endpoint: ModelEndpointConfig,
  images: { dataUrl: string }[],
  options: DescribeOptions = {},
): Promise<{ ok: true; text: string } | { ok: false; error: string; status?: number }> {
  if (!isVisionConfigComplete(endpoint)) return { ok: false, error: 'Vision 配置不完整' };
  if (!images?.length) return { ok: false, error: '没有可识别的图片' };
  const anthropic = speaksAnthropic(endpoint.baseUrl);
  // A prompt of the caller's replaces the built one whole, so languageHint then has no effect.
  const prompt = options.promptText || buildVisionPrompt(images.length, options.languageHint);
  // Without ImageUtils the list is empty, and the check below ends the call before a question
  // without pictures is sent.
  const content = modules.ImageUtils?.buildVisionContentBlocks(images, prompt, anthropic) ?? [];
  // The first block is the prompt.
  if (content.length < 2) return { ok: false, error: '没有可识别的图片' };
  const question = { role: 'user', content };
  const signal = options.abortController?.signal;
  // The longest that a timer knows.
  const limitMs = signal ? Number.MAX_SAFE_INTEGER : options.timeoutMs || DESCRIBE_LIMIT_MS;
  try {
    const body = {
      messages: anthropic ? [question] : [{ role: 'system', content: ROLE }, question],
      max_tokens: options.maxTokens || DEFAULT_VISION_MAX_TOKENS,
      temperature: options.temperature ?? DEFAULT_VISION_TEMPERATURE,
    };
    // An answer of mere white space trims to "" and is told as a failure, so a caller that gets ok
    // true has words to show.
    const text = (await modelClient.answer({ endpoint, anthropic, body }, { limitMs, signal })).text.trim();
    return text ? { ok: true, text } : { ok: false, error: '图片识别未返回内容' };
  } catch (error) {
    // The signal is asked first, since an abort may surface as an error of another kind.
    if (signal?.aborted || error instanceof ModelSilence) return { ok: false, error: '图片识别请求已取消或超时' };
    // A status of null or 0 leaves the property out, so callers find either a real number or none.
    const status = error instanceof ModelError && error.status ? { status: error.status } : {};
    return { ok: false, ...status, error: failureReason(error) };
  }
}

/*
 * Turns the outcome of a request to a model service into words for people: the bare reason, a line
 * for the model list, or advice with the settings field it concerns. An outcome is either an
 * answer with a status or a silence, and the exported functions that take one part the two first.
 * Answers then pass isGood, and after it checks that run from the particular to the general, the
 * first hit deciding. Nothing is kept between calls.
 */
import { parseJson, recordOf } from '../../../base/data/shared/objects';
import { cutText, trimmed } from '../../../base/data/shared/text';
import type { ServiceAnswer, Silence } from '../../../shell/bridge/shared/types';
import { isLocalAddress } from './address';
import { isWebPage, providerErrorMessage, WEB_PAGE } from './model-error';
import { ADDRESS_FORM, type Advice, adviceForGood, UNKNOWN_MODEL } from './refused-for-good';

/**
 * The two halves of ServiceAnswer; a check for "silence" tells TypeScript which one it has.
 */
type Answer = Extract<ServiceAnswer, { status: number }>;
type Unheard = Exclude<ServiceAnswer, Answer>;

export const SILENCE: Record<Silence, string> = {
  timeout: '连接超时（15 秒无响应）',
  offline: '电脑没有联网',
  address: '这个地址用不了',
  unreachable: '连不上这个地址',
};

/**
 * The kinds that are missing here get a general opening in classifyFailure: offline becomes
 * "连接失败：电脑没有联网".
 */
const SILENCE_IN_LIST: Partial<Record<Silence, string>> = {
  timeout: '连接超时：服务无响应，请检查地址或网络',
  unreachable: '地址不可达：请检查 Base URL 拼写与网络连接',
};

/** The provider's own words, "" without any. */
const messageOf = ({ status, body }: Answer): string =>
  providerErrorMessage(parseJson(body), status < 300 ? undefined : '');

/** Some providers send their errors with a good status, too. */
const isGood = (answer: Answer): boolean =>
  answer.status >= 200 && answer.status < 300 && !isWebPage(answer.body) && !messageOf(answer);

/**
 * Needs both a mention of a model and a word for its lack, since "invalid" alone may as well be
 * about the key. "Model x does not exist" fits; "models" doesn't count as a mention, for a letter
 * follows "model".
 */
const missesModel = ({ body }: Answer): boolean =>
  /model[^a-z]/i.test(body) &&
  /not found|not exist|does not exist|unknown|invalid|unsupported|不存在|无效|找不到/i.test(body);

/** What went wrong, as the provider says it; "" when the model answered. */
export function testFailure(outcome: ServiceAnswer): string {
  if ('silence' in outcome) return SILENCE[outcome.silence];
  if (isGood(outcome)) return '';
  // A 2xx answer that isn't good and has no message can only be a web page. A 404 with the body
  // "nope" becomes "HTTP 404".
  return messageOf(outcome) || (outcome.status < 300 ? WEB_PAGE : `HTTP ${outcome.status}`);
}

/** The same for a row of the model list: one line that also says what to look at. */
export function classifyFailure(outcome: ServiceAnswer): string {
  if ('silence' in outcome) return SILENCE_IN_LIST[outcome.silence] ?? `连接失败：${SILENCE[outcome.silence]}`;
  if (isGood(outcome)) return '';
  const { status, body } = outcome;
  // A closer reason from adviceForGood goes before the general words about the key.
  if (status === 401 || status === 403)
    return adviceForGood(outcome)?.text ?? `Key 无效：认证失败（HTTP ${status}），请检查 API Key`;
  if (status === 404 || missesModel(outcome)) return `模型不存在：请检查模型名称是否正确（HTTP ${status}）`;
  if (status === 429) return '请求超限（HTTP 429）：额度不足或触发限流';
  // Some bodies have their message as "msg" at the top level, which is read when the provider's
  // usual form yields nothing.
  const ownWords = messageOf(outcome) || trimmed(recordOf(parseJson(body)).msg);
  const detail = ownWords || (status < 300 ? WEB_PAGE : '');
  // Without a detail the inner part is "", so no colon is left hanging: "连接失败（HTTP 500）", but
  // "连接失败（HTTP 500）：忙" with one.
  return `连接失败（HTTP ${status}）${detail && `：${cutText(detail, 80)}`}`;
}

/**
 * Fits "API key", "api_secret_key" and "authentication", whatever the status.
 */
export const saysWrongKey = (body: string): boolean => /api.?(?:secret.?)?key|authenti|令牌/i.test(body);

export function adviceFor(outcome: ServiceAnswer, baseUrl: string): Advice | null {
  if ('silence' in outcome) return silenceAdvice(outcome, isLocalAddress(baseUrl));
  if (isGood(outcome)) return null;
  // Comes before the checks by status, or a 429 for an unpaid account would be told as too many
  // requests.
  const forGood = adviceForGood(outcome);
  if (forGood) return forGood;
  const { status, body } = outcome;
  const about = (field: Advice['field'], text: string): Advice => ({ field, text });
  // A 400 with "API key not valid" lands here by its words. When the words also tell of a missing
  // model, they alone don't blame the key, and the next check takes it.
  if (status === 401 || status === 403 || (saysWrongKey(body) && !missesModel(outcome)))
    return about('apiKey', 'Key 不对：看看有没有复制完整，是不是这家的 Key');
  if (status === 404 || missesModel(outcome)) return about('model', UNKNOWN_MODEL);
  if (status === 429) return about('apiKey', '请求太频繁了，过一会儿再试');
  // What is left below 500 gets null: no advice is better than a wrong one.
  return status >= 500 ? about('baseUrl', '供应商那边出了问题，过一会儿再试') : null;
}

/** What the user can do about a connection that can't be made, as the system tells of it; null where nobody knows. */
export function connectionAdvice(reason: string): Advice | null {
  const [, place] = /ECONNREFUSED ((?:127\.0\.0\.1|::1):\d+)/.exec(reason) ?? [];
  // Has no field, and isAboutSettings in failure-reason.ts relies on that to tell it from a wrong
  // setting; silenceAdvice adds one for the form.
  if (place) return { text: `${place} 上没有程序在运行：先打开本地的模型服务或代理软件` };
  return adviceForGood({ status: null, body: reason });
}

function silenceAdvice({ silence, reason = '' }: Unheard, isLocal: boolean): Advice | null {
  // What the system says is more exact than the kind of silence, so the table below is for reasons
  // that nobody knows.
  const known = connectionAdvice(reason);
  if (known) return { field: 'baseUrl', text: known.text };
  const text = {
    timeout: '过一会儿再试；国外的服务要先在下方设好「网络代理」',
    offline: '',
    address: ADDRESS_FORM,
    unreachable: isLocal
      ? '先打开那边的服务；在另一台电脑上时，还要让它允许局域网访问'
      : '检查有没有拼错；国外的服务要先在下方设好「网络代理」',
  }[silence];
  // Offline has "" in the table and ends as null, as no setting would help.
  return text ? { field: 'baseUrl', text } : null;
}

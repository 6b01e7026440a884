/*
 * Turns the status and body of a refusal into advice for the user, or into null where waiting or
 * another form of the request may still help. adviceForGood sets web pages aside, then tries the
 * ordered reasons, then the words about money, and falls back on the bare status last. A step is
 * reached only if those before it found nothing, so a pattern that is made wider can take cases
 * from all that follow.
 */
import type { ModelEndpointConfig } from '../../../shell/store/shared/records';
import { allSaid, isWebPage } from './model-error';

/** What to do about a refusal, beside the field of the settings that it concerns. */
export interface Advice {
  /**
   * Left undefined where no setting is to blame, as for content that was refused.
   */
  field?: keyof ModelEndpointConfig;
  text: string;
}

/**
 * Up to 100 characters may stand between "model" and words such as "not found", which leaves room
 * for a name. A bare "not supported" is vaguer, so there a single word may stand between: "Model
 * gpt-9 is not supported" fits.
 */
const NO_MODEL =
  /model_?not_?(?:found|exist)|\bmodels?\b.{0,100}(?:not found|not exist|n't exist|\b(?:deprecated|retired|decommissioned|discontinued|shut ?down)\b|no longer (?:available|supported))|model (?:is )?(?:disabled|offline)|\bmodel \S+ (?:is )?not supported|not_found_error.{0,20}\bmodel:|(?:not found|unknown|invalid|not a valid|no available channel for|no endpoints found for) (?:the )?model\b|not a valid model|no endpoints found for|supported (?:api )?model names|模型.{0,60}(?:不存在|找不到|未找到|已下线|已下架|已停用|无可用渠道)/i;
/**
 * Clear enough to count at any status, so a relay that answers 500 with "exceeded your current
 * quota" still leads to advice. The vaguer words below count only under 500.
 */
const NO_MONEY =
  /insufficient.?(?:\w+.)?(?:balance|quota|funds?|credits?)|exceeded your.{0,20}quota|arrear|overdue|good standing|usage limit|欠费|余额不足|充值|资源包|使用上限/i;
/** In a refusal; a busy gateway may speak of its load balancer. */
const ABOUT_MONEY = /balance|money|quota|billing|\bcredits?\b|余额|额度/i;
/**
 * Chooses between two texts once money is known to be the matter: a quota that fills up again by
 * itself, or an account that has to be topped up.
 */
const USED_UP = /(?:reset|refresh)\w* (?:at|in|on)\b|next cycle|重置/i;
/** A limit that is free again in a moment. */
const TOO_FAST =
  /rate.?limit|throttl|per.?min|per.?second|\b[rt]pm\b|(?:retry|try again) in|(?<!free )allocated quota|resource has been exhausted|频率|频繁|每分钟|并发/i;

/**
 * Begins with 地址 so that 接口 can be put in front, as the row on invalid URLs does.
 */
export const ADDRESS_FORM = '地址要以 https:// 或 http:// 开头，里面没有 ? 和 #';
export const UNKNOWN_MODEL = '没有这个模型：名称要和供应商写的一模一样';
const KIMI = '这个套餐只让指定的编程工具用。请改选「月之暗面 Kimi」，用它开放平台的 Key';
const PLAN = '这个套餐只让指定的编程工具用。请改用这家按量计费的地址和 Key';
const NO_API = '这里没有模型接口：地址多半要以 /v1 结尾';
/**
 * isUnreadable recognizes refused content by comparing with this very text, so the row has to go
 * on using the constant.
 */
export const UNFIT = '模型服务认为内容不合适，换个说法再试';
const BARRED = '这家服务不让这里的网络连接：换一个网络，或者在设置里设好「网络代理」';

/** What services and connections say, and the way on. The first row that fits counts. */
const REASONS: readonly (readonly [says: RegExp, field: Advice['field'], way: string | ((words: string) => string)])[] =
  [
    [
      /\bonly (?:available|authorized|allowed|permitted|support(?:s|ed)|usable|for use|to be used|works?).{0,40}\b(?:coding (?:agents?|tools?)|claude code)\b|仅(?:限|供|支持|可).{0,20}(?:编程工具|coding)/i,
      'apiKey',
      (words) => (/kimi/i.test(words) ? KIMI : PLAN),
    ],
    [
      /requires? --\w/,
      'baseUrl',
      (words) => `启动模型程序时要加上 ${words.match(/--\w[\w-]+/g)!.join(' 和 ')}，模型才能用工具`,
    ],
    [/invalid url$|url scheme/i, 'baseUrl', `接口${ADDRESS_FORM}`],
    [/unexpected endpoint/i, 'baseUrl', NO_API],
    [/wrong version number/i, 'baseUrl', '对方不用 https：把接口地址或网络代理改成 http:// 开头再试'],
    [/\bcertificate/i, 'baseUrl', '对方的证书不能信任：检查接口地址、网络代理和电脑的时间'],
    [
      /more system memory|cudamalloc failed|insufficient system resources/i,
      'model',
      '电脑的内存装不下这个模型，换一个小一些的',
    ],
    [
      /(?:\bnot?\b|n't\b|\bun)(?:.{0,40} )?support\w*.{0,20}(?:\btools?\b|function.?call)|不支持.{0,6}(?:工具|函数)/i,
      'model',
      '这个模型不会用工具，做不了任务，换一个模型再试',
    ],
    [
      /(?:country|countries|region|territory|location).{0,30}not (?:supported|available)|not (?:supported|available) in your (?:country|region)|unsupported_country|request not allowed/i,
      'baseUrl',
      BARRED,
    ],
    [
      /not activated the model|model_?not_?open|model access denied|activation page|not support.{0,20}\b(?:coding|token) plan|plan (?:does )?not support|no endpoints found matching|(?:未|没有)(?:开放|开通)|无权(?:访问|使用)/i,
      'model',
      '你的账户还用不了这个模型：到供应商的控制台开通它，或者换一个',
    ],
    [NO_MODEL, 'model', UNKNOWN_MODEL],
    [
      /content exists risk|high risk|inspection|inappropriate|(?<!case.)sensitive|safety system|moderation|\bflagged\b|content.?(?:filter|management|policy)|usage polic|敏感|违规|不合适|不安全/i,
      undefined,
      UNFIT,
    ],
    [
      /套餐.{0,6}(?:到期|过期|失效)|subscription.{0,20}expired|valid.{0,20}subscription/i,
      'apiKey',
      '这个账户的套餐到期了，或者还没开通，续订后就能用',
    ],
    [
      /^(?=.*(?:limit|quota|exceed|上限|限额|额度|次数)).*(?:(?:per|by).?day|\b[rt]pd\b|\bdaily\b|today's|每天|每日|今[天日]|当[天日])/is,
      'model',
      '今天的次数用完了，晚些再来，或者换一个模型',
    ],
  ];

/**
 * Asks for this one reason alone, so it can be true where an earlier row decides the advice.
 */
export const saysNoModel = (body: string): boolean => NO_MODEL.test(allSaid(body));

/** What neither waiting nor another form of the request mends; null: it may be anything else. */
export function adviceForGood({ status, body }: { status: number | null; body: string }): Advice | null {
  // A page may contain any words at all, so only its status is looked at.
  if (isWebPage(body)) return adviceOnAddress(status, true);
  const words = allSaid(body);
  // Without a fitting row all are undefined. The check has to be on the way, since the row on
  // refused content has no field either.
  const [, field, way] = REASONS.find(([says]) => says.test(words)) ?? [];
  if (way) return { field, text: typeof way === 'string' ? way : way(words) };
  // A status of null becomes 0 here and so counts as below 500.
  const speaksOfMoney = NO_MONEY.test(words) || (Number(status) < 500 && ABOUT_MONEY.test(words));
  // 402 means that payment is required, so it needs no words and no limit of speed overrules it.
  // Elsewhere "quota" beside "per minute" is taken for a passing limit and goes on to the next
  // step.
  if (status === 402 || (speaksOfMoney && !TOO_FAST.test(words))) {
    const isPlan = USED_UP.test(words);
    return {
      field: 'apiKey',
      text: isPlan ? '这个套餐的额度用完了，等它重置后再来' : '这个账户没有余额或额度了，充值后就能用',
    };
  }
  // Whoever speaks of a model is probably a model service, so a 404 with such words does not put
  // the blame on the address.
  return /model[^a-z]/i.test(words) ? null : adviceOnAddress(status, false);
}

/** Where the words tell nothing, the status may. */
function adviceOnAddress(status: number | null, isPage: boolean): Advice | null {
  const code = Number(status);
  const about = (text: string): Advice => ({ field: 'baseUrl', text });
  if (code >= 300 && code < 400) return about('这个地址转到了别处，请填写服务现在的地址');
  // A page with status 200, or with null, which is 0 by now, shows that a website answers there
  // and no interface. 404 and 405 say so without a page.
  if (code === 404 || code === 405 || (isPage && code < 300)) return about(NO_API);
  // A 403 in JSON can have many reasons, so it gives null, as does a page with 502, which may
  // pass.
  return isPage && code === 403 ? about(BARRED) : null;
}

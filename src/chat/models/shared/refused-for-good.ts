import type { ModelEndpointConfig } from '../../../shell/store/shared/records';
import { allSaid } from './model-error';

/** What to do about a refusal, beside the field that it concerns. */
export interface Advice {
  field: keyof ModelEndpointConfig;
  text: string;
}

const ONLY_PROGRAMS =
  /\bonly (?:available|authorized|allowed|permitted|supported|usable|for use|to be used|works?).{0,40}\b(?:coding (?:agents?|tools?)|claude code)\b|仅(?:限|供|支持|可).{0,20}(?:编程工具|coding)/i;
const NO_TOOLS =
  /(?:\bnot?\b|n't\b|\bun)(?:.{0,40} )?support\w*.{0,20}(?:\btools?\b|function.?call)|不支持.{0,6}(?:工具|函数)/i;
const NO_MODEL =
  /model_?not_?(?:found|exist)|\bmodels?\b.{0,100}(?:not found|not exist|n't exist|\b(?:deprecated|retired|decommissioned|discontinued|shut ?down)\b|no longer (?:available|supported))|model (?:is )?(?:disabled|offline)|not_found_error.{0,20}\bmodel:|(?:not found|unknown|invalid|not a valid|no available channel for|no endpoints found for) (?:the )?model\b|not a valid model|no endpoints found for|supported (?:api )?model names|模型.{0,60}(?:不存在|找不到|未找到|已下线|已下架|已停用|无可用渠道)/i;
const NO_MONEY =
  /insufficient.?(?:\w+.)?(?:balance|quota|funds?|credits?)|exceeded your.{0,20}quota|arrear|overdue|good standing|usage limit|欠费|余额不足|充值|资源包|使用上限/i;
/** In a refusal; a busy gateway may speak of its load balancer. */
const ABOUT_MONEY = /balance|quota|billing|余额|额度/i;
const USED_UP = /(?:reset|refresh)\w* (?:at|in|on)\b|next cycle|重置/i;
/** A limit that is free again in a moment. */
const TOO_FAST =
  /rate.?limit|throttl|per.?min|per.?second|\b[rt]pm\b|(?:retry|try again) in|allocated quota|频率|频繁|每分钟|并发/i;

const KIMI = '这个套餐只让指定的编程工具用。请改选「月之暗面 Kimi」，用它开放平台的 Key';
const PLAN = '这个套餐只让指定的编程工具用。请改用这家按量计费的地址和 Key';

export const saysNoModel = (body: string): boolean => NO_MODEL.test(allSaid(body));

/** What neither waiting nor another form of the request mends; null: it may be anything else. */
export function adviceForGood({ status, body }: { status: number | null; body: string }): Advice | null {
  const about = (field: Advice['field'], text: string): Advice => ({ field, text });
  const words = allSaid(body);
  if (ONLY_PROGRAMS.test(words)) return about('apiKey', /kimi/i.test(words) ? KIMI : PLAN);
  if (words.includes('--jinja')) return about('baseUrl', 'llama.cpp 启动时要加上 --jinja，模型才能用工具');
  if (NO_TOOLS.test(words)) return about('model', '这个模型不会用工具，做不了任务，换一个模型再试');
  if (saysNoModel(body)) return about('model', '没有这个模型：名称要和供应商写的一模一样');
  const speaksOfMoney = NO_MONEY.test(words) || (Number(status) < 500 && ABOUT_MONEY.test(words));
  const isBroke = status === 402 || (speaksOfMoney && !TOO_FAST.test(words));
  if (!isBroke) return null;
  return about(
    'apiKey',
    USED_UP.test(words) ? '这个套餐的额度用完了，等它重置后再来' : '这个账户没有余额或额度了，充值后就能用',
  );
}

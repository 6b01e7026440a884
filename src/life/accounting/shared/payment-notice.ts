// For others to call; the application itself doesn't.
import { roundTo } from '../../../base/data/shared/numbers';
import { isRecord } from '../../../base/data/shared/objects';
import { readNumber } from '../../../base/data/shared/quantities';
import { asText } from '../../../base/data/shared/text';

/** A notification as the phone hands it over. */
interface PaymentNotice {
  packageName?: string;
  appName?: string;
  title?: string;
  text?: string;
}

export type PaymentResult =
  | {
      ok: true;
      source: (typeof CHANNEL_SOURCE)[Channel];
      direction: 'income' | 'expense';
      amount: number; // yuan, to the cent
      merchant: string | null;
      rawTitle: string;
      rawText: string;
      normalizedText: string;
    }
  | { ok: false; reason: 'empty-input' | 'unsupported-app' | 'not-payment' | 'no-amount' | 'bad-amount' };

export const CHANNEL_SOURCE = { wx: 'wx-notify', ali: 'ali-notify', unionpay: 'unionpay-notify' } as const;
type Channel = keyof typeof CHANNEL_SOURCE;

export const MAX_AMOUNT = 10_000_000;

const CHANNELS_BY_PACKAGE = new Map<string, Channel>([
  ['com.tencent.mm', 'wx'],
  ['com.eg.android.AlipayGphone', 'ali'],
  ['com.unionpay', 'unionpay'],
  ['com.unionpay.Market', 'unionpay'],
]);

const CHANNELS_BY_APP_NAME = new Map<string, Channel>([
  ['微信', 'wx'],
  ['微信支付', 'wx'],
  ['支付宝', 'ali'],
  ['云闪付', 'unionpay'],
  ['云闪付App', 'unionpay'],
  ['银联', 'unionpay'],
  ['UnionPay', 'unionpay'],
]);

/** What then arrives is no income: the user has sent it, or moves it from one pocket to the other. */
const OWN_MONEY = [
  String.raw`[你您][^，。,\s]*[向给](?![你您])[^，。,.\s的]{1,20}?(?:支付|付款|转账).*`,
  '对方已?',
  '提现[^，。]*',
].join('|');
/** A friend's "收到，明天还你50元" speaks of a message. */
const RECEIVED = '收款(?!方|人(?!民币)|码|账)|收钱|到账(?!对方)|转入|已存入|存入零钱|收到(?![，。,！!～~])';

/** The first that is found decides. */
const DIRECTIONS = [
  // Notices of income often hold words of payment, too. Whom one pays is a 收款方.
  ['income', new RegExp(`退款|退回|[向给][你您](?:支付|付款|转账)|(?<!${OWN_MONEY})(?:${RECEIVED})`)],
  // Not the bare "支付": "微信支付" and "支付宝" stand in notices that are no payment.
  ['expense', /已支付|支付成功|消费(?!满|券)|支出|付款|扣款|花费|刷卡|转账给|已转账|转出/],
  // Who pays is often given one. What is only offered has yet to be taken.
  ['income', /领取了.*红包|红包(?:已领取|(?!.*领))/],
] as const;
/** It hasn't happened, or not yet. */
const NOT_DONE = /失败|未成功|未完成|未支付|未付款|待支付|待付款|待收款|即将|将于|处理中|正在处理|向[你您]发起/;

/** The count before merged notifications, such as "[3条]". */
const MERGED_PREFIX = /^[\s[（(]*\d+\s*条[\]）)]*\s*/;

/** Rather misses a booking than books a wrong one. */
export function parse(notice: PaymentNotice): PaymentResult {
  if (!isRecord(notice)) return { ok: false, reason: 'empty-input' };
  const [rawTitle, rawText] = [asText(notice.title), asText(notice.text)];
  const combined = `${rawTitle} ${rawText}`.trim();
  if (!combined) return { ok: false, reason: 'empty-input' };
  const channel =
    CHANNELS_BY_PACKAGE.get(asText(notice.packageName).trim()) ??
    CHANNELS_BY_APP_NAME.get(asText(notice.appName).trim());
  if (!channel) return { ok: false, reason: 'unsupported-app' };

  const normalizedText = combined.replace(MERGED_PREFIX, '');
  const payment = paymentIn(normalizedText);
  if (!payment) return { ok: false, reason: 'not-payment' };
  const { direction, word } = payment;
  const amount = extractAmount(normalizedText, word);
  if (amount === null) return { ok: false, reason: 'no-amount' };
  if (NOT_DONE.test(normalizedText)) return { ok: false, reason: 'not-payment' };
  if (amount <= 0 || amount > MAX_AMOUNT) return { ok: false, reason: 'bad-amount' };
  const merchant = extractMerchant(normalizedText);
  return { ok: true, source: CHANNEL_SOURCE[channel], direction, amount, merchant, rawTitle, rawText, normalizedText };
}

function paymentIn(text: string): { direction: 'income' | 'expense'; word: RegExpExecArray } | null {
  for (const [direction, words] of DIRECTIONS) {
    const word = words.exec(text);
    if (word) return { direction, word };
  }
  return null;
}

const NUMBER = String.raw`(\d[\d,]*(?:\.\d{1,2})?)`;
/** The first that matches anywhere decides. */
const AMOUNTS = [
  new RegExp(String.raw`[¥￥]\s*${NUMBER}`, 'g'),
  new RegExp(String.raw`(?:人民币|金额)\s*[:：]?\s*${NUMBER}`, 'g'),
  new RegExp(String.raw`(?:${NUMBER}|([零一二两三四五六七八九十百千万]+))\s*元`, 'g'),
];
/** Before or after what was found these make it a part of another number: 三点五元 is not 5, ¥3万 is not 3. */
const NUMERAL_BEFORE = /[点亿兆〇○廿卅壹贰叁肆伍陆柒捌玖拾佰仟萬億兩\d]$/;
const UNIT_AFTER = /^(?:[十百千万亿]|\s*[十百千万亿]+\s*元)/;
/** The amount is the end of another number, as in 12.345元, or other money than yuan: 港币100元, HKD 100元. */
const OTHER_BEFORE = /\.$|(?<!人民)币\s*$|(?<![A-Za-z])(?!CNY|RMB)[A-Z]{3}\s*$/;

/** The sum next to the word of payment: others are what a coupon is worth, or what is left. */
function sumPaid(text: string, { index: start, 0: word }: RegExpExecArray): RegExpExecArray | undefined {
  const end = start + word.length;
  const distance = ({ index, 0: sum }: RegExpExecArray): number =>
    index >= end ? index - end : start - index - sum.length;
  const found = AMOUNTS.map((form) => [...text.matchAll(form)]).find(({ length }) => length > 0);
  return found?.sort((a, b) => distance(a) - distance(b))[0];
}

function extractAmount(text: string, word: RegExpExecArray): number | null {
  const match = sumPaid(text, word);
  const found = match?.[1] ?? match?.[2];
  if (!match || !found) return null;
  // A shop's name may follow the amount: ¥25.00 百果园, 5元 千层饼.
  if (!match[0].endsWith('元') && UNIT_AFTER.test(text.slice(match.index + match[0].length))) return null;
  const before = text.slice(0, match.index);
  if (/^\d/.test(match[0]) && OTHER_BEFORE.test(before)) return null;
  if (/\d/.test(found)) return toCents(found);
  return NUMERAL_BEFORE.test(before) ? null : cnAmountToNumber(found);
}

function toCents(text: string): number | null {
  const number = readNumber(text.replaceAll(',', ''));
  return number === null ? null : roundTo(number, 2);
}

const MAX_NUMERALS = 14;
const DIGITS = '零一二三四五六七八九';
const UNITS = new Map([
  ['十', 10],
  ['百', 100],
  ['千', 1000],
]);

/** A whole number above 0 in Chinese numerals, as notices are read aloud: "三百零五" is 305. */
export function cnAmountToNumber(text: string): number | null {
  if (typeof text !== 'string' || !text || text.length > MAX_NUMERALS) return null;
  let total = 0;
  let section = 0;
  let digit: number | null = null;
  for (const character of text.replaceAll('两', '二')) {
    const unit = UNITS.get(character);
    const value = DIGITS.indexOf(character);
    if (value > 0) {
      digit = value;
    } else if (unit) {
      section += (digit ?? 1) * unit;
      digit = null;
    } else if (character === '万') {
      total += (section + (digit ?? 0)) * 10_000;
      section = 0;
      digit = null;
    } else if (value < 0) {
      return null;
    }
  }
  const result = total + section + (digit ?? 0);
  return result > 0 && result <= 99_999_999 ? result : null;
}

const NAME = String.raw`[^，。,.\s的]`;
const MERCHANTS = [
  new RegExp(`向(${NAME}{2,20}?)(?:支付|付款|转账)`),
  new RegExp(`给(${NAME}{2,20}?)(?:付款|支付)`),
  new RegExp(`在(${NAME}{1,20}?)(?:消费|付款)`),
];

function extractMerchant(text: string): string | null {
  return MERCHANTS.map((pattern) => pattern.exec(text)?.[1]).find(Boolean) ?? null;
}

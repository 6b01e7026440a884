/*
 * Runs short Chinese notices through `parse` and compares each outcome as one short string.
 * `wechat` fixes the package name, so the channel check passes and only the wording is under test,
 * while `outcome` folds success and refusal into one form. The later tests vary the application,
 * the count before merged notices and the shape of the input instead.
 */
import { expect, test } from 'vitest';
import { type PaymentResult, parse } from './payment-notice';

/**
 * The title goes in front of the text, so the rows also show that the 支付 in "微信支付" isn't taken for
 * a payment.
 */
const wechat = (text: string, title = '微信支付') => parse({ packageName: 'com.tencent.mm', title, text });
/**
 * The merchant is added only if one was found, so "expense 18" also asserts that none was read: 的
 * can't be part of a name, which rules out 老张面馆的店.
 */
const outcome = (result: PaymentResult) =>
  result.ok ? `${result.direction} ${result.amount}${result.merchant ? ` ${result.merchant}` : ''}` : result.reason;

// The form of an amount counts before its distance: in "支付成功 5元，¥8.00 已优惠" the ¥ form wins,
// although 5元 is nearer. Within one form the nearest to the payment word wins: ¥25.00 directly
// follows 支付成功, while ¥5.00 is one comma away. The reasons depend on the order of checks, too:
// "扣款失败，余额不足" lacks an amount before its failure is looked at. 一千万元 is exactly `MAX_AMOUNT` and
// still passes.
test.each([
  ['已支付¥1,280.5', 'expense 1280.5'],
  ['收款到账25.00元', 'income 25'],
  ['退款¥12.00已退回零钱', 'income 12'],
  ['你向老张面馆的店付款18元', 'expense 18'],
  ['向老张面馆付款18元', 'expense 18 老张面馆'],
  ['在杂货铺消费人民币：30.00，余额100.00元', 'expense 30 杂货铺'],
  ['支付成功 5元，¥8.00 已优惠', 'expense 8'],
  ['支付成功¥25.00 百果园', 'expense 25'],
  ['付款5元千层饼店', 'expense 5'],
  ['支付宝到账三百零五元', 'income 305'],
  ['到账两百元', 'income 200'],
  ['到账十五元', 'income 15'],
  ['到账一万零五元', 'income 10005'],
  ['到账一千万元', 'income 10000000'],
  ['消费25.00元，获得五元优惠券', 'expense 25'],
  ['获得五元优惠券，消费25.00元，余额100元', 'expense 25'],
  ['优惠¥5.00，支付成功¥25.00', 'expense 25'],
  ['25.00元已支付，下次再减五元', 'expense 25'],
  ['到账三点五元', 'no-amount'],
  ['消费12.345元', 'no-amount'],
  ['消费港币100.00元', 'no-amount'],
  ['消费HKD 100.00元', 'no-amount'],
  ['消费港币100.00元，折合人民币92.10元', 'expense 92.1'],
  ['消费CNY 25.00元', 'expense 25'],
  ['到账三亿五元', 'no-amount'],
  ['到账贰佰五元', 'no-amount'],
  ['到账3万元', 'no-amount'],
  ['到账人民币3万元', 'no-amount'],
  ['到账人民币3 万元', 'no-amount'],
  ['到账零元', 'no-amount'],
  ['扣款失败，余额不足', 'no-amount'],
  ['到账0.00元', 'bad-amount'],
  ['已支付¥12,000,000.00', 'bad-amount'],
  ['零钱提现100元处理中', 'not-payment'],
  ['已支付¥25.00，获得2元红包', 'expense 25'],
  ['付款金额¥25.00 收款方 美团', 'expense 25'],
  ['个人收款码到账￥8.88', 'income 8.88'],
  ['你领取了小满的红包0.98元', 'income 0.98'],
  ['付款¥20.00未成功', 'not-payment'],
  ['会员将于3月12日自动扣款15元', 'not-payment'],
  ['小王通过扫码向你付款20.00元', 'income 20'],
  ['对方通过扫码付款，已到账20元', 'income 20'],
  ['你向美团支付的25元已退款', 'income 25 美团'],
  ['你已向李四付款20元，对方已收款', 'expense 20 李四'],
  ['您向李四转账500元，预计2小时内到账', 'not-payment'],
  ['零钱提现到账提醒 提现金额¥500.00', 'not-payment'],
  ['收款到账25元，可提现到银行卡', 'income 25'],
  ['张三向你发起收款50元', 'not-payment'],
  ['收到，明天还你50元', 'not-payment'],
  ['收到一笔转账¥50.00，备注：饭钱', 'income 50'],
  ['送你8.8元红包，点击领取', 'not-payment'],
  ['红包已领取8.8元', 'income 8.8'],
  ['周末消费满30元减5元', 'not-payment'],
  ['商家正在处理退款25元', 'not-payment'],
  ['你有一笔12.50元的支出，点击领取2个积分', 'expense 12.5'],
  ['转账成功，500元已到账对方银行卡', 'not-payment'],
])('%s: %s', (text, expected) => {
  expect(outcome(wechat(text))).toBe(expected);
});

// The text would read as an expense of 50 yuan, so a refusal can only come from the channel.
test('the application decides the channel, never the text', () => {
  const text = '您尾号1234的卡消费50.00元';
  expect(outcome(parse({ packageName: 'com.android.mms', appName: '信息', text }))).toBe('unsupported-app');
  // An unknown package falls back to the application's name.
  expect(parse({ packageName: 'com.other', appName: '微信', text })).toMatchObject({ source: 'wx-notify' });
  expect(parse({ packageName: ' com.unionpay ', text })).toMatchObject({ source: 'unionpay-notify' });
  // The channels are maps, which have no inherited keys; a lookup in a plain object would find its
  // `constructor`.
  expect(outcome(parse({ packageName: 'constructor', appName: 'constructor', text }))).toBe('unsupported-app');
});

// The count is cut from `normalizedText` only; `rawTitle` keeps it.
test.each(['[3条]', '（2条） '])('merged notices beginning with %s read like one', (prefix) => {
  expect(wechat('已支付¥5.00', `${prefix}微信支付`)).toMatchObject({
    amount: 5,
    normalizedText: '微信支付 已支付¥5.00',
  });
});

// Emptiness is checked before the channel, so the supported package in the last row doesn't
// matter. A title that is a number counts as no text.
test.each([[null], [{}], [{ packageName: 'com.tencent.mm', title: 5 }]])('%j is empty input', (notice) => {
  expect(outcome(parse(notice as never))).toBe('empty-input');
});

/*
 * Checks the bill parser against three sample exports, one of WeChat and two of Alipay. Further
 * cases are derived from the samples by re-encoding them or replacing a piece of text, so a change
 * to a sample can make a replace miss its target and the test lose its point. parsed unwraps a
 * successful result; refusals are compared whole, with their reason.
 */
import { expect, test } from 'vitest';
import { type BillResult, parseBillCsv, parseBillFile } from './bill-file';

/**
 * The three payments fill four lines: the first has a quoted comma, doubled quotes and a line
 * break inside a cell. The tabs after the order numbers must be trimmed.
 */
const WECHAT = `微信支付账单明细,,,,,,,,
微信昵称：[小满],,,,,,,,
起始时间：[2026-03-01 00:00:00] 终止时间：[2026-03-31 23:59:59],,,,,,,,
共3笔记录,,,,,,,,
收入：1笔 5.00元,,,,,,,,
支出：1笔 1234.50元,,,,,,,,
中性交易：1笔 20.00元,,,,,,,,
----------------------微信支付账单明细列表--------------------,,,,,,,,
交易时间,交易类型,交易对方,商品,收/支,金额(元),支付方式,当前状态,交易单号,商户单号,备注
2026-03-09 12:30:01,商户消费,"杂货,铺","""大""瓶酱油
两瓶",支出,"¥1,234.50",零钱,支付成功,"1000039801\t","M1\t","/"
2026-03-08 09:00:00,转账,阿明,/,收入,¥5.00,零钱,已存入零钱,1000039802,,"/"
2026-03-07 09:00:00,零钱提现,银行,/,/,¥20.00,银行,提现已到账,1000039803,,"/"

`;
/**
 * The quote in 27"显示器 stands inside an unquoted cell; read as an opening quote it would draw the
 * next payment into the same cell.
 */
const ALIPAY_APP = `------------------------------------------------------------------------------------
导出信息：
姓名：小满
支付宝账户：xm@example.com
起始时间：[2026-03-01 00:00:00]    终止时间：[2026-03-31 23:59:59]
共2笔记录

特别提示：本明细仅供个人对账使用。
------------------------支付宝（中国）网络技术有限公司  电子客户回单------------------------
交易时间,交易分类,交易对方,对方账号,商品说明,收/支,金额,收/付款方式,交易状态,交易订单号,商家订单号,备注,
2026-03-09 20:01:10,数码电器,显示器店,s***@example.com,27"显示器,支出,899.00,花呗,交易成功,2026030922001\t,T1\t,,
2026-03-08 20:01:10,退款,书店,b***@example.com,退款-小说,不计收支,32.00,,退款成功,2026030822002\t,T2\t,,
`;
/**
 * 付款时间 is blank here, so the time has to come from 交易创建时间. The count below the table has no date
 * and must give no row.
 */
const ALIPAY_WEB = `支付宝交易记录明细查询
账号:[xm@example.com]
起始日期:[2026-03-01 00:00:00]    终止日期:[2026-04-01 00:00:00]
---------------------------------交易记录明细列表------------------------------------
交易号                  ,商家订单号               ,交易创建时间              ,付款时间                ,最近修改时间              ,交易来源地     ,类型              ,交易对方            ,商品名称                ,金额（元）,收/支     ,交易状态    ,服务费（元）   ,成功退款（元）  ,备注                  ,资金状态     ,
2026030922003\t ,T3\t                 ,2026-03-09 08:00:00 ,                    ,2026-03-09 08:00:02 ,其他（包括阿里巴巴和外部商家）,即时到账交易          ,早餐店             ,豆浆                  ,6.00   ,支出      ,交易关闭    ,0.00     ,6.00     ,                    ,已支出       ,
------------------------------------------------------------------------------------
共1笔记录
`;

/** Node reads GBK but doesn't write it. */
function toGbk(text: string): Uint8Array {
  // ¥ has no two-byte code for the loop below to find, so its four GB18030 bytes are entered by
  // hand.
  const codes = new Map([['¥', [0x81, 0x30, 0x84, 0x36]]]);
  const decoder = new TextDecoder('gbk');
  // Inverts the decoder by filing pairs of bytes under the text they decode to.
  for (let first = 0x81; first < 0xff; first++)
    for (let second = 0x40; second < 0xff; second++)
      codes.set(decoder.decode(Uint8Array.of(first, second)), [first, second]);
  // A character without an entry is taken for ASCII and written as one byte.
  return Uint8Array.from([...text].flatMap((character) => codes.get(character) ?? [character.charCodeAt(0)]));
}

function parsed(result: BillResult): Extract<BillResult, { ok: true }> {
  if (!result.ok) throw new Error(result.reason);
  return result;
}

test('a WeChat bill gives every payment, quoted or neutral', () => {
  const { channel, meta, rows } = parsed(parseBillCsv(WECHAT));
  expect(channel).toBe('wx-bill');
  expect(meta).toEqual({
    nickname: '小满',
    rangeStart: '2026-03-01 00:00:00',
    rangeEnd: '2026-03-31 23:59:59',
    totalRecords: 3,
    incomeCount: 1,
    expenseCount: 1,
    neutralCount: 1,
  });
  // The withdrawal has "/" as its direction; anything but 收入 and 支出 reads as neutral.
  expect(rows.map((row) => row.direction)).toEqual(['expense', 'income', 'neutral']);
  expect(rows[0]).toMatchObject({
    time: '2026-03-09 12:30:01',
    date: '2026-03-09',
    amount: 1234.5,
    counterparty: '杂货,铺',
    goods: '"大"瓶酱油\n两瓶',
    orderNo: '1000039801',
    merchantOrderNo: 'M1',
    payMethod: '零钱',
    status: '支付成功',
    refunded: null,
  });
});

test("the export of Alipay's app keeps a refund, and a lone quote swallows no payment", () => {
  const { channel, meta, rows } = parsed(parseBillCsv(ALIPAY_APP));
  expect([channel, meta.account, meta.rangeEnd]).toEqual(['ali-bill', 'xm@example.com', '2026-03-31 23:59:59']);
  expect(rows).toMatchObject([
    { direction: 'expense', amount: 899, goods: '27"显示器', payMethod: '花呗', orderNo: '2026030922001' },
    { direction: 'neutral', amount: 32, status: '退款成功', counterparty: '书店' },
  ]);
});

test("the export of Alipay's web page is read through its padding", () => {
  const { meta, rows } = parsed(parseBillCsv(ALIPAY_WEB));
  expect(meta).toMatchObject({ account: 'xm@example.com', rangeStart: '2026-03-01 00:00:00' });
  const row = { time: '2026-03-09 08:00:00', orderNo: '2026030922003', amount: 6, refunded: 6, fundStatus: '已支出' };
  expect(rows).toMatchObject([row]);
  // The new title is another mark of the same layout, so the rows must not differ.
  const statement = ALIPAY_WEB.replace('支付宝交易记录明细查询', '支付宝交易流水明细清单');
  expect(parsed(parseBillCsv(statement)).rows).toEqual(rows);
});

test.each([
  ['GBK', toGbk(WECHAT)],
  ['UTF-8', new TextEncoder().encode(WECHAT)],
  [
    'UTF-8 with a byte-order mark and Windows line ends',
    new TextEncoder().encode(`\uFEFF${WECHAT.replaceAll('\n', '\r\n')}`),
  ],
])('%s bytes read as the same bill', (_, bytes) => {
  // The raw cells are compared too, so the Windows line end inside the quoted cell must come out
  // as a plain one.
  expect(parseBillFile(bytes)).toEqual(parseBillCsv(WECHAT));
});

test('columns are found by name, whatever their order and number', () => {
  // Has the four required columns (time, amount, direction, order number) but no 交易对方, which
  // therefore reads as "".
  const text = `微信支付账单明细
新列,交易单号,收/支,金额(元),商品,当前状态,交易时间
x,9,支出,¥8,茶,已全额退款,2026-03-09 10:00`;
  expect(parsed(parseBillCsv(text)).rows).toMatchObject([
    { date: '2026-03-09', amount: 8, orderNo: '9', goods: '茶', status: '已全额退款', counterparty: '' },
  ]);
});

// 600 spaces push the title out of the part searched for marks; 60 line breaks push the header
// past the rows searched for it. 金额（元） with full-width brackets is an Alipay column, which doesn't
// count once the marks say WeChat.
test.each([
  ['empty-input', ' \n'],
  ['unknown-format', '日期,金额\n2026-03-09,5'],
  ['unknown-format', ' '.repeat(600) + WECHAT],
  ['bad-header', WECHAT.replace('金额(元)', '金额（元）')],
  ['bad-header', WECHAT.replace(',,,,,,,,\n', `${'\n'.repeat(60)}`)],
])('%s', (reason, text) => {
  expect(parseBillCsv(text)).toEqual({ ok: false, reason });
});

test('a bill that was saved again by a spreadsheet keeps its days', () => {
  // Turns 2026-03-09 12:30:01 into 2026/3/9 12:30; the day must come back with its zeros.
  const saved = WECHAT.replace(/2026-03-0(\d) (\d\d:\d\d):\d\d/g, '2026/3/$1 $2');
  expect(parsed(parseBillCsv(saved)).rows.map(({ date }) => date)).toEqual(['2026-03-09', '2026-03-08', '2026-03-07']);
});

// For others to call; the application itself doesn't.
import { parseCsvRows } from '../../../base/data/shared/csv';
import { isDay } from '../../../base/data/shared/dates';
import { roundTo } from '../../../base/data/shared/numbers';
import { readNumber } from '../../../base/data/shared/quantities';

/** One line of a bill, nothing judged: refunds, failed and zero payments come too. Missing texts are "". */
interface BillRow {
  time: string; // as in the file
  date: string; // "YYYY-MM-DD"
  direction: 'income' | 'expense' | 'neutral';
  amount: number | null; // yuan, to the cent; null: unreadable
  counterparty: string;
  goods: string;
  remark: string;
  status: string;
  orderNo: string;
  merchantOrderNo: string;
  payMethod: string;
  fundStatus: string;
  refunded: number | null; // yuan
  raw: string[]; // every cell, untrimmed
}

type MetaText = 'nickname' | 'account' | 'rangeStart' | 'rangeEnd';
type MetaCount = 'totalRecords' | 'incomeCount' | 'expenseCount' | 'neutralCount';
/** What the text above the table tells; a field that isn't found is absent. */
type BillMeta = { [name in MetaText]?: string } & { [name in MetaCount]?: number };

export type BillResult =
  | { ok: true; channel: 'wx-bill' | 'ali-bill'; meta: BillMeta; rows: BillRow[] }
  | { ok: false; reason: 'empty-input' | 'unknown-format' | 'bad-header' };

type TextColumn =
  'counterparty' | 'goods' | 'remark' | 'status' | 'orderNo' | 'merchantOrderNo' | 'payMethod' | 'fundStatus';

/** A bill as one payment app writes it. Its columns stand in any order. */
interface BillLayout {
  channel: 'wx-bill' | 'ali-bill';
  /** All texts of one of these groups stand near the top of the file. */
  marks: readonly (readonly string[])[];
  /** The first one that isn't empty counts. */
  time: readonly string[];
  amount: string;
  refunded?: string;
  columns: { readonly [field in TextColumn]?: string };
  texts: { readonly [name in MetaText]?: RegExp };
  counts?: { readonly [name in MetaCount]?: RegExp };
}

const DIRECTION = '收/支';
const HEAD_LENGTH = 600;
const MAX_HEADER_ROW = 60;

const ALIPAY_TEXTS = {
  account: /(?:支付宝账[号户]|^账号)[：:]\s*\[?([^\],\s]+)/m,
  rangeStart: /起始(?:日期|时间)[：:]\s*\[(.*?)\]/,
  rangeEnd: /终止(?:日期|时间)[：:]\s*\[(.*?)\]/,
};

const LAYOUTS: readonly BillLayout[] = [
  {
    channel: 'wx-bill',
    marks: [['微信支付账单明细']],
    time: ['交易时间'],
    amount: '金额(元)',
    columns: {
      counterparty: '交易对方',
      goods: '商品',
      remark: '备注',
      status: '当前状态',
      orderNo: '交易单号',
      merchantOrderNo: '商户单号',
      payMethod: '支付方式',
    },
    texts: {
      nickname: /微信昵称：\[(.*?)\]/,
      rangeStart: /起始时间：\[(.*?)\]/,
      rangeEnd: /终止时间：\[(.*?)\]/,
    },
    counts: {
      totalRecords: /共[^\S\n]*(\d+)[^\S\n]*笔记录/,
      incomeCount: /收入：[^\S\n]*(\d+)[^\S\n]*笔/,
      expenseCount: /支出：[^\S\n]*(\d+)[^\S\n]*笔/,
      neutralCount: /中性交易：[^\S\n]*(\d+)[^\S\n]*笔/,
    },
  },
  {
    // The statement, and the export of the web page.
    channel: 'ali-bill',
    marks: [['支付宝交易流水明细清单'], ['支付宝账号', '交易记录明细列表'], ['支付宝交易记录明细查询']],
    time: ['付款时间', '交易创建时间'],
    amount: '金额（元）',
    refunded: '成功退款（元）',
    columns: {
      counterparty: '交易对方',
      goods: '商品名称',
      remark: '备注',
      status: '交易状态',
      orderNo: '交易号',
      merchantOrderNo: '商家订单号',
      fundStatus: '资金状态',
    },
    texts: ALIPAY_TEXTS,
  },
  {
    // The export of the phone's app.
    channel: 'ali-bill',
    marks: [['导出信息', '支付宝账户']],
    time: ['交易时间'],
    amount: '金额',
    columns: {
      counterparty: '交易对方',
      goods: '商品说明',
      remark: '备注',
      status: '交易状态',
      orderNo: '交易订单号',
      merchantOrderNo: '商家订单号',
      payMethod: '收/付款方式',
    },
    texts: ALIPAY_TEXTS,
  },
];

export function parseBillFile(bytes: Uint8Array | string): BillResult {
  return parseBillCsv(decodeBillFile(bytes));
}

/** The apps write GBK; a file that was opened and saved again is mostly UTF-8. */
export function decodeBillFile(bytes: Uint8Array | string): string {
  if (typeof bytes === 'string') return bytes;
  if (!bytes?.length) return '';
  const hasMark = bytes[0] === 0xef && bytes[1] === 0xbb && bytes[2] === 0xbf;
  try {
    return new TextDecoder('utf-8', { fatal: !hasMark }).decode(bytes);
  } catch {
    return gbkDecoder().decode(bytes);
  }
}

/** GBK with the four-byte characters, the bills' "¥" among them, which Node's "gbk" doesn't know. */
function gbkDecoder(): TextDecoder {
  try {
    return new TextDecoder('gb18030');
  } catch {
    return new TextDecoder();
  }
}

export function parseBillCsv(text: string): BillResult {
  if (typeof text !== 'string' || !text.trim()) return { ok: false, reason: 'empty-input' };
  const head = text.slice(0, HEAD_LENGTH);
  const layouts = LAYOUTS.filter(({ marks }) => marks.some((group) => group.every((mark) => head.includes(mark))));
  if (layouts.length === 0) return { ok: false, reason: 'unknown-format' };
  const lines = parseCsvRows(text);
  for (const [index, names] of lines.slice(0, MAX_HEADER_ROW).entries()) {
    const columns = columnIndex(names);
    const layout = layouts.find((candidate) => requiredColumns(candidate).every((name) => columns.has(name)));
    if (!layout) continue;
    const rows = lines.slice(index + 1).flatMap((cells) => readRow(cells, columns, layout) ?? []);
    return { ok: true, channel: layout.channel, meta: readMeta(text, layout), rows };
  }
  return { ok: false, reason: 'bad-header' };
}

/** Of a repeated name the first column counts. */
function columnIndex(names: readonly string[]): Map<string, number> {
  const columns = new Map<string, number>();
  names.forEach((name, index) => {
    if (!columns.has(name.trim())) columns.set(name.trim(), index);
  });
  return columns;
}

function requiredColumns({ time, amount, columns }: BillLayout): string[] {
  return [time.at(-1)!, amount, DIRECTION, columns.orderNo!];
}

/** Null for lines that are no payment: empty ones, sums under the table. */
function readRow(raw: string[], columns: ReadonlyMap<string, number>, layout: BillLayout): BillRow | null {
  const cell = (name: string | undefined): string => raw[columns.get(name ?? '') ?? -1]?.trim() ?? '';
  const time = layout.time.map(cell).find(Boolean) ?? '';
  const date = dayOf(time);
  if (!date) return null;
  const text = (field: TextColumn): string => cell(layout.columns[field]);
  return {
    time,
    date,
    direction: directionOf(cell(DIRECTION)),
    amount: readCents(cell(layout.amount)),
    counterparty: text('counterparty'),
    goods: text('goods'),
    remark: text('remark'),
    status: text('status'),
    orderNo: text('orderNo'),
    merchantOrderNo: text('merchantOrderNo'),
    payMethod: text('payMethod'),
    fundStatus: text('fundStatus'),
    refunded: readCents(cell(layout.refunded)),
    raw,
  };
}

/** A table that was opened and saved again has "2026/3/1 12:00". */
function dayOf(time: string): string | null {
  const [, year, month = '', day = ''] = /^(\d{4})[-/.年](\d{1,2})[-/.月](\d{1,2})(?!\d)/.exec(time) ?? [];
  const date = `${year}-${month.padStart(2, '0')}-${day.padStart(2, '0')}`;
  return isDay(date) ? date : null;
}

function directionOf(text: string): BillRow['direction'] {
  return text === '收入' ? 'income' : text === '支出' ? 'expense' : 'neutral';
}

function readCents(text: string): number | null {
  const number = readNumber(text.replace(/^[¥￥\s]+/, '').replaceAll(',', ''));
  return number === null ? null : roundTo(number, 2);
}

function readMeta(text: string, { texts, counts = {} }: BillLayout): BillMeta {
  const find = (patterns: Readonly<Record<string, RegExp>>): [string, string][] =>
    Object.entries(patterns).flatMap(([name, pattern]) => {
      const value = pattern.exec(text)?.[1];
      return value === undefined ? [] : [[name, value]];
    });
  const numbers = find(counts).map(([name, value]) => [name, Number(value)]);
  return Object.fromEntries([...find(texts), ...numbers]);
}

/*
 * Holds, for each field that reads what is typed, samples with the expected result, and beside
 * them the names of fields that take any text. A scan of the pages' sources gives the names of the
 * fields drawn there, built by the same rule as the names in the tables, so the two can be
 * compared and a field without an entry stands out.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

/** What people type, and what stands in the field once they have left it. null: their text, with a word on what to write. */
type Readings = Readonly<Record<string, string | null>>;

/**
 * The first group is understood, the second is not: a range, a sum or a doubtful comma mustn't
 * become a number. 3万5 is 3.5 times 10,000, so 35000. An empty field is valid and stays empty.
 */
const MONEY: Readings = {
  ...{ '12块5': '12.5', '3万5': '35000', '3块8毛': '3.8', 三千: '3000', '￥1，200.50': '1200.5', '': '' },
  ...{ '30-40': null, '12+5': null, '3,5': null, '-': null },
};
/**
 * In kilograms. A 斤 is half of one, so 120斤 gives 60. 1e2 is refused, though JavaScript's Number
 * would read it as 100.
 */
const WEIGHT: Readings = { '70kg': '70', '120斤': '60', 七十: '70', '7000': null, '1e2': null, '-': null };
const KG: Readings = { '42.5公斤': '42.5', '85斤': '42.5', '30-40': null };
/**
 * In centimetres: 1.75 is taken as metres and gives 175, while a bare 2 is refused.
 */
const HEIGHT: Readings = { '1米7': '170', '1.75': '175', 一米七五: '175', '2': null, '70kg': null };
/**
 * Three 尺 make a metre, so 2尺3 is 2.3 × 100 / 3 = 76.67 centimetres, rounded to 76.7.
 */
const WAIST: Readings = { '78cm': '78', '2尺3': '76.7', '3,5': null };
const SHARE: Readings = { '22.5%': '22.5', 百分之二十: '20', '20-25': null };
const ENERGY: Readings = { '1800大卡': '1800', 一千八: '1800', '1,5': null };
/**
 * Holds only while the clock stands on 25 January 2027: yesterday is the 24th, and the end of the
 * month, added for some fields below, is the 31st. A day that doesn't exist, such as 30 February,
 * is refused and not carried over into March.
 */
const DATE: Readings = {
  ...{
    '2027/1/5': '2027-01-05',
    '2027.1.15': '2027-01-15',
    '2027/1/20': '2027-01-20',
    '２０２７年１月５日': '2027-01-05',
  },
  ...{ 昨天: '2027-01-24', '': '', '2月30日': null, '2027-1': null, '9': null },
};
/**
 * A bare hour is taken as it stands, so 8 is 08:00; words for the time of day move it into the
 * afternoon or evening. A quarter past eight in the evening is 20:15.
 */
const TIME: Readings = {
  ...{ '8': '08:00', 下午3点半: '15:30', '１５：３０': '15:30', 晚上八点一刻: '20:15', '': '' },
  ...{ '25': null, '3点5': null, '9-10点': null },
};
const WORDS: Readings = { '张三、李四': '张三、李四' };

/** By their ids; fields without one by their name, their label, or the file that draws them. */
export const READ_FIELDS: Readonly<Record<string, Readings>> = {
  ...Object.fromEntries(['txn-amount', 'edit-txn-amount', 'budget-input'].map((id) => [id, MONEY])),
  ...Object.fromEntries(['bs-weight', 'bs-edit-weight', 'ls-input-weight'].map((id) => [id, WEIGHT])),
  ...Object.fromEntries(
    ['bs-muscle', 'bs-edit-muscle', 'bs-goal-start-weight', 'bs-goal-target-weight'].map((id) => [id, KG]),
  ),
  ...Object.fromEntries(['bs-height', 'bs-edit-height', 'ls-input-height'].map((id) => [id, HEIGHT])),
  ...Object.fromEntries(['bs-waist', 'bs-edit-waist'].map((id) => [id, WAIST])),
  ...Object.fromEntries(['bs-body-fat', 'bs-edit-body-fat', 'bs-goal-target-fat'].map((id) => [id, SHARE])),
  'bs-goal-daily-kcal': ENERGY,
  'goal-total': { '3万': '3', '30000字': '3', 十二: '12', '3,5': null },
  'goal-edit-total': { '3万': '3', '30000字': '3', 十二: '12', '3,5': null },
  'task-repeat-interval': { 两: '2', '1.5': null, '2w': null },
  'agent-max-turns': { 一百: '100', '1,00': null, '1000': null },
  'agent-timeout': { '30分钟': '1800', '1小时': '3600', 半小时: '1800', '1,000': '1000', '2小时': null },
  'mcp-server-timeout': { '60秒': '60000', '1分半': '90000', '1-2分钟': null },
  'settings-birthday-month': { 十二: '12', '3月份': '3', '13': null },
  'settings-birthday-day': { 三十一日: '31', '8号': '8', '32': null },
  'settings-birth-year': { '1998年': '1998', '98': null, '2099': null },
  日: { 十五: '15', '32': null },
  间隔: { 半小时: '30', '1.5': null, '1e3': null },
  ...Object.fromEntries(
    [
      ...['txn-date', 'edit-txn-date', 'filter-date-start', 'filter-date-end', 'bs-date', 'bs-edit-date', 'diary-date'],
      ...['search-date-start', 'search-date-end', 'cron-date'],
    ].map((id) => [id, DATE]),
  ),
  ...Object.fromEntries(
    ['task-due-date', 'goal-deadline', 'goal-edit-deadline', 'date'].map((id) => [id, { ...DATE, 月底: '2027-01-31' }]),
  ),
  ...Object.fromEntries(
    [
      ...['task-due-time', 'task-quick-start', 'task-quick-end', 'settings-pet-dnd-start', 'settings-pet-dnd-end'],
      ...['cron-time', 'time'],
    ].map((id) => [id, TIME]),
  ),
  ...Object.fromEntries(
    ['security-rule-value', 'skill-edit-tags', 'knowledge-tags', 'memory-fact-tags'].map((id) => [id, WORDS]),
  ),
};

/** Names, notes, addresses, keys: any text is right. */
export const TEXT_FIELDS: ReadonlySet<string> = new Set([
  ...`
    mcp-server-name mcp-server-url mcp-server-command mcp-server-args agent/mcp/page/presets.ts 记忆内容
    memory-fact-query cron-name cron-raw cron-title cron-body cron-prompt security-audit-keyword
    security-rule-name security-entry-name security-entry-plaintext security-preview-text 匹配器 备注
    agent/skills/page/install.ts skill-modal-search skill-edit-name skill-edit-description agent-input
    agent-system-prompt persona-template-editor text title ai-input ai-base-url ai-api-key ai-model
    ai-utility-base-url ai-utility-api-key ai-utility-model ai-vision-base-url ai-vision-api-key
    ai-vision-model ai-preset-base-url ai-preset-model ai-preset-api-key proxy-http proxy-https search-api-key
    pet-manual-name-input pet-man-input-address name-input profile-signature search-modal-input
    qweather-api-host qweather-api-key 内容 标题 wm-search txn-note edit-txn-note categories-expense-input
    categories-income-input bs-edit-note task-quick-text reflection-point-input ls-input-learning
    ls-input-identity ls-input-goal knowledge-search knowledge-title knowledge-source-url knowledge-hook
    knowledge-mylink knowledge-points knowledge-raw-text knowledge-text-input knowledge-picker-search
    kq-answer mylink-input media-title media-review diary-search task-text diary-text diary-focus-text 文件夹名称
    sticky-quick-title sticky-quick-content sticky-detail-title sticky-detail-content sticky-quick-input
    goal-title goal-unit goal-edit-title goal-edit-unit settings-search-input settings-user-name
    settings-user-job settings-user-profile settings-avoid-topics prompt-input 其他想法 session-rename 消息
  `
    .trim()
    .split(/\s+/),
  ...['如：卧推 4组×8'],
]);

/**
 * Starts from this file's folder, so the directory in which the tests are started doesn't matter.
 */
const SOURCE = join(import.meta.dirname, '../../src');
/**
 * A placeholder is matched as a whole, since the > of an arrow function in it would otherwise end
 * the tag too early; it may hold one level of inner braces. The second half finds elements of any
 * name that are made editable.
 */
const TAGS = /<(?:input|textarea)\b(?:\$\{(?:[^{}]|\{[^{}]*\})*\}|[^>$])*>|<\w+[^<>]*contenteditable[^<>]*>/g;
/**
 * An input without a `type` isn't excluded, as it is a text field by default.
 */
const NO_TEXT = /type="(?:checkbox|radio|range|file)"|\breadonly\b/;

/** The fields that the pages' sources draw, under the names of these tables. */
export function fieldsInSources(): string[] {
  // The paths are relative to `SOURCE`, with the system's own separator, hence both slashes. The
  // lookbehind leaves out files that end in .test.ts.
  const files = (readdirSync(SOURCE, { recursive: true }) as string[]).filter((file) =>
    /[/\\]page[/\\].*(?:\.html|(?<!\.test)\.ts)$/.test(file),
  );
  return files.flatMap((file) => {
    // Block comments go first, so that a tag mentioned in one doesn't count as a field.
    const source = readFileSync(join(SOURCE, file), 'utf8').replace(/\/\*[\s\S]*?\*\//g, '');
    const tags = source.match(TAGS) ?? [];
    // The first attribute with a fixed value wins, in this order. A value with a $ in it is
    // skipped: id="${id}" names nothing, so the label may serve instead. The space before the name
    // keeps `data-id` from passing for `id`. If none is left, the file's path is the name, with
    // forward slashes on every system, as in agent/mcp/page/presets.ts.
    const nameOf = (tag: string): string =>
      ['id', 'name', 'aria-label', 'placeholder']
        .map((name) => new RegExp(`\\s${name}="([^"$]+)"`).exec(tag)?.[1])
        .find(Boolean) ?? file.replaceAll('\\', '/');
    // A name comes once for each tag that bears it, so the result can hold duplicates.
    return tags.filter((tag) => !NO_TEXT.test(tag)).map(nameOf);
  });
}

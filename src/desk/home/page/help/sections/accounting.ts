/*
 * Holds the help text on bookkeeping. The category table is filled from the preset lists when the
 * module loads, so a changed preset shows up here by itself; figures such as 22 条 or 80% are plain
 * text and have to be changed by hand.
 */
import { PRESET_CATEGORIES } from '../../../../../life/accounting/shared/categories';
import { type HelpSection, shortcuts, table } from '../section';

export const accounting: HelpSection = {
  title: '记账',
  text: `## 记账

钱花到哪儿去了，月底一看就明白。

### 记一笔

在「记一笔」里选支出或收入，填金额、选分类，备注想写就写，按 [[Enter]] 保存。日期默认是今天，也能改成别的日子。

${table(
  ['类型', '预设的分类'],
  [
    ['支出', PRESET_CATEGORIES.expense.join('、')],
    ['收入', PRESET_CATEGORIES.income.join('、')],
  ],
)}

不够用就点页面上方的「管理分类」，加几个自己的。名字不能重复，预设的分类删不掉。

### 查账和改账

- 「流水」按日期排着每一笔，一页 22 条，可以按分类和日期筛选
- 点一笔账就能修改或删除，删掉的先进回收站

### 看明白钱的去向

- **上面三张卡**：这个月的收入、支出和结余
- **收支趋势**：最近六个月的走势
- **支出构成**：这个月花在哪几类上，各占多少，还会和上个月比一比
- **年度账单**：换成一整年来看

### 每月预算

填一个数，进度条就会跟着走：用到 80% 会变成提醒的颜色，用完会变红，超了多少也会写出来。填 0 就是不设预算。

${shortcuts({
  'Ctrl+N': '记一笔',
  'Ctrl+F': '筛选分类',
  Enter: '保存正在填的这一笔',
})}`,
};

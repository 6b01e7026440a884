import { cutText } from '../../../../base/data/shared/text';

const MAX = 4000; // characters

const tooLong = (missing: string): string => `\n…[${missing}，用 evaluate 缩小范围，分几次取]`;

/** What an expression in a page gave, for the model: a long list ends with a whole member, and says how many are missing. */
export function valueText(value: unknown): string {
  if (value === null || value === undefined) return 'null';
  if (typeof value === 'string') return cutText(value, MAX, '\n…[页面文本过长已截断，可用 evaluate 定向取内容]');
  let json: string;
  try {
    json = JSON.stringify(value) ?? String(value);
  } catch {
    json = String(value);
  }
  if (json.length <= MAX) return json;
  const members = Array.isArray(value) ? value.map((member) => JSON.stringify(member) ?? 'null') : [];
  let length = 1;
  const end = members.findIndex((member) => {
    length += member.length + 1;
    return length > MAX;
  });
  if (end <= 0) return cutText(json, MAX, tooLong(`还有 ${json.length - MAX} 个字符没有放进来`));
  return `[${members.slice(0, end).join()}]${tooLong(`共 ${members.length} 项，还有 ${members.length - end} 项没有放进来`)}`;
}

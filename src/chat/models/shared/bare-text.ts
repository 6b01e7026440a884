import { withoutEmphasis } from '../../../shell/ui/shared/emphasis';

const MAX_LINE = 60; // characters
/** "好的，以下是为您生成的周报：", but not the user's own "以下是要买的：". */
const ANNOUNCES = /^(?:好的|好嘞|当然|没问题)[，,！!。].*[:：]$|(?:以下是|下面是|这是|根据).*(?:[你您]|草稿).*[:：]$/;
/** "需要我帮你设置提醒吗？", "希望对你有帮助！", "（以上是便利贴，需要修改吗？）" */
const OFFERS =
  /^[（(]?(?:以上|需要|要不要|希望|如果?需|如果|有什么|还想).*(?:我帮|帮[你您]|帮到[你您]|对[你您].{0,4}(?:帮助|有用)|告诉我|随时(?:找|叫|说|跟)|要.{0,3}(?:修改|调整).*吗)/;

const isShort = (line: string): boolean => line.length <= MAX_LINE;

/** What a model was asked to write, without the line that announces it and the offer behind it. */
export function bareText(reply: string): string {
  const lines = reply.trim().split('\n');
  const says = (line: string | undefined, what: RegExp): boolean => {
    const words = withoutEmphasis(line ?? '').trim();
    return lines.length > 1 && isShort(words) && what.test(words);
  };
  if (says(lines[0], ANNOUNCES)) lines.shift();
  if (says(lines.at(-1), OFFERS)) lines.pop();
  return lines.join('\n').trim();
}

/** "改成45": what is offered now takes the place of what was offered. */
export const correctsCard = (text: string): boolean => /错了|不对|改[成为]|应该是/.test(text);

/** Whoever begins with it speaks of what was offered last: "把开会改成周六" may be about anything. */
export const correctsLast = (text: string): boolean =>
  /^[\s\p{P}]*(?:啊|哦|诶)?(?:不对|错了|应该是|改[成为])/u.test(text);

/** "别记了", but no sighed "算了", nor "取消明天的会". */
const CALLS_OFF =
  /(?:别|不用|不要|不必|先不|不想|不)(?:再|帮我|给我|都)?(?:记(?![得住恨仇错性])|(?:加|写|存)(?=$|[了上下进吧啦]))|^(?:算了|那|都|全都?|先|还是)*取消(?:[掉了吧啦啊]|它|这[个条张笔]|刚才的|卡片)*$/;

/** The parts of a message that call off what was offered. */
export const partsThatCallOff = (text: string): string[] =>
  text.split(/[，,。；;！!？?\n\s]+/).filter((part) => CALLS_OFF.test(part));

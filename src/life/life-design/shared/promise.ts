import { recordOf } from '../../../base/data/shared/objects';
import { jsonIn } from '../../../chat/models/shared/json-reply';

/** Whoever asks back has promised nothing yet, nor has who doesn't speak of writing. */
export const mayPromise = (reply: string): boolean => /蓝图|写|整理/.test(reply) && !/[？?]\P{L}*$/u.test(reply);

export const promiseCheck = (reply: string): string =>
  `用户正在和Lorwen聊人生设计，聊到最后，Lorwen会给用户写一份《人生设计蓝图》。下面是Lorwen刚说的话。请判断她是不是说了现在就动手写（或重写）这份蓝图。

- 说“现在开始整理”“我这就写，等我几分钟”，才算。
- 只是提到蓝图、介绍流程、说以后再写，或者蓝图早就写好了，都不算。

只输出一个 JSON 对象，不要别的文字：{"startsNow": true} 或 {"startsNow": false}

Lorwen说：${reply}`;

export const saysPromised = (reply: string): boolean => recordOf(jsonIn(reply, '{}')).startsNow === true;

import { byId } from '../../../base/dom/page/elements';
import { giveBack, setBoxText } from '../../../shell/ui/page/conversation/box-text';
import { Composer, type ComposerAction } from '../../../shell/ui/page/conversation/composer';
import { type Quote, Quotes } from '../../../shell/ui/page/conversation/quotes';
import { chatState } from './chat-state';
import { guidedTalk, isGuidedIn } from './guided-talk';

const PLACEHOLDERS = [
  '试试说「今天喝咖啡花了 35 元」，我帮你记账',
  '说「明天下午三点交方案」，我会放进你的任务里',
  '这个月花得怎么样？问我一声就帮你算',
  '选中我回复里的一段话，可以引用它接着聊',
  '输入 @quick 买牛奶，能快速记一条待办',
  '说「帮我写今天的日记」，我来替你动笔',
  '「我的学习目标进展如何？」——随时可以这样问',
  '心情不好的时候直接说，我在听',
  '说「给我本周回顾」，我帮你把这一周整理一遍',
  'Shift+Enter 换行，Enter 直接发送',
  '写到一半的内容，刷新页面也不会丢',
  '重要的事可以让我记住，比如「记住我喜欢乌龙茶」',
] as const;

const AT_NIGHT = '晚上睡不着的话，跟我聊聊今天发生了什么';
/** From 22:00 to 5:00. */
const isNight = (hour: number): boolean => hour >= 22 || hour < 5;

/** While Lorwen asks. */
const GUIDED_PLACEHOLDERS = ['慢慢想，想到什么就说什么', '不用想得很完整，一两句也好'] as const;

const ACTIONS = {
  send: { label: '发送', title: '发送' },
  stop: { label: '停止', title: '停止生成', stops: true },
  interrupt: { label: '插话', title: '排队插话，回复结束后自动发送' },
} as const;

/** There from the page's start on, like the quotes that go out with its next text. */
export let composer: Composer;
export let quotes: Quotes;

/** `act` is what Enter and the button do. */
export function initInputBox(box: HTMLTextAreaElement, act: () => void): void {
  composer = new Composer(box, {
    button: byId('ai-send-btn', HTMLButtonElement)!,
    act,
    action: nextAction,
    draft: 'aiInputDraft',
    get placeholders() {
      if (guidedTalk()) return GUIDED_PLACEHOLDERS;
      return isNight(new Date().getHours()) ? [...PLACEHOLDERS, AT_NIGHT] : PLACEHOLDERS;
    },
    remarksBar: byId('ai-interrupt-bar')!,
  });
  quotes = new Quotes(byId('ai-quote-bar')!, box);
}

/** A talk in the chat hears an answer at once, also beside a reply that is still coming. */
function nextAction(): ComposerAction {
  if (!chatState._aiStreaming || (composer.text && isGuidedIn('chat'))) return ACTIONS.send;
  return composer.text ? ACTIONS.interrupt : ACTIONS.stop;
}

export const inputBox = (): HTMLTextAreaElement | null => byId('ai-input', HTMLTextAreaElement);

export function setInputText(text: string): void {
  const box = inputBox();
  if (box) setBoxText(box, text);
}

/** What didn't go out is there to be sent again. */
export function giveMessageBack(text: string, quoted: readonly Quote[] = []): void {
  giveBack(composer.box, text);
  quotes.add(...quoted);
}

/** False: refused, and the user was told. */
export const addAIQuote = (text: string, label?: string): boolean => quotes.quote(text, label);

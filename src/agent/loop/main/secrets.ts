import { type JsonRecord, mapStrings } from '../../../base/data/shared/objects';
import type { SensitiveRule } from '../../../shell/bridge/shared/types';
import { getSensitiveGuard } from '../../security/main/security';
import {
  DENIED_PLACEHOLDER,
  FAILED_PLACEHOLDER,
  hideTokens,
  lastTokenNumber,
  newSessionMap,
  type SessionMap,
  tokensIn,
  unmask,
} from '../../security/shared/session-map';
import { getToolMeta } from '../../security/shared/tool-meta';
import { markIn } from '../../tools/main/result-text';

const MASKED = '打码后发送';
const AS_IT_IS = '这次任务里原样发送';
const HIDDEN = hideTokens('[[SEC:0001]]');
/** May still become a token. */
const UNFINISHED = /(?:[[［]\s*){1,2}(?:S(?:E(?:C(?:\s*[:：]\s*[\da-fA-F]*\s*[\]］]?)?)?)?)?\s*$/;

/** They stay on this computer, and so does what the user keeps from models. */
const LOCAL: ReadonlySet<string> = new Set(['read', 'memory', 'appdata', 'write', 'delete', 'automation']);
/** Hand work to other models, which know the same tokens. */
const FOR_MODELS: ReadonlySet<string> = new Set(['run_subagent', 'subagent', 'task', 'run_workflow']);
/** What identifies a person, or opens a door, has no place in what they keep. */
const LASTING: ReadonlySet<string> = new Set(['pin_memory', 'record_experience']);

const STALE = '内容里有已失效的占位符，请重新读取原文后再写';
const NOT_REMEMBERED = '没有记下：里面有没给你看的内容，号码、密钥这类不进记忆。去掉它再记，并告诉用户这一项没有记';
const WITHHELD = '文件里有一部分没有给你看，请用 file_edit 只改其余部分';
const WITHHELD_ELSEWHERE = '这里面有一部分没有给你看，没法照原样交出去：去掉它再来，或者请用户自己填';

const incomplete = (mark: string): string =>
  `这段文字缺了一截：「${mark}」说的是你没读到的部分，照着写会把它丢掉。请用 file_edit 只改需要的地方，或者先把缺的部分读出来`;

/** The tokens of tasks that can go on, until the application ends. */
const openTasks = new Map<string, SessionMap>();

export function forgetTask(taskId: string): void {
  openTasks.delete(taskId);
}

/** Keeps from the model what the user wants kept, and gives it back where it stays on this computer. */
export class Secrets {
  private readonly map: SessionMap;
  private readonly answers = new Map<string, Promise<boolean>>();
  /** Tokens of an earlier run of the application: nobody knows any more what they stood for. */
  private readonly lost = new Set<string>();

  /** `ask` gives the chosen option, or null. */
  constructor(
    taskId: string | null,
    private readonly ask: (question: string, options: string[]) => Promise<string | null>,
  ) {
    this.map = (taskId && openTasks.get(taskId)) || newSessionMap();
    if (taskId) openTasks.set(taskId, this.map);
  }

  /** What the task brings along may hold tokens: they keep their meaning, and new ones get higher numbers. */
  take(earlier: string): void {
    this.map.seq = Math.max(this.map.seq, lastTokenNumber(earlier));
    for (const token of tokensIn(earlier)) if (!this.map.pairs.has(token)) this.lost.add(token);
  }

  /** A value as the model may see it: its texts, keys and numbers. */
  async mask<T>(value: T): Promise<T> {
    const guard = getSensitiveGuard();
    if (!guard) return value;
    return (await guard.maskForModel(value, this.map, { mayPass: (rule) => this.mayPass(rule) })) as T;
  }

  /** The same for what a record holds. Its own names stay: they say nothing, and others go by them. */
  async maskFields<T extends object>(record: T): Promise<T> {
    const masked = await this.mask(Object.values(record));
    // What can't be searched is replaced as a whole.
    if (!Array.isArray(masked)) return masked;
    return Object.fromEntries(Object.keys(record).map((name, place) => [name, masked[place]])) as T;
  }

  /** The same before the user can be asked anything; and what will be asked for is masked in it. */
  async preview(text: string): Promise<{ text: string; isFinal: boolean }> {
    const guard = getSensitiveGuard();
    if (!guard) return { text, isFinal: true };
    const hits = await guard.detect(text).catch(() => []);
    const asks = hits.some(({ ruleId }) => guard.getRule(ruleId)?.decision === 'ask');
    return asks
      ? { text: String(await guard.redact(text)), isFinal: false }
      : { text: await this.mask(text), isFinal: true };
  }

  /** For the user's eyes. */
  reveal(text: string): string {
    const plain = unmask(text, this.map, 'assistant-text');
    return this.lost.size > 0
      ? plain.replace(/\[\[SEC:\d+\]\]/g, (token) => (this.lost.has(token) ? HIDDEN : token))
      : plain;
  }

  /** The same for a text that still comes in pieces. */
  revealPiece(text: string): { text: string; held: string } {
    const length = UNFINISHED.exec(text)?.index ?? text.length;
    return { text: this.reveal(text.slice(0, length)), held: text.slice(length) };
  }

  /** What the windows hear, as it may stand in files. */
  hide<T>(value: T): T {
    if (this.map.reverse.size === 0) return value;
    return mapStrings(value, (text) => {
      let hidden = text;
      for (const [plain, token] of this.map.reverse) hidden = hidden.replaceAll(plain, token);
      return hidden;
    });
  }

  /** An event for the user's eyes. */
  show<T>(event: T): T {
    return this.map.pairs.size + this.lost.size > 0 ? mapStrings(event, (text) => this.reveal(text)) : event;
  }

  /** The arguments as a tool gets them: nobody but a model can do anything with a token. */
  argsFor(tool: string, args: JsonRecord): JsonRecord {
    if (FOR_MODELS.has(tool) || LASTING.has(tool)) return args;
    return mapStrings(args, (text) => unmask(text, this.map, 'file-write'));
  }

  /** What the user keeps from models, and a call would carry away from the application. */
  sentBy(tool: string, args: JsonRecord): string[] {
    const stays = tool === 'ask_user' || FOR_MODELS.has(tool) || LOCAL.has(getToolMeta(tool)?.category ?? '');
    if (stays) return [];
    const tokens = new Set(tokensIn(JSON.stringify(args)));
    return [...tokens].flatMap((token) => this.map.pairs.get(token) ?? []);
  }

  /** Why a tool can't have a text: it holds what only stands for something. `current`: what the file holds now. */
  refusalOfText(tool: string, args: JsonRecord, current: string): string | null {
    const { category, parallelSafe } = getToolMeta(tool) ?? {};
    // Whoever only looks for such a text does no harm.
    if (FOR_MODELS.has(tool) || (category === 'read' && parallelSafe)) return null;
    const text = JSON.stringify(args);
    if (LASTING.has(tool) && tokensIn(text).length > 0) return NOT_REMEMBERED;
    if (tokensIn(text).some((token) => !this.map.pairs.has(token) && !current.includes(token))) return STALE;
    const mark = markIn(text);
    if (mark && !current.includes(mark)) return incomplete(mark);
    const isWithheld = [DENIED_PLACEHOLDER, FAILED_PLACEHOLDER].some(
      (mark) => text.includes(mark) && !current.includes(mark),
    );
    if (!isWithheld) return null;
    return category === 'write' ? WITHHELD : WITHHELD_ELSEWHERE;
  }

  /** One question for each rule and task. */
  private mayPass({ id, name }: SensitiveRule): Promise<boolean> {
    let answer = this.answers.get(id);
    if (!answer) {
      answer = this.ask(`内容里有「${name}」，要怎么发给模型？`, [MASKED, AS_IT_IS]).then(
        (choice) => choice === AS_IT_IS,
      );
      this.answers.set(id, answer);
    }
    return answer;
  }
}
